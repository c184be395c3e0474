import { useSessionStore } from '@/accounts/session';
import { secondsToTicks } from '@/api/ticks';
import { bringAudioSession } from '@/audio/onDemand';
import { openOver } from '@/navigation/goTo';
import { setNoAccountOpen } from '@/navigation/offlineMode';
import { createGate } from '@/net/gates';
import { type ControlAction, controlGate } from '@/playback/groupGates';
import { activePlayback, hand, playHere } from '@/playback/player';
import { type PlayerState, playerState, usePlayerStore } from '@/playback/store';
import { closeTogetherSheet, setTogether, togetherState } from '@/together/store';
import type { Anchor } from '@/together/timeline';
import type { SharedItem, SharedQueue } from '@/together/wire';
import { toast, toastWarning } from '@/ui/toast';
import { bringVideoSession } from '@/video/onDemand';
import { bindAudioPort, bindVideoPort } from '../bindPort';
import { guestKeyOf } from '../picks';
import type { PlayerPort } from '../playerPort';
import { whenPlayerReady } from '../playerReady';
import type { Time } from '../time';
import { Breaks } from './breaks';
import type { Follower, RoomItem } from './follower';
import { GuestMusic } from './guestMusic';
import {
  chooseSource,
  isOnOwnServer,
  keepsPlayer,
  localRecord,
  type Source,
  serverReachable,
  sharedAddress,
  sharedCover,
  toBaseItem,
  whyNoSource,
} from './sources';

const READY_WITHIN_MS = 30_000;

/** Brings what a room plays to the player of a guest. */
export class GuestPlayer {
  port: PlayerPort | null = null;
  private room: RoomItem = { kind: 'video', item: null, queue: null, by: null };
  /** What was brought last; null before the first welcome. */
  private key: string | null = null;
  private music: GuestMusic | null = null;
  /** This device has no way to what the room plays, until that is something else. */
  private isStuck = false;
  private isOpening = false;
  /** Each load takes a number. What an older one still waits for has no effect any more. */
  private readonly loads = createGate();
  private readonly breaks: Breaks;
  private readonly unwatch: () => void;

  constructor(
    private readonly time: Time,
    private readonly follower: () => Follower,
    /** What the paths of the host's files follow. */
    private readonly base: () => string | null,
  ) {
    this.breaks = new Breaks(time, {
      broke: () => follower().cannotPlay(),
      tryAgain: () => this.fetchAnew(),
      plays: () => this.port && follower().attach(this.port, this.from(this.source)),
    });
    this.unwatch = usePlayerStore.subscribe((state, before) => {
      // Between a film and music nobody has the player for a moment.
      if (!state.owner && (state.now !== before.now || state.owner !== before.owner))
        queueMicrotask(() => this.watch(playerState()));
      if (state.status !== before.status && this.port) this.breaks.follow(state.status);
    });
  }

  get source(): Source | null {
    return togetherState().source;
  }
  get plays(): boolean {
    return this.port !== null && !this.breaks.isBroken;
  }

  /** `isOther`: not what was there before, whatever its name. */
  show(room: RoomItem, isOther: boolean): void {
    const key = guestKeyOf(room.kind, room.item);
    const isNews = isOther || key !== this.key;
    // A host that loads something else tells no queue.
    this.room = isNews ? room : { ...room, queue: room.queue ?? this.room.queue };
    this.key = key;
    if (isNews) this.load();
  }

  /** Also for who closed the player, and comes back. */
  load(): void {
    const { kind, item, queue } = this.room;
    this.letGo();
    setTogether({ source: null, notice: null });
    const load = this.loads.begin();
    const isCurrent = () => this.loads.current(load);
    const run = !item
      ? this.stop()
      : kind === 'video'
        ? this.loadFilm(item, isCurrent)
        : queue && this.loadMusic(isCurrent);
    void run?.catch(() => isCurrent() && this.cannot('This could not be played here.'));
  }

  /** What came from the host comes from there again. `isOther`: he is another one, and may have what the last one hadn't. */
  hostIsBack(isOther: boolean): void {
    const { status } = playerState();
    const plays = status === 'ready' || status === 'ended';
    if (this.isStuck) this.load();
    else if (this.port && this.source === 'stream' && (isOther || !plays)) this.fetchAnew();
  }

  private fetchAnew(): void {
    const { port, music } = this;
    if (music) music.load(this.follower().anchor?.playing);
    else void bringVideoSession().then((session) => port && port === this.port && session.retry());
  }

  // Films

  private async loadFilm(item: SharedItem, isCurrent: () => boolean): Promise<void> {
    const stream = sharedAddress(this.base(), item.path);
    const needsServer = isOnOwnServer(item) && !localRecord(item.id, item.serverId);
    const isReachable = needsServer && (await serverReachable());
    if (!isCurrent()) return;
    let source = chooseSource(item, { stream, isReachable });
    if (!source) {
      this.cannot(whyNoSource(item, togetherState().hostName));
      return;
    }
    this.leaveMusic();
    let isReady = await this.startFilm(item, source);
    if (isCurrent() && !isReady && source === 'server' && stream) {
      source = 'stream';
      isReady = await this.startFilm(item, source);
    }
    if (!isCurrent()) return;
    if (!isReady) {
      this.cannot('The video could not be played here.');
      return;
    }
    const session = await bringVideoSession();
    if (isCurrent()) this.bind(bindVideoPort(session, this.outside, { timers: this.time.timers }), source);
  }

