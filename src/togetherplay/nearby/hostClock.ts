import { type ClockEstimate, ClockSync } from '@/together/clockSync';
import type { TimerHandle } from '@/together/timers';
import type { NearbyMessage } from '@/together/wire';
import type { Time } from '../time';

const PING_FAST = 2000;
const PING_SLOW = 10_000;
const BURST = 8;
const BURST_EVERY = 120;
const MOST_PENDING = 32;
/** So many samples place a player well enough. */
const USABLE = 3;
/** From then on the clock is known well. */
const SETTLED = { samples: 12, used: 6, spread: 5 };
const SLOWER_MS = 20;

const isSettled = (estimate: ClockEstimate | null): estimate is ClockEstimate =>
  estimate !== null &&
  estimate.samples >= SETTLED.samples &&
  estimate.used >= SETTLED.used &&
  estimate.spread < SETTLED.spread;

type Ping = Extract<NearbyMessage, { t: 'ping' }>;
type Pong = Extract<NearbyMessage, { t: 'pong' }>;

/** The clock of a room's host, asked for again and again. */
export class HostClock {
  private clock = new ClockSync();
  private count = 0;
  private pending: number[] = [];
  private burst: TimerHandle[] = [];
  private next: TimerHandle | undefined;
  /** Quick pings still to come, after the way to the host has changed. */
  private owed = 0;

  constructor(
    private readonly time: Time,
    private readonly send: (ping: Ping) => void,
  ) {}

  get estimate(): ClockEstimate | null {
    return this.clock.estimate();
  }
  now(): number | null {
    const { estimate } = this;
    return estimate && this.time.now() + estimate.offset;
  }

  start(): void {
    const { timers } = this.time;
    for (const timer of this.burst) timers.clearTimeout(timer);
    this.burst = Array.from({ length: BURST }, (_, place) =>
      timers.setTimeout(() => this.ping(), place * BURST_EVERY),
    );
    this.schedule();
  }

  /** The host may be another device, with another clock. */
  restart(): void {
    this.clock = new ClockSync();
    this.pending = [];
    this.owed = BURST;
    this.start();
  }

  private ping(): void {
    const id = ++this.count;
    this.pending = [...this.pending, id].slice(-MOST_PENDING);
    this.send({ t: 'ping', id, t0: this.time.now() });
  }

  private schedule(): void {
    const { timers } = this.time;
    timers.clearTimeout(this.next);
    const isFast = this.owed > 0 || !isSettled(this.estimate);
    this.next = timers.setTimeout(
      () => {
        this.ping();
        this.owed = Math.max(0, this.owed - 1);
        this.schedule();
      },
      isFast ? PING_FAST : PING_SLOW,
    );
  }

  /** True when players can be placed by the clock from now on. */
  take({ id, t0, t1, t2 }: Pong, receivedAt: number): boolean {
    if (!this.pending.includes(id)) return false;
    this.pending = this.pending.filter((it) => it !== id);
    const before = this.estimate;
    const sample = this.clock.add({ t0, t1, t2, t3: receivedAt });
    const wasSlow = this.owed === 0;
    if (sample && isSettled(before) && sample.rtt > 2 * before.minRtt + SLOWER_MS) {
      this.owed = BURST;
      if (wasSlow) this.schedule();
    }
    return sample !== null && this.clock.count === USABLE;
  }

  stop(): void {
    const { timers } = this.time;
    for (const timer of this.burst) timers.clearTimeout(timer);
    timers.clearTimeout(this.next);
  }
}
