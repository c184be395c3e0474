import { type Anchor, positionAt } from '@/together/timeline';
import type { TimerHandle } from '@/together/timers';
import type { PlayerPort } from '../playerPort';
import type { Time } from '../time';
import { IDLE_PORT } from './idlePort';

/** So far ahead a start is announced: everyone hears of it before. */
const START_LEAD = 300;
const HEARTBEAT = 2000;
const SAME_PLACE_S = 0.1;
/** A player starts a little late: the others are told soon where it really is. */
const AFTER_START = [300, 800];

type Hears = {
  /** A member loads, and the others wait. */
  isWaitedFor(): boolean;
  /** The members are to know where the group is. */
  moved(): void;
  /** Only the host's own screens are. */
  changed(): void;
};

/** Where a room is in its film. The host's player leads, and nobody plays while somebody loads. */
export class RoomTimeline {
  player: PlayerPort = IDLE_PORT;
  private anchor: Anchor;
  wantsPlay = false;
  waiting = false;
  private starts: TimerHandle | undefined;
  private beatsSoon: TimerHandle[] = [];
  private readonly beats: TimerHandle;
  private unlisten = () => {};

  constructor(
    private readonly time: Time,
    private readonly on: Hears,
  ) {
    this.anchor = { playing: false, rate: 1, hostTime: time.now(), position: 0 };
    this.beats = time.timers.setInterval(() => this.beat(), HEARTBEAT);
  }

  /** False while there is nothing to play, or the host's player loads something else. */
  get hasPlayer(): boolean {
    return this.player !== IDLE_PORT;
  }
  get isStarting(): boolean {
    return this.starts !== undefined;
  }
  private get isBlocked(): boolean {
    return this.player.isBuffering() || this.on.isWaitedFor();
  }

  /** While the host's player plays, the group is where it is. */
  now(): Anchor {
    const { anchor, player } = this;
    const now = this.time.now();
    if (!anchor.playing || now < anchor.hostTime) return anchor;
    const position = player.isPlaying() ? player.position() : positionAt(anchor, now);
    return { ...anchor, hostTime: now, position };
  }

  // Players

  private lead(player: PlayerPort): void {
    this.unlisten();
    this.player = player;
    this.unlisten = player.onBuffering(() => this.update());
  }

  /** Goes on as the player does. `anchor`: as a room did that another device has hosted. */
  adopt(player: PlayerPort, anchor?: Anchor): void {
    this.lead(player);
    const here = { playing: player.isPlaying(), hostTime: this.time.now(), position: player.position() };
    this.anchor = anchor ?? { ...this.anchor, ...here };
    this.wantsPlay = this.anchor.playing;
  }

  /** Stands where the player does, until something is to play. */
  change(player: PlayerPort): void {
    this.cancelStart();
    this.lead(player);
    this.wantsPlay = false;
    this.waiting = false;
    this.anchor = { ...this.anchor, playing: false, hostTime: this.time.now(), position: player.position() };
  }

  /** The host's player has stopped or loads something else: everyone stands still until it is known what comes. */
  suspend(): void {
    if (!this.hasPlayer) return;
    // The player has left it by now. The others are to keep it.
    const position = positionAt(this.anchor, this.time.now());
    this.cancelStart();
    this.lead(IDLE_PORT);
    this.waiting = false;
    this.stand(position);
  }

  /** The group's speed, told with the next step. */
  keepRate(rate: number): void {
    if (rate > 0) this.anchor = { ...this.anchor, rate };
  }

  // Steps

  play(to?: number): void {
    const { player, isStarting } = this;
    const plays = isStarting || (this.anchor.playing && player.isPlaying());
    if (to === undefined && this.wantsPlay && !this.waiting && plays) {
      if (!isStarting) this.anchor = this.now();
      this.on.moved();
      return;
    }
    this.wantsPlay = true;
    if (to !== undefined) player.seek(to);
    const position = to ?? player.position();
    this.waiting = this.isBlocked;
    if (this.waiting) this.stand(position);
    else this.start(position);
  }

  pause(to?: number): void {
    const { player } = this;
    this.wantsPlay = false;
    this.waiting = false;
    this.cancelStart();
    player.pause();
    if (to !== undefined) player.seek(to);
    this.stand(to ?? player.position());
  }

  seek(to: number): void {
    const plays = this.anchor.playing || this.isStarting;
    this.cancelStart();
    this.player.seek(to);
    if (plays && !this.isBlocked) this.start(to);
    else this.stand(to);
  }

  setRate(rate: number): void {
    const { position, playing } = this.now();
    this.player.setRate(rate);
    this.anchor = { playing, rate, hostTime: this.time.now(), position };
    this.on.moved();
  }

  /** The player has gone on to another song by itself, or has to load one anew in its middle. */
  nextSong(position: number): void {
    if (this.isStarting) this.start(position);
    else {
      this.anchor = { ...this.anchor, hostTime: this.time.now(), position };
      this.on.moved();
    }
  }

  private start(from: number): void {
    const { player, time } = this;
    this.cancelStart();
    this.waiting = false;
    player.pause();
    const here = player.position();
    // A jump to where it stands would make it load once more, and everyone wait again.
    const isThere = Math.abs(here - from) < SAME_PLACE_S;
    const position = isThere ? here : from;
    if (!isThere) player.seek(from);
    this.anchor = { ...this.anchor, playing: true, hostTime: time.now() + START_LEAD, position };
    this.starts = time.timers.setTimeout(() => {
      this.starts = undefined;
      player.play();
      this.beatsSoon = AFTER_START.map((ms) => time.timers.setTimeout(() => this.beat(), ms));
    }, START_LEAD);
    this.on.moved();
  }

  private cancelStart(): void {
    const { timers } = this.time;
    timers.clearTimeout(this.starts);
    this.starts = undefined;
    for (const timer of this.beatsSoon.splice(0)) timers.clearTimeout(timer);
  }

  private stand(position: number): void {
    this.anchor = { ...this.anchor, playing: false, hostTime: this.time.now(), position };
    this.on.moved();
  }

  private beat(): void {
    if (this.isStarting || !this.hasPlayer) return;
    this.anchor = this.now();
    this.on.moved();
  }

  /** Somebody began or ended to load, came or went. */
  update(): void {
    const { isBlocked, waiting, wantsPlay } = this;
    if (isBlocked && wantsPlay && !waiting) {
      this.cancelStart();
      this.waiting = true;
      this.stand(this.player.position());
      // Last: it may say at once that it loads no more.
      this.player.pause();
    } else if (isBlocked || !waiting) this.on.changed();
    else if (wantsPlay) this.start(this.anchor.position);
    else {
      this.waiting = false;
      this.on.moved();
    }
  }

  dispose(): void {
    this.cancelStart();
    this.time.timers.clearInterval(this.beats);
    this.unlisten();
  }
}
