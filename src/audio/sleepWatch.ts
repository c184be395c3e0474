import { diag } from '@/basics/diag';
import { toast } from '@/ui/toast';
import { type SleepFacts, type SleepTimer, sleepDue, sleepFadeVolume, sleepOff } from './sleepTimer';
import { setAudioState } from './store';

const CHECK_EVERY_MS = 1000;
/** Nothing of the next chapter is to be heard. */
const CHECK_CHAPTER_MS = 200;

type Hooks = {
  /** As of this moment. */
  facts(): Pick<SleepFacts, 'itemKey' | 'position'>;
  volumeChanged(): void;
  /** Time to be silent. */
  pause(): void;
};

/** Lets the music end when its listener has fallen asleep. */
export class SleepWatch {
  /** One factor of the volume: the last seconds grow silent. */
  volume = 1;
  private checks: ReturnType<typeof setInterval> | undefined;

  constructor(private readonly hooks: Hooks) {}

  set(timer: SleepTimer): void {
    setAudioState({ sleep: timer });
    clearInterval(this.checks);
    this.fadeTo(1);
    const every = timer.kind === 'end' && timer.chapterEnd !== null ? CHECK_CHAPTER_MS : CHECK_EVERY_MS;
    if (timer.kind !== 'off') this.checks = setInterval(() => this.check(timer), every);
  }

  private check(timer: SleepTimer): void {
    const now = Date.now();
    this.fadeTo(sleepFadeVolume(timer, now));
    if (!sleepDue(timer, { now, ...this.hooks.facts(), trackEnded: false })) return;
    diag('music', 'sleep-pause', { kind: timer.kind });
    this.hooks.pause();
    this.set(sleepOff);
    toast('Sleep timer: paused', { icon: 'checkmark' });
  }

  private fadeTo(volume: number): void {
    if (volume === this.volume) return;
    this.volume = volume;
    this.hooks.volumeChanged();
  }
}
