import type { PlayerState } from '@/playback/store';
import type { TimerHandle } from '@/together/timers';
import type { Time } from '../time';

const TRIES_AFTER_MS = [2000, 5000, 15_000, 30_000, 60_000];
/** What has played for so long breaks for another reason. */
const PLAYS_WELL_MS = 30_000;

type Hears = {
  tryAgain(): void;
  /** The player has given up. */
  broke?(): void;
  /** It plays again, or could. */
  plays?(): void;
};

/** A player that gives up on what the room plays tries again by itself. */
export class Breaks {
  isBroken = false;
  private status: PlayerState['status'] = 'idle';
  private tries = 0;
  private playsSince = Number.NEGATIVE_INFINITY;
  private again: TimerHandle | undefined;

  constructor(
    private readonly time: Time,
    private readonly on: Hears,
  ) {}

  follow(status: PlayerState['status']): void {
    if (status === this.status) return;
    this.status = status;
    if (status === 'error') this.broke();
    else if (this.isBroken && (status === 'ready' || status === 'buffering')) {
      this.rest();
      this.playsSince = this.time.now();
      this.on.plays?.();
    }
  }

  private broke(): void {
    const { timers, now } = this.time;
    if (!this.isBroken && now() - this.playsSince > PLAYS_WELL_MS) this.tries = 0;
    const wait = TRIES_AFTER_MS[this.tries++];
    timers.clearTimeout(this.again);
    this.again = wait === undefined ? undefined : timers.setTimeout(this.on.tryAgain, wait);
    if (this.isBroken) return;
    this.isBroken = true;
    this.on.broke?.();
  }

  /** Nobody waits for another try any more. What comes next can break at once, too. */
  rest(): void {
    this.time.timers.clearTimeout(this.again);
    this.isBroken = false;
    this.status = 'idle';
  }
}
