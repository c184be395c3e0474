import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { errorText, offlineError } from '@/accounts/errors';
import { useSessionStore } from '@/accounts/session';
import { getLaterBookParts } from '@/api/books';
import { getItem } from '@/api/browse';
import { isBookOfParts, isSong } from '@/api/itemTypes';
import { getAudioTracks, getInstantMix } from '@/api/songs';
import { ticksToSeconds } from '@/api/ticks';
import { logText, shortId } from '@/basics/diag';
import { checkDownloadedFiles } from '@/downloader/downloads';
import { downloadedChildren } from '@/downloads/shelf';
import { answersNow, serverOrLocal } from '@/net/reachability';
import { playContext } from '@/playback/context';
import { queueGate } from '@/playback/groupGates';
import { causeOf } from '@/playback/judge';
import type { PlayRequest } from '@/playback/players';
import { shuffled } from '@/playback/shuffled';
import { initialPlayerState, leavePlayer, playerState, setPlayerState } from '@/playback/store';
import { toast } from '@/ui/toast';
import { log } from './following';
import { isLongFormList } from './longForm';
import { placeInBook } from './places';
import { type AudioQueue, addToQueue, playNext, playNow, type QueueSource } from './queue';
import { type SlimItem, slimItem } from './slimItem';
import { audioState, setAudioState } from './store';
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

const holdsSongs = (item: BaseItemDto) => CONTAINERS.includes(item.Type) || isBookOfParts(item);

/** Of a long list nobody waits for the last song's file to be looked up. */
const CHECKED = 50;

const canQueue = (item: BaseItemDto) => !!item.Id && isSong(item);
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

/** Turns what was picked into a queue, or adds it to the one there is. */
export abstract class AudioPicking extends AudioTransport {
  /** Its songs didn't come, and nothing else plays. */
  private missed: PlayRequest | null = null;

  // What to play

  async play(request: PlayRequest): Promise<void> {
    if (this.isLocked()) return;
    this.trials.begin();
    await this.pick(request);
  }

  private async pick(request: PlayRequest): Promise<void> {
    const pick = this.picks.begin();
    this.missed = null;
    const { item, shuffle = false, startPositionTicks } = request;
    log('play', {
      id: pick,
      list: request.list?.length ?? null,
      container: holdsSongs(item),
      type: item.Type ?? null,
      queue: request.queue?.length ?? 0,
      shuffle,
      start: startPositionTicks !== undefined,
      item: shortId(item.Id),
    });
    const { now, presentation } = playerState();
    if (!now)
      setPlayerState({
        ...initialPlayerState,
        owner: 'audio',
        status: 'loading',
        presentation: presentation === 'full' ? 'full' : 'mini',
        picked: item,
      });
    try {
      const { list, start, context } = await this.listOf(request);
      if (!this.picks.current(pick)) return;
      const songs = list.filter(canQueue);
      if (!songs.length) {
        toast('Nothing to play here yet.');
        if (!playerState().now) leavePlayer('audio');
        return;
      }
      const chosen = list[start];
      // By its place: the same song can stand in a playlist twice.
      const first = chosen && canQueue(chosen) ? list.slice(0, start).filter(canQueue).length : 0;
      await checkDownloadedFiles(songs.slice(first, first + CHECKED).flatMap(({ Id }) => Id ?? []));
      if (!this.picks.current(pick)) return;
      await this.playList(songs, {
        start: shuffle && !request.list?.length ? Math.floor(Math.random() * songs.length) : first,
        shuffle,
        source: context && sourceOf(context),
        longForm: isLongFormList(songs, context),
        startSeconds: startPositionTicks === undefined ? undefined : ticksToSeconds(startPositionTicks),
      });
    } catch (failure) {
      const stale = !this.picks.current(pick);
      log('play-failed', { id: pick, stale, error: logText(failure) });
      if (stale) return;
      // What played before plays on.
      if (playerState().now) warn(errorText(failure));
      else await this.miss(request, failure);
    }
  }

  /** As with a song that breaks, the server is asked first whether it or the line is to blame. */
  private async miss(request: PlayRequest, failure: unknown): Promise<void> {
    const pick = this.picks.begin();
    this.missed = request;
    this.isAwaited = true;
    this.trials.broke(request.item.Id);
    const answers = await answersNow();
    if (!this.picks.current(pick)) return;
    const verdict = this.trials.decide({ cause: causeOf(failure), answers, mayPass: false });
    log('verdict', verdict);
    if (!this.trials.isSoon(verdict)) {
      const error = errorText(answers ? failure : offlineError());
      setPlayerState({ status: 'error', error });
      warn(error);
    }
    if (verdict.does === 'again')
      setTimeout(() => this.picks.current(pick) && this.isAwaited && this.pickAgain(), verdict.afterMs);
  }

  protected pickAgain(): void {
    if (this.missed) void this.pick(this.missed);
  }

  private async listOf(request: PlayRequest) {
    const { item, list, index, queue, shuffle, startPositionTicks } = request;
    const context = request.context ?? null;
    if (list?.length && !isBookOfParts(item)) {
      const place = index ?? list.findIndex(({ Id }) => Id === item.Id);
      return { list, start: Math.max(0, place), context };
    }
    if (holdsSongs(item)) {
      const songs = await this.tracksOf(item, shuffle);
      const goesOn = isBookOfParts(item) && startPositionTicks === undefined;
      return { list: songs, start: goesOn ? placeInBook(songs) : 0, context: item };
    }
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
    if (!holdsSongs(item)) return [item];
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
    this.trials.begin();
    this.setMuted(false);
    setAudioState({
      queue: playNow(items.map(slimItem), start, { shuffle, repeat, source }),
      longForm,
      resumedAt: null,
    });
    return this.startCurrent({ autoplay: true, startSeconds });
  }

  /** Of a song without genres the server makes a mix of all its libraries: its artist's own songs fit better. */
  private async mixOf(seed: BaseItemDto): Promise<BaseItemDto[]> {
    const { api, scope } = playContext();
    const artist = seed.AlbumArtists?.[0] ?? seed.ArtistItems?.[0];
    const isKnown = seed.Type !== 'Audio' || !artist || !!seed.Genres?.length;
    if (isKnown || (await getItem(api, scope.userId, seed.Id ?? '')).Genres?.length)
      return getInstantMix(api, scope.userId, seed);
    return shuffled(await getAudioTracks(api, scope.userId, { Id: artist.Id, Type: 'MusicArtist' }));
  }

  async instantMix(seed: BaseItemDto): Promise<void> {
    if (this.isLocked()) return;
    const pick = this.picks.begin();
    try {
      const songs = await this.mixOf(seed);
      if (!this.picks.current(pick)) return;
      const source = { name: `${seed.Name || 'Instant'} mix`, id: null, type: 'InstantMix' };
      if (songs.length) await this.playList(songs, { source, longForm: false });
      else toast('The server found no songs for a mix.');
    } catch (failure) {
      if (this.picks.current(pick)) warn(errorText(failure));
    }
  }

  /** While a group plays its own queue, nobody edits this one. */
  protected isLocked(): boolean {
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
      const items = (await this.tracksOf(item)).filter(canQueue);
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
}
