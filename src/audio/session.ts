import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { errorText } from '@/accounts/errors';
import { useSessionStore } from '@/accounts/session';
import { getItem } from '@/api/browse';
import { getAudioTracks, getInstantMix, getLaterBookParts } from '@/api/music';
import { downloadedChildren } from '@/downloads/lookups';
import { serverOrLocal } from '@/net/reachability';
import { onAppState } from '@/platform/appState';
import { keepRunning, onMustPause } from '@/platform/notInFront';
import { playContext } from '@/playback/context';
import { errorText as logText, shortId } from '@/playback/diag';
import { queueGate } from '@/playback/groupGates';
import { installPlayer, type PlayRequest } from '@/playback/players';
import type { ProgressEvent } from '@/playback/reports';
import { refreshAfterPlayback } from '@/playback/staleLists';
import {
  initialPlayerState,
  leavePlayer,
  playerState,
  setPlayerState,
  usePlayerStore,
} from '@/playback/store';
import { elementGain, followAppVolume } from '@/playback/volume';
import { usePlaybackSettings } from '@/settings/playback';
import { toast } from '@/ui/toast';
import type { AudioControls, SharedQueue } from './controls';
import { isLongFormList } from './longForm';
import { log } from './playing';
import {
  type AudioQueue,
  addToQueue,
  clearUpcoming,
  currentEntry,
  dropAutoplay,
  jumpTo,
  moveEntry,
  playNext,
  playNow,
  type QueueSource,
  removeEntry,
} from './queue';
import { forgetQueue, readLastQueue } from './savedQueue';
import { type SleepTimer, sleepOff } from './sleepTimer';
import { type SlimItem, slimItem } from './slimItem';
import { audioState, initialAudioState, setAudioState } from './store';
import { AudioTransport } from './transport';

const CONTAINERS: (string | undefined)[] = [
  'MusicAlbum',
  'MusicArtist',
  'Playlist',
  'MusicGenre',
  'Genre',
  'Folder',
  'CollectionFolder',
];
const REFRESH_LATER_MS = 1500;

const isSong = ({ Id, MediaType, Type }: BaseItemDto) =>
  !!Id && (MediaType === 'Audio' || Type === 'Audio' || Type === 'AudioBook');
const sourceOf = ({ Name, Id, Type }: BaseItemDto): QueueSource => ({
  name: Name ?? null,
  id: Id ?? null,
  type: Type ?? null,
});
const warn = (text: string) => toast(text, { icon: 'exclamationmark.triangle' });

type NewQueue = {
  start?: number;
  shuffle?: boolean;
  source?: QueueSource | null;
  longForm: boolean;
  startSeconds?: number;
};

/** Plays music and audiobooks, and keeps both stores and the server up to date. */
export class AudioSession extends AudioTransport implements AudioControls {
  constructor() {
    super();
    onAppState((state) => {
      if (state === 'active') return;
      this.listening.tell('Background');
      this.listening.keep();
    });
    onMustPause(() => this.pause());
    usePlayerStore.subscribe(({ owner, playing, status }) =>
      keepRunning('music', owner === 'audio' && (playing || status === 'loading' || status === 'buffering')),
    );
    useSessionStore.subscribe(({ session }, { session: before }) => {
      const isSame = session?.serverId === before?.serverId && session?.userId === before?.userId;
      // The queue and its reports are those of the account that began it.
      if (before && !isSame) void this.end();
    });
    followAppVolume((level) => {
      this.userVolume = elementGain(level);
      this.applyVolume();
    });
  }

  // What to play

  async play(request: PlayRequest): Promise<void> {
    if (this.isLocked()) return;
    const pick = this.picks.begin();
    const { item, shuffle = false, startPositionTicks } = request;
    log('play', {
      id: pick,
      list: request.list?.length ?? null,
      container: CONTAINERS.includes(item.Type),
      type: item.Type ?? null,
      queue: request.queue?.length ?? 0,
      shuffle,
      start: startPositionTicks !== undefined,
      item: shortId(item.Id),
    });
    if (!playerState().now)
      setPlayerState({
        ...initialPlayerState,
        owner: 'audio',
        status: 'loading',
        presentation: 'mini',
        picked: item,
      });
    try {
      const { list, start, context } = await this.listOf(request);
      if (!this.picks.current(pick)) return;
      const songs = list.filter(isSong);
      if (!songs.length) {
        toast('Nothing to play here yet.');
        if (!playerState().now) leavePlayer('audio');
        return;
      }
      const chosen = list[start];
      // By its place: the same song can stand in a playlist twice.
      const first = chosen && isSong(chosen) ? list.slice(0, start).filter(isSong).length : 0;
      await this.playList(songs, {
        start: shuffle && !request.list?.length ? Math.floor(Math.random() * songs.length) : first,
        shuffle,
        source: context && sourceOf(context),
        longForm: isLongFormList(songs, context),
        startSeconds: startPositionTicks === undefined ? undefined : startPositionTicks / 1e7,
      });
    } catch (failure) {
      const stale = !this.picks.current(pick);
      log('play-failed', { id: pick, stale, error: logText(failure) });
      if (stale) return;
      // What played before plays on.
      if (playerState().now) warn(errorText(failure));
      else this.fail(failure);
    }
  }

