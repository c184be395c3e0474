import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { errorText } from '@/accounts/errors';
import { ticksToSeconds } from '@/api/ticks';
import { logText, shortId } from '@/basics/diag';
import { checkDownloadedFiles } from '@/downloader/downloads';
import { queueGate } from '@/playback/groupGates';
import type { PlayRequest } from '@/playback/players';
import { initialPlayerState, leavePlayer, playerState, setPlayerState } from '@/playback/store';
import { toast, toastWarning } from '@/ui/toast';
import type { Following } from './following';
import { isLongFormList } from './longForm';
import type { MusicVolume } from './musicVolume';
import { canQueue, holdsSongs, listOf, mixOf, tracksOf } from './pickedSongs';
import { type AudioQueue, addToQueue, playNext, playNow, type QueueSource } from './queue';
import { type SlimItem, slimItem } from './slimItem';
import { log, type Standing } from './standing';
import type { Starter } from './starter';
import { audioState, setAudioState } from './store';

/** Of a long list nobody waits for the last song's file to be looked up. */
const CHECKED = 50;

const sourceOf = ({ Name, Id, Type }: BaseItemDto): QueueSource => ({
  name: Name ?? null,
  id: Id ?? null,
  type: Type ?? null,
});

/** While a group plays its own queue, nobody edits this one. */
export function isLocked(): boolean {
  const { locked } = queueGate;
  if (locked) toast(locked, { icon: 'lock.fill' });
  return locked !== null;
}

type NewQueue = {
  start?: number;
  shuffle?: boolean;
  source?: QueueSource | null;
  longForm: boolean;
  startSeconds?: number;
};

/** Turns what was picked into a queue, or adds it to the one there is. */
export class Picking {
  constructor(
    private readonly at: Standing,
    private readonly following: Following,
    private readonly starter: Starter,
    private readonly volume: MusicVolume,
  ) {}

  async play(request: PlayRequest): Promise<void> {
    if (isLocked()) return;
    this.starter.trials.begin();
    setPlayerState({ isAwaited: request.autoplay ?? true });
    await this.pick(request);
  }

  private async pick(request: PlayRequest): Promise<void> {
    const { picks } = this.at;
    const pick = picks.begin();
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
    const { now, presentation, isAwaited } = playerState();
    setPlayerState({
      ...(!now && {
        ...initialPlayerState,
        isAwaited,
        owner: 'audio',
        status: 'loading',
        presentation: presentation === 'full' ? 'full' : 'mini',
      }),
      picked: item,
    });
    try {
      const { list, start, context } = await listOf(request);
      if (!picks.current(pick)) return;
      const songs = list.filter(canQueue);
      if (!songs.length) {
        toast('Nothing to play here yet.');
        return;
      }
      const chosen = list[start];
      // By its place: the same song can stand in a playlist twice.
      const first = chosen && canQueue(chosen) ? list.slice(0, start).filter(canQueue).length : 0;
      await checkDownloadedFiles(songs.slice(first, first + CHECKED).flatMap(({ Id }) => Id ?? []));
      if (!picks.current(pick)) return;
      await this.playList(songs, {
        start: shuffle && !request.list?.length ? Math.floor(Math.random() * songs.length) : first,
        shuffle,
        source: context && sourceOf(context),
        longForm: isLongFormList(songs, context),
        startSeconds: startPositionTicks === undefined ? undefined : ticksToSeconds(startPositionTicks),
      });
    } catch (failure) {
      const stale = !picks.current(pick);
      log('play-failed', { id: pick, stale, error: logText(failure) });
      if (stale) return;
      // What played before plays on.
      if (playerState().now) toastWarning(errorText(failure));
      else await this.starter.missed(item, failure, () => void this.pick(request));
    } finally {
      this.giveUp(pick);
    }
  }

  /** Unless it plays by now, or is asked for again, the player is as it was before the pick. */
  private giveUp(pick: number): void {
    if (!this.at.picks.current(pick)) return;
    const { now, playing, status } = playerState();
    const isAwaited = status === 'error' ? this.starter.isMissed : playing;
    if (now) setPlayerState({ picked: null, isAwaited });
    else leavePlayer('audio');
  }

  private playList(items: BaseItemDto[], wish: NewQueue): Promise<void> {
    const { start = 0, shuffle, source, longForm, startSeconds } = wish;
    const { repeat } = audioState().queue;
    this.at.picks.cancel();
    // The song before is taken leave of while its queue still stands.
    void this.at.listening.leave();
    this.at.streams.forgetAll();
    this.starter.trials.begin();
    this.volume.setMuted(false);
    setAudioState({
      queue: playNow(items.map(slimItem), start, { shuffle, repeat, source }),
      longForm,
      resumedAt: null,
    });
    return this.starter.start({ autoplay: playerState().isAwaited, startSeconds });
  }

  async instantMix(seed: BaseItemDto): Promise<void> {
    if (isLocked()) return;
    const { picks } = this.at;
    const pick = picks.begin();
    setPlayerState({ isAwaited: true, picked: seed });
    try {
      const songs = await mixOf(seed);
      if (!picks.current(pick)) return;
      const source = { name: `${seed.Name || 'Instant'} mix`, id: null, type: 'InstantMix' };
      if (songs.length) await this.playList(songs, { source, longForm: false });
      else toast('The server found no songs for a mix.');
    } catch (failure) {
      if (picks.current(pick)) toastWarning(errorText(failure));
    } finally {
      this.giveUp(pick);
    }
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
    if (isLocked()) return;
    // Where nothing plays yet, it begins.
    if (!playerState().now) setPlayerState({ isAwaited: true });
    try {
      const items = (await tracksOf(item)).filter(canQueue);
      // The music may have been closed, or have made way for a film.
      if (playerState().owner !== 'audio') return;
      if (!items.length) {
        toast('Nothing to add.');
        return;
      }
      if (audioState().queue.index < 0 || playerState().now?.kind !== 'audio') {
        await this.playList(items, { longForm: isLongFormList(items, item) });
        return;
      }
      this.following.changeQueue(insert(audioState().queue, items.map(slimItem)));
      toast(items.length === 1 ? one : `${items.length} items ${many}`, { icon: 'checkmark' });
    } catch (failure) {
      toastWarning(errorText(failure));
    }
  }
}
