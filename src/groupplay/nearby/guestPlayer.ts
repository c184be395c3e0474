import { router } from 'expo-router';
import { useSessionStore } from '@/accounts/session';
import { secondsToTicks, ticksToSeconds } from '@/api/ticks';
import type { AudioControls } from '@/audio/controls';
import { bringAudioSession } from '@/audio/onDemand';
import { setNoAccountOpen } from '@/navigation/offlineMode';
import { createGate } from '@/net/gates';
import { type ControlAction, controlGate, queueGate } from '@/playback/groupGates';
import { activePlayback, hand, playHere } from '@/playback/player';
import { type PlayerState, playerState, usePlayerStore } from '@/playback/store';
import { closeTogetherSheet, setTogether, togetherState } from '@/together/store';
import { type Anchor, positionAt } from '@/together/timeline';
import type { TimerHandle } from '@/together/timers';
import type { SharedItem, SharedQueue } from '@/together/wire';
import { toast } from '@/ui/toast';
import { bringVideoSession } from '@/video/onDemand';
import { bindAudioPort, bindVideoPort } from '../bindPort';
import { guestKeyOf } from '../picks';
import type { PlayerPort } from '../playerPort';
import { whenPlayerReady } from '../playerReady';
import { fromSharedQueue, waitForGapless } from '../sharedQueue';
import type { Time } from '../time';
import type { Follower, RoomItem } from './follower';
import {
  chooseSource,
  isOnOwnServer,
  keepsPlayer,
  localRecord,
  type Source,
  serverReachable,
  sharedAddress,
  toBaseItem,
  whyNoSource,
} from './sources';

const READY_WITHIN_MS = 30_000;
/** A player that is ahead by no more than this needn't go back for the end of a song. */
const NEAR_END_S = 2;
const QUEUE_LOCK = 'The host plays the queue in this session.';

/** Brings what a room plays to the player of a guest. */
export class GuestPlayer {
  port: PlayerPort | null = null;
  private room: RoomItem = { kind: 'video', item: null, queue: null, by: null };
  /** What was brought last; null before the first welcome. */
  private key: string | null = null;
  private music: AudioControls | null = null;
  /** Each load takes a number. What an older one still waits for has no effect any more. */
  private readonly loads = createGate();
  private gapless: TimerHandle | undefined;
  private movesTo: string | null = null;
  private readonly unwatch: () => void;

  constructor(
    private readonly time: Time,
    private readonly follower: () => Follower,
    /** What the paths of the host's files follow. */
    private readonly base: () => string | null,
  ) {
    this.unwatch = usePlayerStore.subscribe((state, before) => {
      if (state.now !== before.now) this.watch(state);
    });
  }

  get source(): Source | null {
    return togetherState().source;
  }

  /** `isOther`: not what was there before, whatever its name. */
  show(room: RoomItem, isOther: boolean): void {
    const key = guestKeyOf(room.kind, room.item);
    const isNews = isOther || key !== this.key;
    this.room = room;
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
        : queue && this.loadMusic(queue, isCurrent);
    void run?.catch(() => isCurrent() && this.cannot('This could not be played here.'));
  }

  /** The host is another device by now: what came from it must come from there. */
  reload(): void {
    if (this.source === 'stream') this.load();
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
    let isReady = await this.startFilm(item, source, stream);
    if (isCurrent() && !isReady && source === 'server' && stream) {
      source = 'stream';
      isReady = await this.startFilm(item, source, stream);
    }
    if (!isCurrent()) return;
    if (!isReady) {
      this.cannot('The video could not be played here.');
      return;
    }
    const session = await bringVideoSession();
    if (isCurrent()) this.bind(bindVideoPort(session, this.outside, { timers: this.time.timers }), source);
  }

  private async startFilm(item: SharedItem, source: Source, stream: string | null): Promise<boolean> {
    this.openPlayer(source);
    const { now, status } = playerState();
    const isHere = now?.kind === 'video' && now.item.Id === item.id && !now.plan.fromPeer;
    if (isHere && source !== 'stream' && status !== 'error' && status !== 'ended') return true;
    const title = toBaseItem(item);
    const startSeconds = this.follower().position();
    if (source === 'stream') {
      const session = await bringVideoSession();
      hand('video', () => session.playShared({ item: title, url: stream ?? '', startSeconds }));
      router.navigate('/player');
    } else playHere({ item: title, startPositionTicks: secondsToTicks(startSeconds), autoplay: false });
    return whenPlayerReady(READY_WITHIN_MS, { after: now, timers: this.time.timers });
  }

  private openPlayer(source: Source): void {
    setTogether({ source });
    closeTogetherSheet();
    if (!useSessionStore.getState().session) setNoAccountOpen(true);
  }

  // Music