  private async listOf(request: PlayRequest) {
    const { item, list, index, queue, shuffle } = request;
    const context = request.context ?? null;
    if (list?.length) {
      const place = index ?? list.findIndex(({ Id }) => Id === item.Id);
      return { list, start: Math.max(0, place), context };
    }
    if (CONTAINERS.includes(item.Type))
      return { list: await this.tracksOf(item, shuffle), start: 0, context: item };
    return { list: [item, ...(queue ?? (await this.restOfBook(item)))], start: 0, context };
  }

  private async restOfBook(item: BaseItemDto): Promise<BaseItemDto[]> {
    if (item.Type !== 'AudioBook' || !useSessionStore.getState().session) return [];
    const { api, scope } = playContext();
    try {
      // Most lists don't tell where an item lies.
      const part = item.ParentId ? item : await getItem(api, scope.userId, item.Id ?? '');
      return await getLaterBookParts(api, scope.userId, part);
    } catch {
      return []; // the part itself still plays
    }
  }

  private async tracksOf(item: BaseItemDto, shuffle?: boolean): Promise<BaseItemDto[]> {
    if (!CONTAINERS.includes(item.Type)) return [item];
    const local = () => downloadedChildren(item.Id);
    if (!useSessionStore.getState().session) return local() ?? [];
    const { api, scope } = playContext();
    return serverOrLocal(() => getAudioTracks(api, scope.userId, item, { shuffle }), local);
  }

  private playList(items: BaseItemDto[], wish: NewQueue): Promise<void> {
    const { start = 0, shuffle, source, longForm, startSeconds } = wish;
    const { repeat } = audioState().queue;
    // The song before is taken leave of while its queue still stands.
    void this.listening.leave();
    this.streams.forgetAll();
    this.setMuted(false);
    setAudioState({
      queue: playNow(items.map(slimItem), start, { shuffle, repeat, source }),
      longForm,
      resumedAt: null,
    });
    return this.startCurrent({ autoplay: true, startSeconds });
  }

  async instantMix(seed: BaseItemDto): Promise<void> {
    if (this.isLocked()) return;
    const pick = this.picks.begin();
    try {
      const { api, scope } = playContext();
      const songs = await getInstantMix(api, scope.userId, seed);
      if (!this.picks.current(pick)) return;
      const source = { name: `${seed.Name || 'Instant'} mix`, id: null, type: 'InstantMix' };
      if (songs.length) await this.playList(songs, { source, longForm: false });
      else toast('The server found no songs for a mix.');
    } catch (failure) {
      warn(errorText(failure));
    }
  }

  // The queue

  /** While a group plays its own queue, nobody edits this one. */
  private isLocked(): boolean {
    const { locked } = queueGate;
    if (locked) toast(locked, { icon: 'lock.fill' });
    return locked !== null;
  }

  playNext(item: BaseItemDto): Promise<void> {
    return this.add(item, playNext, 'Playing next', 'play next');
  }
  addToQueue(item: BaseItemDto): Promise<void> {
    return this.add(item, addToQueue, 'Added to queue', 'added to queue');
  }

  private async add(
    item: BaseItemDto,
    insert: (queue: AudioQueue, items: SlimItem[]) => AudioQueue,
    one: string,
    many: string,
  ): Promise<void> {
    if (this.isLocked()) return;
    try {
      const items = (await this.tracksOf(item)).filter(isSong);
      if (!items.length) {
        toast('Nothing to add.');
        return;
      }
      if (audioState().queue.index < 0 || playerState().now?.kind !== 'audio') {
        await this.playList(items, { longForm: isLongFormList(items, item) });
        return;
      }
      this.changeQueue(insert(audioState().queue, items.map(slimItem)));
      toast(items.length === 1 ? one : `${items.length} items ${many}`, { icon: 'checkmark' });
    } catch (failure) {
      warn(errorText(failure));
    }
  }