  private async startFilm(item: SharedItem, source: Source): Promise<boolean> {
    this.openPlayer(source);
    const { now, status } = playerState();
    const isHere = now?.kind === 'video' && now.item.Id === item.id && !now.plan.fromPeer;
    if (isHere && source !== 'stream' && status !== 'error' && status !== 'ended') return true;
    const title = toBaseItem(item, sharedCover(this.base(), item));
    const startSeconds = this.follower().position();
    if (source === 'stream') {
      const session = await bringVideoSession();
      const address = () => sharedAddress(this.base(), this.room.item?.path);
      hand('video', () => session.playShared({ item: title, address, startSeconds }));
      openOver('player');
    } else playHere({ item: title, startPositionTicks: secondsToTicks(startSeconds), autoplay: false });
    return whenPlayerReady(READY_WITHIN_MS, { after: now, timers: this.time.timers });
  }

  private openPlayer(source: Source): void {
    this.isOpening = true;
    setTogether({ source });
    closeTogetherSheet();
    if (!useSessionStore.getState().session) setNoAccountOpen(true);
  }

  // Music

  private async loadMusic(isCurrent: () => boolean): Promise<void> {
    const session = await bringAudioSession();
    const { queue } = this.room;
    if (!isCurrent() || !queue) return;
    const music = new GuestMusic(session, queue, this.time, this.follower, this.base);
    this.music = music;
    await music.prepare();
    if (!isCurrent()) return;
    const { current, source } = music;
    if (current && !current.source) {
      this.cannot(whyNoSource(current.item, togetherState().hostName));
      return;
    }
    const { now } = playerState();
    this.openPlayer(source);
    music.load();
    openOver('now-playing');
    const isReady = await whenPlayerReady(READY_WITHIN_MS, { after: now, timers: this.time.timers });
    if (!isCurrent()) return;
    // What breaks at once is tried again like what breaks later: for a whole album no other music may come.
    if (isReady || playerState().status === 'error')
      this.bind(bindAudioPort(session, this.outside, { timers: this.time.timers }), source);
    else this.cannot('The music could not be played here.');
  }

  queueChanged(queue: SharedQueue): void {
    if (this.room.kind !== 'audio' || this.key === null) return;
    const isFirst = !this.room.queue;
    this.room = { ...this.room, queue };
    const { music } = this;
    if (isFirst || this.isStuck) this.load();
    else if (music) {
      music.update(queue);
      // Other music may come from elsewhere, or not at all.
      if (!music.current?.source || music.source !== this.source) this.load();
    }
  }

  /** Of one queue this device may have a way to some songs only. */
  private hasWayTo(track: string): boolean {
    const { item } = this.room.queue?.entries.find(({ key }) => key === track) ?? {};
    const stream = sharedAddress(this.base(), item?.path);
    return !!item && chooseSource(item, { stream, isReachable: false }) !== null;
  }

  strayed(groupTrack: string, anchor: Anchor): void {
    const { port } = this;
    if (this.isStuck && this.hasWayTo(groupTrack)) this.load();
    this.music?.strayed(groupTrack, anchor, () => {
      // One that had given up comes back once it plays.
      if (port && port === this.port && this.plays) this.follower().attach(port, this.from(this.source));
    });
  }

  // The player follows

  private from = (source: Source | null) => ({ local: source === 'local', server: source === 'server' });

  private bind(port: PlayerPort, source: Source): void {
    this.port?.dispose();
    this.port = port;
    this.isOpening = false;
    controlGate.set((action) => {
      this.follower().request(action);
      return true;
    });
    this.follower().attach(port, this.from(source));
    this.breaks.follow(playerState().status);
  }

  /** The lock screen or the headphones started or stopped it, which may be the host's alone to do. */
  private outside = ({ action }: ControlAction): void => {
    const { port } = this;
    if (!port || this.breaks.isBroken || this.follower().request({ action } as ControlAction)) return;
    if (action === 'play') port.pause();
    else port.play();
  };

  private watch({ now, owner }: PlayerState): void {
    if (now || owner || !(this.port || this.isOpening)) return;
    this.letGo();
    this.follower().cannotPlay();
    setTogether({ source: null });
    toast('You are still in the session. The next item opens here.', { icon: 'person.2.fill' });
  }

  private cannot(text: string): void {
    const isFilm = this.room.kind === 'video' && playerState().owner === 'video';
    this.letGo();
    this.isStuck = true;
    setTogether({ notice: text, source: null });
    toastWarning(text);
    this.follower().cannotPlay();
    if (isFilm) void activePlayback.stopAndClose();
  }

  private leaveMusic(): void {
    this.music?.leave();
    this.music = null;
  }

  /** What plays is no longer the group's. */
  private letGo(): void {
    this.loads.cancel();
    this.breaks.rest();
    this.isStuck = false;
    this.isOpening = false;
    this.port?.dispose();
    this.port = null;
    controlGate.set(null);
    this.leaveMusic();
  }

  private async stop(): Promise<void> {
    if (playerState().owner) await activePlayback.stopAndClose();
  }

  /** `pauses`: also what plays on as this device's own. */
  close(pauses: boolean): void {
    const { source, port } = this;
    const stays = source === null || keepsPlayer(source);
    this.unwatch();
    if (stays && pauses) port?.pause();
    this.letGo();
    if (!stays) void this.stop();
  }

  /** This device hosts from now on, with what plays. */
  release(): void {
    this.unwatch();
    this.letGo();
  }
}
