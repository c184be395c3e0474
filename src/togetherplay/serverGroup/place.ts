import type { ApiClient } from '@/accounts/client';
import { hurrySocket } from '@/api/socket';
import { playerState } from '@/playback/store';
import { setTogether } from '@/together/store';
import { type Anchor, positionAt } from '@/together/timeline';
import type { TimerHandle } from '@/together/timers';
import { AnchorFollower } from '../anchorFollower';
import { PlayIntent } from '../playIntent';
import { syncLog } from '../syncLog';
import type { Time } from '../time';
import { ServerClock } from './serverClock';

const FIRST_SAMPLES = 5;
const SAMPLE_EVERY_MS = 20_000;
const FOLLOW_EVERY_MS = 500;
const PING_EVERY_MS = 10_000;
/** The server's timeline runs on past the end of a title. */
const BEFORE_END_S = 1;
/** So long after it is ready a player waits for the group's command. */
const COMMAND_WITHIN_MS = 3000;

/** In seconds. Some files end before their time. */
function fileEnd(): number {
  const { status, position, duration } = playerState();
  if (!(duration > 0)) return Number.POSITIVE_INFINITY;
  // Music that is over stands at its beginning again.
  return status === 'ended' && position > 0 ? Math.min(position, duration) : duration;
}

/** Where the group is by the server's clock, and how near this player is to it. */
export class GroupPlace {
  readonly clock: ServerClock;
  readonly intent: PlayIntent;
  readonly follower: AnchorFollower;
  private timers: TimerHandle[] = [];
  /** Until then the player waits, and the timeline may be old. */
  private waitsUntil = 0;
  private runsOnUntil = 0;

  constructor(
    private readonly api: ApiClient,
    private readonly time: Time,
  ) {
    this.clock = new ServerClock(api, time.now);
    this.intent = new PlayIntent(time.now);
    this.follower = new AnchorFollower({
      now: time.now,
      remoteNow: () => this.timeToFollow(),
      timers: time.timers,
      onSample: syncLog.sample,
      held: () => this.intent.holdsPause(),
      end: fileEnd,
    });
  }

  start(): void {
    const { timers } = this.time;
    const every = (ms: number, work: () => void) => this.timers.push(timers.setInterval(work, ms));
    every(SAMPLE_EVERY_MS, () => void this.ask(1));
    every(FOLLOW_EVERY_MS, () => this.follower.follow());
    every(PING_EVERY_MS, () => void this.ping());
    void this.learnTime();
  }

  stop(): void {
    for (const timer of this.timers.splice(0)) this.time.timers.clearInterval(timer);
    this.follower.detach();
    this.intent.clear();
  }

  /** With each joining the server forgets the ping, and would start everyone a second late. */
  private async learnTime(): Promise<void> {
    await this.ask(1);
    await this.ping();
    await this.ask(FIRST_SAMPLES - 1);
  }

  learnTimeAnew(): void {
    this.clock.startAnew();
    void this.ask(FIRST_SAMPLES);
  }

  private async ask(times: number): Promise<void> {
    // The next time does as well.
    await this.clock.ask(times).then(
      () => this.publish(),
      () => {},
    );
  }

  async ping(): Promise<void> {
    // Nobody is in the group any more.
    if (!this.timers.length) return;
    await this.clock.tellPing().then(
      () => {
        hurrySocket(this.api);
        this.publish();
      },
      () => {},
    );
  }

  private publish(): void {
    const { estimate } = this.clock;
    if (!estimate || !this.timers.length) return;
    const { lastDrift } = this.follower;
    const drift = lastDrift === null ? null : lastDrift * 1000;
    setTogether({ sync: { offset: estimate.offset, rtt: estimate.rtt, drift } });
  }

  // The timeline

  move(anchor: Anchor, track: string | null, isJump = false): void {
    this.waitsUntil = 0;
    if (isJump) this.runsOnUntil = 0;
    this.intent.group(anchor.playing);
    this.follower.setAnchor(anchor, track);
  }

  /** Where the group is now, in seconds. */
  reached(): number | null {
    const { current } = this.follower;
    const now = this.clock.now();
    return current && now !== null ? positionAt(current, now) : (current?.position ?? null);
  }

  /** The others wait, and the server doesn't tell whoever they wait for. */
  waitForGroup(since: 'loading' | 'ready'): void {
    this.waitsUntil = since === 'loading' ? Number.POSITIVE_INFINITY : this.time.now() + COMMAND_WITHIN_MS;
  }

  /** The music player has gone on to the next song by itself. To stop and begin it again with the group would be heard. */
  runOn(ms: number): void {
    this.runsOnUntil = this.time.now() + ms;
  }
  get runsOn(): boolean {
    return this.time.now() < this.runsOnUntil;
  }

  private timeToFollow(): number | null {
    if (this.isLeftAlone()) return null;
    // To stand still takes no clock.
    return this.clock.now() ?? (this.follower.current?.playing ? null : 0);
  }

  private isLeftAlone(): boolean {
    if (this.time.now() < this.waitsUntil || playerState().status === 'error') return true;
    const { current } = this.follower;
    const now = this.clock.now();
    if (!current?.playing || now === null) return this.runsOn;
    if (this.runsOn && now < current.hostTime) return true;
    return positionAt(current, now) > fileEnd() - BEFORE_END_S;
  }

  /** The title is over: from there no player starts. */
  get isAtEnd(): boolean {
    const { current } = this.follower;
    return !!current && !current.playing && current.position > fileEnd() - BEFORE_END_S;
  }

  /** Where the group takes this player to be: it may be a moment ahead, or its file over before the group's place. */
  toldAs(position: number): number {
    const { current } = this.follower;
    const isThere = current && !current.playing && (this.runsOn || current.position > fileEnd());
    return isThere ? current.position : position;
  }
}
