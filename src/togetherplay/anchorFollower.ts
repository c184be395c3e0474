import {
  type Anchor,
  DEFAULT_DRIFT,
  DriftCorrector,
  type DriftOptions,
  positionAt,
  SEEK_ONLY_DRIFT,
} from '@/together/timeline';
import type { TimerHandle, Timers } from '@/together/timers';
import type { PlayerPort } from './playerPort';

/** One look at the player. Seconds; `at` in milliseconds by this device's clock. */
export type SyncSample = {
  at: number;
  expected: number;
  actual: number;
  drift: number;
  rate: number;
  action: 'pause' | 'start' | 'none' | 'seek' | 'rate';
};

type Deps = {
  now(): number;
  /** The group's time; null while nobody knows it, and while the player is to be left alone. */
  remoteNow(): number | null;
  timers: Timers;
  onSample?(sample: SyncSample): void;
  /** The player is at another song than the group. */
  onTrackMismatch?(track: string, anchor: Anchor): void;
  /** This device asked for a pause that the group hasn't made yet. */
  held?(): boolean;
  /** How far this player can go, in seconds: the others may have a longer file. */
  end?(): number;
};

/** Notice of less than this is none. */
const AHEAD_MS = 15;
/** A new anchor this near to the old timeline goes on with it. */
const SAME_TIMELINE_S = 0.5;
/** How far a player may stand from its place, paused and about to start. */
const PAUSED_OFF_S = 0.25;
const START_OFF_S = 0.1;
const SAME_PLACE_S = 0.01;
const SAME_RATE = 0.0005;
/** A player that is no nearer after so long doesn't hear of its speed: sound that goes out undecoded has only one. */
const DEAF_AFTER_MS = 6000;
const NO_NEARER_S = 0.04;

/** Keeps one player where the group is. */
export class AnchorFollower {
  private anchor: Anchor | null = null;
  private track: string | null = null;
  private port: PlayerPort | null = null;
  private pendingStart: TimerHandle | undefined;
  /** The speed that the player was told last; null when it may have forgotten. */
  private applied: number | null = 1;
  private corrector: DriftCorrector;
  private onlyJumps = false;
  /** Since when the player is told another speed than the group's, and how far it was off. */
  private nudge: { at: number; drift: number } | null = null;
  /** Seconds, above zero while the player is behind. */
  lastDrift: number | null = null;
  readonly corrections = { rate: 0, seek: 0 };

  constructor(
    private readonly deps: Deps,
    private readonly options: DriftOptions = DEFAULT_DRIFT,
  ) {
    this.corrector = new DriftCorrector(options);
  }

  get current(): Anchor | null {
    return this.anchor;
  }
  get currentTrack(): string | null {
    return this.track;
  }
  get seekLead(): number {
    return this.corrector.seekLead;
  }

  attach(port: PlayerPort): void {
    if (port !== this.port) this.correctBy(port.drift ?? this.options);
    port.resync?.();
    this.port = port;
    this.applied = this.anchor?.rate ?? 1;
    this.follow(true);
  }

  private correctBy(options: DriftOptions): void {
    this.corrector = new DriftCorrector(options);
    this.onlyJumps = !options.nudge;
    this.nudge = null;
  }

  /** The player goes on by itself, at the speed that was chosen. */
  detach(): void {
    this.cancelStart();
    if (this.port && this.anchor) this.apply(this.port, this.anchor.rate);
    this.port = null;
  }

  /** Without a track the one before stays; null clears it. */
  setAnchor(anchor: Anchor, track: string | null = this.track): void {
    const { anchor: before, track: trackBefore } = this;
    this.anchor = anchor;
    this.track = track;
    const goesOn =
      before !== null &&
      track === trackBefore &&
      anchor.playing === before.playing &&
      anchor.rate === before.rate &&
      Math.abs(positionAt(before, anchor.hostTime) - anchor.position) <= SAME_TIMELINE_S;
    if (!goesOn) this.cancelStart();
    this.follow(!goesOn);
  }

