import { diag } from '@/basics/diag';
import { toast } from '@/ui/toast';
import type { MusicVolume } from './musicVolume';
import { currentEntry } from './queue';
import { type SleepTimer, sleepDue, sleepFadeVolume, sleepOff, sleepRemaining } from './sleepTimer';
import type { Standing } from './standing';
import { audioState, setAudioState } from './store';

const CHECK_EVERY_MS = 1000;
/** Nothing of the next chapter is to be heard. */
const CHECK_CHAPTER_MS = 200;

/** Lets the music end when its listener has fallen asleep. */
export class SleepWatch {
  private checks: ReturnType<typeof setInterval> | undefined;

  constructor(
    private readonly at: Standing,
    private readonly volume: MusicVolume,
    private readonly pause: () => void,
  ) {}

  set(timer: SleepTimer): void {
    setAudioState({ sleep: timer });
    clearInterval(this.checks);
    this.volume.set('sleep', 1);
    const every = timer.kind === 'end' && timer.chapterEnd !== null ? CHECK_CHAPTER_MS : CHECK_EVERY_MS;
    if (timer.kind !== 'off') this.checks = setInterval(() => this.check(timer), every);
  }

  /**
   * Somebody is awake: a timer that ran out in a pause, while checks stood still behind a dark screen, doesn't count any more.
   * Music that goes on by itself, as after a call, still ends.
   */
  pressed(): void {
    if (sleepRemaining(audioState().sleep, Date.now()) === 0) this.set(sleepOff);
  }

  private check(timer: SleepTimer): void {
    const now = Date.now();
    this.volume.set('sleep', sleepFadeVolume(timer, now));
    const itemKey = currentEntry(audioState().queue)?.key ?? null;
    if (!sleepDue(timer, { now, itemKey, position: this.at.livePosition, trackEnded: false })) return;
    diag('music', 'sleep-pause', { kind: timer.kind });
    this.pause();
    this.set(sleepOff);
    toast('Sleep timer: paused', { icon: 'checkmark' });
  }
}