  private async loadMusic(queue: SharedQueue, isCurrent: () => boolean): Promise<void> {
    const items = new Map(queue.entries.map(({ item }) => [item.id, item]));
    const asksServer = [...items.values()].some(isOnOwnServer);
    const isReachable = asksServer && (await serverReachable());
    const session = await bringAudioSession();
    if (!isCurrent()) return;
    const streamOf = ({ path }: SharedItem) => sharedAddress(this.base(), path);
    const sourceOf = (item: SharedItem) => chooseSource(item, { stream: streamOf(item), isReachable });
    const sources = new Set([...items.values()].map(sourceOf));
    const source = sources.has('stream') ? 'stream' : sources.has('server') ? 'server' : 'local';
    const addressOf = ({ Id }: { Id?: string }) => {
      const item = items.get(Id ?? '');
      return item && sourceOf(item) === 'stream' ? streamOf(item) : null;
    };
    this.music = session;
    queueGate.set(QUEUE_LOCK);
    this.openPlayer(source);
    const { now } = playerState();
    const shared = {
      queue: fromSharedQueue(queue),
      longForm: queue.longForm,
      addressOf,
      reports: source === 'server',
    };
    const seconds = this.follower().position();
    hand('audio', () => session.loadShared(shared, { seconds, autoplay: false }));
    router.navigate('/now-playing');
    const isReady = await whenPlayerReady(READY_WITHIN_MS, { after: now, timers: this.time.timers });
    if (!isCurrent()) return;
    if (isReady) this.bind(bindAudioPort(session, this.outside, { timers: this.time.timers }), source);
    else this.cannot('The music could not be played here.');
    this.tellCanHost(queue);
  }

  queueChanged(queue: SharedQueue): void {
    if (this.room.kind !== 'audio' || this.key === null) return;
    const isFirst = !this.room.queue;
    this.room = { ...this.room, queue };
    if (isFirst) this.load();
    else if (this.port && this.music) {
      const { anchor } = this.follower();
      this.music.updateShared(fromSharedQueue(queue), queue.longForm, anchor?.playing);
      this.tellCanHost(queue);
    }
  }

  private tellCanHost({ entries }: SharedQueue): void {
    const canHost = entries.length > 0 && entries.every(({ item }) => localRecord(item.id, item.serverId));
    this.follower().report({ canHost });
  }

  /** The player is at another song than the group. */
  strayed(groupTrack: string, anchor: Anchor): void {
    const { port, music } = this;
    const { queue } = this.room;
    const playerTrack = port?.track?.() ?? null;
    if (!music || this.movesTo === groupTrack || this.isJustAhead(groupTrack, playerTrack)) return;
    const remaining = music.remaining();
    const wait = waitForGapless({ queue, playerTrack, groupTrack, remaining, rate: anchor.rate });
    if (wait === null) void this.moveTo(groupTrack, anchor);
    else
      this.gapless ??= this.time.timers.setTimeout(() => {
        this.gapless = undefined;
        if (this.port?.track?.() !== groupTrack) void this.moveTo(groupTrack, anchor);
      }, wait);
  }

  private isJustAhead(groupTrack: string, playerTrack: string | null): boolean {
    const entries = this.room.queue?.entries ?? [];
    const place = entries.findIndex(({ key }) => key === groupTrack);
    const length = ticksToSeconds(entries[place]?.item.runTimeTicks ?? undefined);
    const isNext = place >= 0 && entries[place + 1]?.key === playerTrack;
    return isNext && length > 0 && this.follower().position() > length - NEAR_END_S;
  }

  private async moveTo(track: string, anchor: Anchor): Promise<void> {
    const { port, music } = this;
    if (!port || !music) return;
    this.movesTo = track;
    const position = positionAt(anchor, this.follower().clock.now() ?? anchor.hostTime);
    await music.moveShared(track, position, anchor.playing).catch(() => {});
    if (this.movesTo !== track) return;
    this.movesTo = null;
    if (port === this.port) this.follower().attach(port, this.from(this.source));
  }

  // The player follows

  private from = (source: Source | null) => ({ local: source === 'local', server: source === 'server' });

  private bind(port: PlayerPort, source: Source): void {
    this.port?.dispose();
    this.port = port;
    controlGate.set((action) => {
      this.follower().request(action);
      return true;
    });
    this.follower().attach(port, this.from(source));
  }

  /** The lock screen or the headphones started or stopped it, which may be the host's alone to do. */
  private outside = ({ action }: ControlAction): void => {
    const { port } = this;
    if (!port || this.follower().request({ action } as ControlAction)) return;
    if (action === 'play') port.pause();
    else port.play();
  };

  private watch({ now, owner }: PlayerState): void {
    if (now || owner || !this.port) return;
    this.letGo();
    this.follower().cannotPlay();
    setTogether({ source: null });
    toast('You are still in the session. The next item opens here.', { icon: 'person.2.fill' });
  }

  private cannot(text: string): void {
    const isFilm = this.room.kind === 'video' && playerState().owner === 'video';
    this.letGo();
    setTogether({ notice: text, source: null });
    toast(text, { icon: 'exclamationmark.triangle' });
    this.follower().cannotPlay();
    if (isFilm) void activePlayback.stopAndClose();
  }

  private leaveMusic(): void {
    queueGate.set(null);
    this.music?.leaveShared();
    this.music = null;
  }

  /** What plays is no longer the group's. */
  private letGo(): void {
    this.loads.cancel();
    this.time.timers.clearTimeout(this.gapless);
    this.gapless = undefined;
    this.movesTo = null;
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
