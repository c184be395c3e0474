import type { ControlAction } from '@/playback/groupGates';
import { type Anchor, positionAt } from '@/together/timeline';
import type { TimerHandle } from '@/together/timers';
import type { Member, NearbyMessage, Pick, SharedItem, SharedQueue } from '@/together/wire';
import { AnchorFollower, type SyncSample } from '../anchorFollower';
import { HOST_AWAY_TEXT, ONLY_HOST_CONTROLS_TEXT, ONLY_HOST_PICKS_TEXT } from '../picks';
import type { PlayerPort } from '../playerPort';
import { PlayIntent } from '../playIntent';
import type { Time } from '../time';
import { HostClock } from './hostClock';

const FOLLOW_EVERY_MS = 500;

type Message<T extends NearbyMessage['t']> = Extract<NearbyMessage, { t: T }>;
export type GuestHello = Omit<Message<'hello'>, 't' | 'canHost' | 'deltas' | 'rooms'>;
/** From where this device's player has the film. */
export type From = { local: boolean; server: boolean };

/** What the room plays. */
export type RoomItem = {
  kind: 'video' | 'audio';
  item: SharedItem | null;
  queue: SharedQueue | null;
  by: string | null;
};

type Hears = {
  send(message: NearbyMessage): void;
  /** No host hears what is asked for. */
  isAlone(): boolean;
  /** Whether the room could go on from this device. */
  canHost(queue: SharedQueue | null): boolean;
  changed(): void;
  /** The host refuses what was asked for. */
  denied(reason: string): void;
  sampled(sample: SyncSample): void;
  /** The player is at another song than the group. */
  strayed(track: string, anchor: Anchor): void;
  media(media: RoomItem): void;
  queue(queue: SharedQueue, by: string | null): void;
  speaker(fallback: boolean): void;
};

/** A guest's side of a room: what the host says, and this device's player kept to it. */
export class Follower {
  readonly clock: HostClock;
  private readonly anchors: AnchorFollower;
  private readonly intent: PlayIntent;
  private readonly follows: TimerHandle;
  private port: PlayerPort | null = null;
  private unlisten = () => {};
  private seq = -1;
  private mediaSeq: number | null = null;
  private from: From = { local: false, server: false };
  private hasNoMedia = false;

  waiting = false;
  /** Everybody but the host, as the host tells it. */
  members: Member[] = [];
  selfId: string | null = null;
  hostId: string | null = null;
  queue: SharedQueue | null = null;
  onlyHostControls = false;
  speaker: string | null = null;

  constructor(
    private readonly hello: GuestHello,
    private readonly time: Time,
    private readonly on: Hears,
  ) {
    this.clock = new HostClock(time, on.send);
    this.intent = new PlayIntent(time.now);
    this.anchors = new AnchorFollower({
      now: time.now,
      remoteNow: () => this.clock.now(),
      timers: time.timers,
      held: () => this.intent.holdsPause(),
      onSample: on.sampled,
      onTrackMismatch: on.strayed,
    });
    this.follows = time.timers.setInterval(() => this.anchors.follow(), FOLLOW_EVERY_MS);
    this.greet();
    this.clock.start();
  }

  private greet(): void {
    const canHost = this.on.canHost(this.queue);
    this.on.send({ t: 'hello', ...this.hello, canHost, deltas: true, rooms: true });
  }

  /** The link is back, perhaps to a new host. */
  relink(): void {
    this.seq = -1;
    this.greet();
    if (this.port || this.hasNoMedia) this.report();
    this.clock.restart();
  }

  // Where the group is

  get anchor(): Anchor | null {
    return this.anchors.current;
  }
  get track(): string | null {
    return this.anchors.currentTrack;
  }
  /** In milliseconds; above zero while this player is behind. */
  get drift(): number | null {
    return this.anchors.lastDrift === null ? null : this.anchors.lastDrift * 1000;
  }
  get media(): number | null {
    return this.mediaSeq;
  }
  /** What the play button is about. */
  get wantsPlay(): boolean | null {
    return this.intent.value(this.anchor && (this.anchor.playing || this.waiting));
  }
  /** In seconds. */
  position(): number {
    const { anchor } = this;
    return anchor ? positionAt(anchor, this.clock.now() ?? anchor.hostTime) : 0;
  }

  // This device's player

  attach(port: PlayerPort, from: From): void {
    this.unlisten();
    this.port = port;
    this.from = from;
    this.hasNoMedia = false;
    this.unlisten = port.onBuffering(() => this.report());
    this.report();
    this.anchors.attach(port);
  }

  private detach(): void {
    this.unlisten();
    this.unlisten = () => {};
    this.port = null;
    this.anchors.detach();
  }

  /** The others no longer wait for this device. */
  cannotPlay(): void {
    this.detach();
    this.hasNoMedia = true;
    this.from = { local: false, server: false };
    this.report();
  }

  report(): void {
    this.on.send({
      t: 'buffering',
      buffering: this.port?.isBuffering() ?? false,
      ...this.from,
      ...this.about,
      ...(this.hasNoMedia && { noMedia: true }),
      canHost: this.on.canHost(this.queue),
    });
  }