  move(from: number, to: number): void {
    if (!this.isLocked()) this.changeQueue(moveEntry(audioState().queue, from, to));
  }
  remove(key: string): void {
    if (this.isLocked()) return;
    const { queue } = audioState();
    const left = removeEntry(queue, key);
    if (left !== queue) this.streams.forget(key);
    this.changeQueue(left);
  }
  clearQueue(): void {
    if (!this.isLocked()) this.changeQueue(clearUpcoming(audioState().queue));
  }

  setAutoplay(on: boolean): void {
    usePlaybackSettings.getState().update({ autoplaySimilar: on });
    if (!on) this.changeQueue(dropAutoplay(audioState().queue));
  }
  setSleep(timer: SleepTimer): void {
    this.sleep.set(timer);
  }

  // For others

  reportNow(event: ProgressEvent = 'TimeUpdate'): void {
    this.listening.tell(event);
  }
  onTrackChange(listener: (key: string) => void): () => void {
    this.trackListeners.add(listener);
    return () => this.trackListeners.delete(listener);
  }
  remaining(): number | null {
    const { loaded, duration, livePosition } = this.engine;
    return loaded && duration > 0 ? Math.max(0, duration - livePosition) : null;
  }
  refreshLists(): void {
    this.listening.tell('TimeUpdate');
    this.listening.keep();
    setTimeout(() => refreshAfterPlayback('Audio', playerState().now?.item), REFRESH_LATER_MS);
  }

  // A group's queue

  loadShared(
    { queue, longForm, addressOf, reports }: SharedQueue,
    { seconds, autoplay }: { seconds: number; autoplay: boolean },
  ): Promise<void> {
    void this.listening.leave();
    this.streams.forgetAll();
    this.streams.shared = addressOf;
    this.listening.shared = { reports };
    setAudioState({ queue, longForm, resumedAt: null });
    return this.startCurrent({ autoplay, startSeconds: seconds });
  }
  updateShared(queue: AudioQueue, longForm: boolean, autoplay = false): void {
    if (!this.listening.shared) return;
    const before = currentEntry(audioState().queue)?.key;
    setAudioState({ queue, longForm });
    if (currentEntry(queue)?.key === before) this.syncNext();
    else void this.startCurrent({ autoplay, startSeconds: 0 });
  }
  async moveShared(key: string, seconds: number, autoplay = false): Promise<void> {
    const { queue } = audioState();
    const moved = jumpTo(queue, key);
    if (moved === queue) return;
    setAudioState({ queue: moved });
    await this.startCurrent({ autoplay, startSeconds: seconds });
  }
  leaveShared(): void {
    this.streams.shared = null;
    this.listening.shared = null;
  }

  // The end, and the next beginning

  /** The player is free at once; the promise settles when the server knows. */
  private async end(): Promise<void> {
    log('stop');
    this.picks.cancel();
    const stop = this.starts.begin();
    const { item } = playerState().now ?? {};
    const told = this.listening.leave();
    this.engine.unload();
    this.sleep.set(sleepOff);
    const { repeat } = audioState().queue;
    setAudioState({ ...initialAudioState, queue: { ...initialAudioState.queue, repeat } });
    leavePlayer('audio');
    this.applyVolume();
    await told;
    refreshAfterPlayback('Audio', item);
    if (this.starts.current(stop)) this.listening.end();
  }

  async stop(): Promise<void> {
    const told = this.end();
    forgetQueue();
    await told;
  }
  stopForVideo(): Promise<void> {
    return this.stop();
  }

  restore(): void {
    void this.bringBack();
  }
  private async bringBack(): Promise<void> {
    const { session } = useSessionStore.getState();
    if (!session || playerState().owner) return;
    log('restore');
    const start = this.starts.begin();
    const last = await readLastQueue(session);
    const entry = last && currentEntry(last.queue);
    if (!entry || playerState().owner || !this.starts.current(start)) return;
    const { queue, longForm, position } = last;
    setAudioState({ ...initialAudioState, queue, longForm });
    setPlayerState(initialPlayerState);
    this.publish(entry, position, 'ready');
    log('restored', { item: shortId(entry.item.Id), position, length: queue.entries.length });
  }
}

let session: AudioSession | null = null;
export function audioSession(): AudioSession {
  session ??= new AudioSession();
  return session;
}
installPlayer('audio', audioSession);
