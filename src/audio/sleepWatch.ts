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
/** Checks stand still behind a dark screen while nothing plays. */
const STOOD_STILL_MS = 10_000;

/** Lets the music end when its listener has fallen asleep. */
export class SleepWatch {
  private checks: ReturnType<typeof setInterval> | undefined;
  private checkedAt = 0;

  constructor(
    private readonly at: Standing,
    private readonly volume: MusicVolume,
    private readonly pause: () => void,
  ) {}

  set(timer: SleepTimer): void {
    setAudioState({ sleep: timer });
    this.checkedAt = Date.now();
    clearInterval(this.checks);
    this.volume.set('sleep', 1);
    const every = timer.kind === 'end' && timer.chapterEnd !== null ? CHECK_CHAPTER_MS : CHECK_EVERY_MS;
    if (timer.kind !== 'off') this.checks = setInterval(() => this.check(timer), every);
  }

  private check(timer: SleepTimer): void {
    const now = Date.now();
    const stoodStill = now - this.checkedAt > STOOD_STILL_MS;
    this.checkedAt = now;
    // It ran out in a pause: whoever plays on now is awake.
    if (stoodStill && sleepRemaining(timer, now) === 0) {
      this.set(sleepOff);
      return;
    }
    this.volume.set('sleep', sleepFadeVolume(timer, now));
    const itemKey = currentEntry(audioState().queue)?.key ?? null;
    if (!sleepDue(timer, { now, itemKey, position: this.at.livePosition, trackEnded: false })) return;
    diag('music', 'sleep-pause', { kind: timer.kind });
    this.pause();
    this.set(sleepOff);
    toast('Sleep timer: paused', { icon: 'checkmark' });
  }
}