  /** To be called twice a second. `force`: something has changed. */
  follow(force = false): void {
    const { port, anchor, track } = this;
    const remoteNow = this.deps.remoteNow();
    if (!port || !anchor || remoteNow === null) return;
    const playerTrack = port.track?.() ?? null;
    if (track !== null && playerTrack !== null && playerTrack !== track) {
      this.cancelStart();
      this.deps.onTrackMismatch?.(track, anchor);
    } else if (!anchor.playing) this.stand(port, anchor, force);
    else if (this.deps.held?.()) {
      this.cancelStart();
      if (port.isPlaying()) port.pause();
    } else if (this.pendingStart === undefined) {
      const lead = anchor.hostTime - remoteNow;
      if (lead > AHEAD_MS) this.startAhead(port, anchor, lead);
      else if (!port.isPlaying()) this.start(port, anchor, positionAt(anchor, remoteNow));
      // After a load the player may have its own speed again.
      else if (port.isBuffering()) this.applied = null;
      else this.correct(port, anchor, force);
    }
  }

  private stand(port: PlayerPort, anchor: Anchor, force: boolean): void {
    this.cancelStart();
    if (port.isPlaying()) port.pause();
    this.apply(port, anchor.rate);
    const place = Math.min(anchor.position, this.deps.end?.() ?? anchor.position);
    if (Math.abs(port.position() - place) > PAUSED_OFF_S) {
      port.seek(place);
      this.corrector.noteSeek(this.deps.now());
    }
    if (force) this.tell('pause', place, port.position());
  }

  private startAhead(port: PlayerPort, anchor: Anchor, lead: number): void {
    if (port.isPlaying()) port.pause();
    // A jump to where it stands would only make it late.
    if (Math.abs(port.position() - anchor.position) > SAME_PLACE_S) port.seek(anchor.position);
    this.corrector.noteSeek(this.deps.now());
    this.apply(port, anchor.rate);
    this.pendingStart = this.deps.timers.setTimeout(() => {
      this.pendingStart = undefined;
      port.play();
      this.tell('start', anchor.position, port.position());
    }, lead);
  }

  private start(port: PlayerPort, { rate }: Anchor, expected: number): void {
    this.apply(port, rate);
    if (Math.abs(port.position() - expected) > START_OFF_S) {
      const lead = this.onlyJumps ? this.seekLead : DEFAULT_DRIFT.seekLead;
      port.seek(expected + lead * rate);
    }
    port.play();
    this.corrector.noteSeek(this.deps.now());
    this.tell('start', expected, port.position());
  }

  private correct(port: PlayerPort, anchor: Anchor, force: boolean): void {
    const actual = port.position();
    // To read the player takes a moment on some devices: the time counts that it is afterwards.
    const expected = positionAt(anchor, this.deps.remoteNow() ?? anchor.hostTime);
    const { rate: groupRate } = anchor;
    const decision = this.corrector.decide({ expected, actual, groupRate, now: this.deps.now() });
    this.lastDrift = expected - actual;
    if (decision.kind === 'seek') {
      this.corrections.seek++;
      this.apply(port, groupRate);
      port.seek(decision.position);
    } else if (decision.kind === 'rate') {
      if (decision.rate !== groupRate) this.corrections.rate++;
      this.apply(port, decision.rate);
    } else if (force) this.apply(port, groupRate);
    this.tell(decision.kind, expected, actual);
    if (this.isDeaf()) {
      this.correctBy(SEEK_ONLY_DRIFT);
      this.apply(port, groupRate);
    }
  }

  private isDeaf(): boolean {
    const [now, drift] = [this.deps.now(), this.lastDrift ?? 0];
    if (!this.corrector.isNudging) this.nudge = null;
    else if (!this.nudge || now - this.nudge.at > DEAF_AFTER_MS) {
      const before = this.nudge;
      this.nudge = { at: now, drift };
      return before !== null && Math.abs(drift - before.drift) < NO_NEARER_S;
    }
    return false;
  }

  private apply(port: PlayerPort, rate: number): void {
    if (this.applied !== null && Math.abs(rate - this.applied) < SAME_RATE) return;
    this.applied = rate;
    port.setRate(rate, this.anchor?.rate);
  }

  private cancelStart(): void {
    this.deps.timers.clearTimeout(this.pendingStart);
    this.pendingStart = undefined;
  }

  private tell(action: SyncSample['action'], expected: number, actual: number): void {
    const sample = { at: this.deps.now(), expected, actual, drift: expected - actual, action };
    this.deps.onSample?.({ ...sample, rate: this.applied ?? this.anchor?.rate ?? 1 });
  }
}
