import type { ControlAction } from '@/playback/groupGates';
import { playerState } from '@/playback/store';
import { keepChoice, soundDevice, validChoice } from '@/together/speaker';
import type { Anchor } from '@/together/timeline';
import type { Member, NearbyMessage, Pick, SharedItem } from '@/together/wire';
import { ONLY_HOST_CONTROLS_TEXT, ONLY_HOST_PICKS_TEXT } from '../picks';
import type { PlayerPort, QueueBinding } from '../playerPort';
import type { Time } from '../time';
import { IDLE_PORT } from './idlePort';
import { RoomTimeline } from './roomTimeline';
import { Roster } from './roster';

const UPDATE_TEXT = {
  empty: 'This session has nothing playing yet. Update Quorvane to join it.',
  changed: 'The host picked something new. Update Quorvane to follow the session.',
};

export type RoomMedia = {
  kind: 'video' | 'audio';
  item: SharedItem;
  /** Where the host's file can be had. */
  stream: { service: string; path: string } | null;
  queue: QueueBinding | null;
  player: PlayerPort;
};

/** What a new host takes over from the old one. */
export type Takeover = {
  oldHost: string | null;
  anchor: Anchor;
  members: Member[];
  media: number;
  speaker: string | null;
};

type Hears = {
  /** Without a list to everyone who was let in. */
  send(message: NearbyMessage, peerIds?: readonly string[]): void;
  pong(peerId: string, ping: number, t0: number, t1: number): void;
  changed(): void;
  pick(memberId: string, name: string, pick: Pick): void;
  /** Closes the link after what was said last. */
  drop(peerId: string): void;
  /** The device that played the sound for all has left. */
  speakerLeft(): void;
};
type Facts = {
  sessionId: string;
  key: string;
  epoch: number;
  hostId: string;
  onlyHostControls: boolean;
  media: RoomMedia | null;
  takeover?: Takeover;
};

/** A song that is to begin behind its end never comes to play, and everyone would wait for it. */
function hasPlace(seconds: number): boolean {
  const { status, duration } = playerState();
  // How long it is may show only once it has loaded.
  const loads = status === 'loading' || status === 'buffering';
  return seconds === 0 || seconds < duration || (!duration && !loads);
}

/** A room as its host runs it: what plays there, who may do what, and what everyone is told. */
export class HostRoom {
  readonly roster: Roster;
  readonly timeline: RoomTimeline;
  private media: RoomMedia | null = null;
  /** Counts what the room has played. */
  private mediaSeq: number;
  private seq = 0;
  private unlisten = () => {};
  private sentKeys = new Set<string>();
  private queueBy: string | null = null;
  private speakerChoice: string | null;
  /** Whose sound is heard; null for every device's. */
  speaker: string | null;

  constructor(
    private readonly facts: Facts,
    time: Time,
    private readonly on: Hears,
  ) {
    const { media, takeover, hostId, onlyHostControls } = facts;
    this.roster = new Roster(time, {
      send: on.send,
      changed: () => {
        this.updateSpeaker(true);
        this.timeline.update();
      },
    });
    this.timeline = new RoomTimeline(time, {
      isWaitedFor: () => this.roster.isWaitedFor,
      moved: () => this.sendState(),
      changed: on.changed,
    });
    this.roster.onlyHostControls = onlyHostControls;
    this.mediaSeq = takeover?.media ?? 0;
    this.hold(media);
    if (media) this.timeline.adopt(media.player, takeover?.anchor);
    if (takeover) this.roster.carryOver(takeover.oldHost, takeover.members);
    this.speakerChoice = keepChoice(takeover?.speaker ?? null, this.roster.list, hostId);
    this.speaker = this.speakerNow;
  }

  get hasMedia(): boolean {
    return this.media !== null;
  }
  private get queue(): QueueBinding | null {
    return this.timeline.hasPlayer ? (this.media?.queue ?? null) : null;
  }

  private hold(media: RoomMedia | null): void {
    this.unlisten();
    this.media = media;
    const stops = [
      media?.queue?.onTrack(() => this.trackChanged()),
      media?.queue?.onQueue(() => this.sendQueue()),
    ];
    this.unlisten = () => {
      for (const stop of stops) stop?.();
    };
  }

  // What guests say

  receive(peerId: string, message: NearbyMessage, receivedAt: number): void {
    const { roster, on } = this;
    const memberId = roster.idOf(peerId);
    if (message.t === 'ping') on.pong(peerId, message.id, message.t0, receivedAt);
    else if (message.t === 'hello') this.greet(peerId, message);
    else if (!memberId) return;
    else if (message.t === 'leave') roster.forget(memberId);
    else if (message.t === 'buffering') {
      if (this.isAboutNow(message)) roster.report(peerId, message);
    } else if (message.t !== 'control' && message.t !== 'pick') return;
    else if (roster.onlyHostControls) {
      const reason = message.t === 'pick' ? ONLY_HOST_PICKS_TEXT : ONLY_HOST_CONTROLS_TEXT;
      on.send({ t: 'denied', reason }, [peerId]);
    } else if (message.t === 'pick') on.pick(memberId, roster.nameOf(memberId), message.pick);
    else if (message.action !== 'seek' || this.isAboutNow(message)) this.apply(message);
  }

  /** A word about what played before must not hold up what plays now, or move it. */
  private isAboutNow({ media = this.mediaSeq }: { media?: number }): boolean {
    return media >= this.mediaSeq;
  }