  /** What the word to the host is about: he may play something else by then. */
  private get about(): { media?: number } {
    return this.mediaSeq === null ? {} : { media: this.mediaSeq };
  }

  // Wishes to the host

  pick(pick: Pick): void {
    if (this.on.isAlone()) this.on.denied(HOST_AWAY_TEXT);
    else if (this.onlyHostControls) this.on.denied(ONLY_HOST_PICKS_TEXT);
    else this.on.send({ t: 'pick', pick });
  }

  /** False when only he decides. */
  request(action: ControlAction): boolean {
    if (this.on.isAlone()) {
      this.actAlone(action);
      this.on.changed();
      return true;
    }
    if (this.onlyHostControls) {
      this.on.denied(ONLY_HOST_CONTROLS_TEXT);
      return false;
    }
    const { action: name } = action;
    if (name === 'play' || name === 'pause') this.intent.sent(name === 'play');
    this.on.send({ t: 'control', ...action, ...this.about });
    // Nobody waits for the host to pause.
    if (name === 'pause') this.anchors.follow();
    this.on.changed();
    return true;
  }

  /** Until there is a host again, this device does by itself what is pressed here. */
  private actAlone(action: ControlAction): void {
    const { anchor, clock } = this;
    if (!anchor) return;
    this.waiting = false;
    const now = { ...anchor, hostTime: clock.now() ?? anchor.hostTime, position: this.position() };
    if (action.action === 'play') this.move({ ...now, playing: true }, this.track);
    else if (action.action === 'pause') this.move({ ...now, playing: false }, this.track);
    else if (action.action === 'seek') this.move({ ...now, position: action.position }, this.track);
    else if (action.action === 'rate') this.move({ ...now, rate: action.rate }, this.track);
  }

  // What the host says

  receive(message: NearbyMessage, receivedAt: number): void {
    if (this.take(message, receivedAt)) this.on.changed();
  }

  private take(message: NearbyMessage, receivedAt: number): boolean {
    switch (message.t) {
      case 'pong':
        if (this.clock.take(message, receivedAt)) this.anchors.follow(true);
        return true;
      case 'welcome':
        this.welcomed(message);
        return true;
      case 'state':
        if (message.seq <= this.seq) return false;
        this.seq = message.seq;
        this.waiting = message.waiting;
        this.move(message.anchor, message.track ?? (this.queue ? this.track : null));
        return true;
      case 'media':
        return this.switched(message);
      case 'queue':
        if (message.seq <= this.seq) return false;
        this.seq = message.seq;
        this.queue = message.queue;
        this.on.queue(message.queue, message.by ?? null);
        return true;
      case 'members':
        this.members = message.members;
        this.onlyHostControls = message.onlyHostControls;
        return true;
      case 'memberDelta': {
        const { upsert, gone } = message;
        const fresh = new Map(upsert.map((member) => [member.id, member]));
        const stay = this.members.filter(({ id }) => !gone.includes(id));
        const known = stay.map((member) => fresh.get(member.id) ?? member);
        const isNew = ({ id }: Member) => !stay.some((member) => member.id === id);
        this.members = [...known, ...[...fresh.values()].filter(isNew)];
        this.onlyHostControls = message.onlyHostControls;
        return true;
      }
      case 'speaker':
        this.setSpeaker(message.target, message.fallback ?? false);
        return true;
      case 'denied':
        this.on.denied(message.reason);
        return false;
      default:
        return false;
    }
  }

  private move(anchor: Anchor, track: string | null): void {
    const isNext = track !== this.track;
    this.anchors.setAnchor(anchor, track);
    this.intent.group(anchor.playing);
    // A player that gave up on one song may play the next.
    if (isNext && track && this.hasNoMedia) this.on.strayed(track, anchor);
  }

  private welcomed(welcome: Message<'welcome'>): void {
    this.selfId = welcome.you ?? null;
    this.hostId = welcome.hostId ?? null;
    this.onlyHostControls = welcome.onlyHostControls;
    this.mediaSeq = welcome.media ?? null;
    if (welcome.members) this.members = welcome.members;
    this.setSpeaker(welcome.speaker ?? null, false);
    this.move(welcome.anchor, welcome.track ?? null);
    if (!welcome.queue) return;
    this.queue = welcome.queue;
    this.on.queue(welcome.queue, null);
  }

  private switched(message: Message<'media'>): boolean {
    const { media, kind, item, queue = null, by = null } = message;
    if (this.mediaSeq !== null && media <= this.mediaSeq) return false;
    this.seq = Math.max(this.seq, message.seq);
    this.mediaSeq = media;
    this.waiting = false;
    this.queue = queue;
    this.detach();
    this.hasNoMedia = false;
    this.intent.clear();
    this.move(message.anchor, message.track ?? null);
    this.on.media({ kind, item, queue, by });
    return true;
  }

  private setSpeaker(target: string | null, fallback: boolean): void {
    if (target === this.speaker) return;
    this.speaker = target;
    this.on.speaker(fallback);
  }

  // The end

  dispose(): void {
    this.clock.stop();
    this.time.timers.clearInterval(this.follows);
    this.detach();
  }

  leave(): void {
    this.on.send({ t: 'leave' });
    this.dispose();
  }
}
