import { useSessionStore } from '@/accounts/session';
import { storage } from '@/accounts/stores';
import { ticksToSeconds } from '@/api/ticks';
import { shortId, uriKind } from '@/basics/diag';
import { isOffline } from '@/net/reachability';
import { controlGate } from '@/playback/groupGates';
import { hasCodecInfo } from '@/playback/songStream';
import { initialPlayerState, playerState, setPlayerState } from '@/playback/store';
import { isTV } from '@/theme/flags';
import { fetchCatalogSong, mustBeFetched, savedCopy } from './catalogSongs';
import type { Following } from './following';
import { isLongFormItem } from './longForm';
import { resumeSecondsOf } from './places';
import { currentEntry, type QueueEntry, replaceItem, upcomingEntry } from './queue';
import type { RadioTopUp } from './radioTopUp';
import { readLastQueue } from './savedQueue';
import type { SlimItem } from './slimItem';
import { loadLyrics, lockScreenInfo, showFormat, withFileFacts } from './songDetails';
import { log, type Standing } from './standing';
import { audioState, initialAudioState, setAudioState } from './store';

export const LONG_FORM_RATE = 'audio.longFormRate';
/** The speed that a queue begins with: audiobooks keep theirs. */
const firstRate = (longForm: boolean): number => (longForm && Number(storage.getString(LONG_FORM_RATE))) || 1;
const END_GAP_S = 0.5;
const NOT_HERE = 'This track is not on this device. Sign in to its server to play it.';

/** `startSeconds`: absent for where a long recording was left. */
export type Start = { autoplay: boolean; startSeconds?: number };

/** Brings a song to the player, with all that is told and shown of it. */
export class Loader {
  /** Told the key of each entry that begins. */
  readonly listeners = new Set<(key: string) => void>();

  constructor(
    private readonly at: Standing,
    private readonly following: Following,
    private readonly radio: RadioTopUp,
  ) {}

  /** `start`: its number. Throws when the song can't play. */
  async load(picked: QueueEntry, start: number, { autoplay, startSeconds }: Start): Promise<void> {
    const { at, following } = this;
    const { engine, streams } = at;
    const { queue, longForm } = audioState();
    log('start', {
      id: start,
      autoplay,
      start: startSeconds ?? null,
      item: shortId(picked.item.Id),
      index: queue.index,
    });
    void at.listening.leave();
    const resumes = startSeconds === undefined && (longForm || isLongFormItem(picked.item));
    const asked = startSeconds ?? (resumes ? resumeSecondsOf(picked.item) : 0);
    // The time of a room can run on past the end of its last song. From there no player would ever have loaded it.
    const last = ticksToSeconds(picked.item.RunTimeTicks) - END_GAP_S;
    const wanted = last > 0 ? Math.min(asked, last) : asked;
    at.isStarting = true;
    following.transition.hold();
    at.publish(picked, wanted, 'loading');
    setPlayerState({ playing: autoplay });
    const entry = await this.fromCatalog(picked, start);
    if (!at.starts.current(start)) {
      log('start-stale', { id: start, at: 'catalog' });
      return;
    }

    // Whether a stream can begin in the middle depends on the file.
    const item = wanted > 0 && !hasCodecInfo(entry.item) ? await withFileFacts(entry.item) : entry.item;
    await streams.prepare(item);
    if (!at.starts.current(start)) {
      log('start-stale', { id: start, at: 'network' });
      return;
    }
    const { isCellular: cellular } = streams;
    log('start-network', { id: start, cellular, offline: isOffline(), catalog: entry !== picked });
    at.isStarting = false;
    // The controls were there meanwhile.
    const { position, playing } = playerState();
    const track = streams.trackFor({ ...entry, item }, position);
    if (!track) {
      engine.unload();
      setPlayerState({ status: 'error', error: NOT_HERE, playing: false });
      return;
    }
    const next = following.nextTrack();
    const stream = streams.of(entry.key);
    log('start-track', {
      id: start,
      source: stream?.source ?? null,
      uri: uriKind(track.uri),
      method: stream?.playMethod ?? null,
      start: position,
      resumed: resumes && position > 0,
      next: next !== null,
      nextEntry: upcomingEntry(audioState().queue) !== null,
      longForm,
    });
    setPlayerState({ now: at.nowPlaying(entry) });
    setAudioState({ resumedAt: resumes && position > 0 ? Date.now() : null });
    if (!controlGate.active) {
      const rate = firstRate(longForm);
      engine.setRate(rate);
      setPlayerState({ rate });
    }
    following.transition.begin();
    engine.load(track, next, position, playing);
    this.begun(entry);
  }

  /** What the library doesn't have yet, the server fetches first. That can take minutes. */
  private async fromCatalog(entry: QueueEntry, start: number): Promise<QueueEntry> {
    const { engine, streams, starts } = this.at;
    let item = savedCopy(entry.item) ?? entry.item;
    if (!this.at.shared && mustBeFetched(item)) {
      engine.pause();
      await streams.prepare(item);
      item = await fetchCatalogSong(item, streams.request);
    }
    if (item === entry.item || !starts.current(start)) return entry;
    setAudioState({ queue: replaceItem(audioState().queue, entry.key, item) });
    return { ...entry, item };
  }

  /** What comes with every song, however it came to play. */
  begun(entry: QueueEntry): void {
    const { at, following, radio } = this;
    const { item, key } = entry;
    const { longForm } = audioState();
    radio.heard(item);
    at.listening.begin(entry, at.nowPlaying(entry));
    for (const listener of this.listeners) listener(key);
    // On a TV the app hears the remote's keys for places by itself: Android would seek once more.
    at.engine.setLockScreen(lockScreenInfo(item), longForm && !isTV ? 'seek' : 'tracks');
    void loadLyrics(item);
    void withFileFacts(item).then((whole) => {
      if (whole === item) return;
      showFormat(whole);
      at.streams.correct(key, whole);
      if (whole.Chapters?.length) this.addChapters(key, whole.Chapters);
    });
    following.saveQueue();
    void radio.extend();
  }

  /** What played last is back, paused: only somebody who presses play has it loaded. */
  async bringBack(): Promise<void> {
    const { session } = useSessionStore.getState();
    if (!session || playerState().owner) return;
    log('restore');
    const { starts } = this.at;
    const start = starts.begin();
    const last = await readLastQueue(session);
    const entry = last && currentEntry(last.queue);
    if (!entry || playerState().owner || !starts.current(start)) return;
    const { queue, longForm, position } = last;
    setAudioState({ ...initialAudioState, queue, longForm });
    setPlayerState({ ...initialPlayerState, rate: firstRate(longForm) });
    this.at.publish(entry, position, 'ready');
    log('restored', { item: shortId(entry.item.Id), position, length: queue.entries.length });
  }

  private addChapters(key: string, Chapters: SlimItem['Chapters']): void {
    const { queue } = audioState();
    const entry = queue.entries.find((it) => it.key === key);
    if (!entry) return;
    const item = { ...entry.item, Chapters };
    const { now } = playerState();
    if (now?.item === entry.item) setPlayerState({ now: { ...now, item } });
    this.following.changeQueue(replaceItem(queue, key, item));
  }
}