  private greet(peerId: string, hello: Extract<NearbyMessage, { t: 'hello' }>): void {
    const { facts, media, queue, roster, on, timeline } = this;
    if (!media && !hello.rooms) {
      on.send({ t: 'removed', reason: UPDATE_TEXT.empty }, [peerId]);
      on.drop(peerId);
      return;
    }
    const you = roster.hello(peerId, hello, { itemId: media?.item.id ?? null, plays: timeline.wantsPlay });
    const speaker = this.speakerNow;
    const { sessionId, key, epoch, hostId } = facts;
    const { onlyHostControls } = roster;
    const { kind = 'video', item = null, stream = null } = media ?? {};
    const session = { sessionId, key, epoch, hostId, you, onlyHostControls } as const;
    on.send(
      {
        t: 'welcome',
        ...session,
        kind,
        item,
        stream,
        anchor: timeline.now(),
        ...(queue && { queue: this.snapshot(queue), ...this.track }),
        ...(hello.deltas && { members: roster.wire }),
        ...(hello.rooms && { media: this.mediaSeq }),
        ...(speaker !== null && { speaker }),
      },
      [peerId],
    );
    roster.tell();
  }

  /** Gives the link that it had. */
  expel(memberId: string, reason: string): string | null {
    const peerId = this.roster.peerOf(memberId);
    if (peerId) this.on.send({ t: 'removed', reason }, [peerId]);
    this.roster.forget(memberId);
    return peerId;
  }

  setOnlyHostControls(on: boolean): void {
    this.roster.onlyHostControls = on;
    this.roster.tell();
  }

  // The controls, for everyone

  apply(action: ControlAction & { position?: number }): void {
    const { timeline, queue } = this;
    if (!this.media || !hasPlace(action.position ?? 0)) return;
    if (action.action === 'play') timeline.play(action.position);
    else if (action.action === 'pause') timeline.pause(action.position);
    else if (action.action === 'seek') timeline.seek(action.position);
    else if (action.action === 'rate') timeline.setRate(action.rate);
    else if (queue) {
      const before = queue.track();
      // Music that was paused stays so, but not music that is over.
      queue.apply(action, timeline.wantsPlay || playerState().status === 'ended');
      if (action.action === 'previous' && queue.track() === before) timeline.seek(0);
    }
  }

  private tellAll(message: NearbyMessage): void {
    const { peers } = this.roster;
    if (peers.length) this.on.send(message, peers);
    this.on.changed();
  }

  private get track(): { track?: string } {
    const track = this.queue?.track();
    return track ? { track } : {};
  }

  private sendState(): void {
    const { waiting } = this.timeline;
    this.tellAll({ t: 'state', seq: ++this.seq, anchor: this.timeline.now(), waiting, ...this.track });
  }

  // What plays

  /** Null for nothing. `by`: the member who picked it. It starts when everyone has loaded it. */
  setMedia(media: RoomMedia | null, by?: string): void {
    const { timeline, roster } = this;
    this.mediaSeq++;
    timeline.change(media?.player ?? IDLE_PORT);
    this.hold(media);
    const outdated = roster.switched(media !== null);
    for (const { id } of outdated) this.expel(id, UPDATE_TEXT.changed);
    const { kind = 'video', item = null, stream = null } = media ?? {};
    const { queue } = this;
    this.tellAll({
      t: 'media',
      seq: ++this.seq,
      media: this.mediaSeq,
      kind,
      item,
      stream,
      anchor: timeline.now(),
      ...(queue && { queue: this.snapshot(queue), ...this.track }),
      ...(by !== undefined && { by }),
    });
    for (const { peerId } of outdated) this.on.drop(peerId);
    roster.tell();
    if (media) timeline.play();
  }

  private snapshot(queue: QueueBinding) {
    const snapshot = queue.snapshot();
    this.sentKeys = new Set(snapshot.entries.map(({ key }) => key));
    return snapshot;
  }

  private trackChanged(): void {
    const track = this.queue?.track();
    if (!track) return;
    // Guests know only a part of a long queue.
    if (!this.sentKeys.has(track)) this.sendQueue();
    // The player itself may still tell the place in the song before.
    this.timeline.nextSong(playerState().position);
  }

  private sendQueue(): void {
    const { queue, queueBy } = this;
    if (!queue) return;
    this.queueBy = null;
    const by = queueBy === null ? {} : { by: queueBy };
    this.tellAll({ t: 'queue', seq: ++this.seq, queue: this.snapshot(queue), ...by });
  }

  /** Whose pick the next change of the queue is. */
  markQueuePick(memberId: string): void {
    this.queueBy = memberId;
  }

  // Whose sound is heard

  private get speakerNow(): string | null {
    return soundDevice(this.speakerChoice, this.roster.list, this.facts.hostId);
  }

  private updateSpeaker(tellsFallback: boolean): void {
    const { hostId } = this.facts;
    const before = this.speakerChoice;
    this.speakerChoice = keepChoice(before, this.roster.list, hostId);
    const target = this.speakerNow;
    if (target === this.speaker) return;
    this.speaker = target;
    const fallback = tellsFallback && before !== null && before !== hostId && target === hostId;
    this.tellAll({ t: 'speaker', target, ...(fallback && { fallback }) });
    if (fallback) this.on.speakerLeft();
  }

  /** False for a device that isn't there. */
  setSpeaker(choice: string | null): boolean {
    if (!validChoice(choice, this.roster.list, this.facts.hostId)) return false;
    this.speakerChoice = choice;
    this.updateSpeaker(false);
    return true;
  }

  // The end

  end(): void {
    this.on.send({ t: 'end' });
    this.dispose();
  }

  /** Without a word. */
  dispose(): void {
    this.unlisten();
    this.timeline.dispose();
    this.roster.dispose();
  }
}
