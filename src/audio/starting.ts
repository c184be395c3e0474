import { storage } from '@/accounts/stores';
import { logText, shortId, uriKind } from '@/basics/diag';
import { isOffline } from '@/net/reachability';
import { controlGate } from '@/playback/groupGates';
import { hasCodecInfo } from '@/playback/songStream';
import { playerState, setPlayerState } from '@/playback/store';
import { isTV } from '@/theme/flags';
import { fetchCatalogSong, mustBeFetched, savedCopy } from './catalogSongs';
import { AudioFollowing, log } from './following';
import { isLongFormItem } from './longForm';
import { resumeSecondsOf } from './places';
import { currentEntry, type QueueEntry, replaceItem, upcomingEntry } from './queue';
import type { SlimItem } from './slimItem';
import { loadLyrics, lockScreenInfo, showFormat, withFileFacts } from './songDetails';
import { audioState, setAudioState } from './store';

export const LONG_FORM_RATE = 'audio.longFormRate';
/** The speed that a queue begins with: audiobooks keep theirs. */
export const firstRate = (longForm: boolean): number =>
  (longForm && Number(storage.getString(LONG_FORM_RATE))) || 1;
const NOT_HERE = 'This track is not on this device. Sign in to its server to play it.';

/** `startSeconds`: absent for where a long recording was left. */
type Start = { autoplay: boolean; startSeconds?: number };

/** Brings one entry of the queue after the other to the player. */
export abstract class AudioStarting extends AudioFollowing {
  protected abstract broke(failure: unknown): Promise<void>;
  protected abstract pickAgain(): void;

  protected async startCurrent(wish: Start): Promise<void> {
    const entry = currentEntry(audioState().queue);
    if (!entry) {
      // The list that was picked is still on its way, or didn't come.
      if (playerState().status === 'error') this.pickAgain();
      return;
    }
    this.picks.cancel();
    const start = this.starts.begin();
    try {
      await this.start(start, entry, wish);
    } catch (failure) {
      const stale = !this.starts.current(start);
      log('play-failed', { id: start, stale, error: logText(failure) });
      if (!stale) void this.broke(failure);
    }
  }

  private async start(start: number, picked: QueueEntry, { autoplay, startSeconds }: Start): Promise<void> {
    const { queue, longForm } = audioState();
    log('start', {
      id: start,
      autoplay,
      start: startSeconds ?? null,
      item: shortId(picked.item.Id),
      index: queue.index,
    });
    void this.listening.leave();
    const resumes = startSeconds === undefined && (longForm || isLongFormItem(picked.item));
    const wanted = startSeconds ?? (resumes ? resumeSecondsOf(picked.item) : 0);
    this.starting = true;
    this.transition.hold();
    this.publish(picked, wanted, 'loading');
    setPlayerState({ playing: autoplay });
    const entry = await this.fromCatalog(picked, start);
    if (!this.starts.current(start)) {
      log('start-stale', { id: start, at: 'catalog' });
      return;
    }

    // Whether a stream can begin in the middle depends on the file.
    const item = wanted > 0 && !hasCodecInfo(entry.item) ? await withFileFacts(entry.item) : entry.item;
    await this.streams.prepare(item);
    if (!this.starts.current(start)) {
      log('start-stale', { id: start, at: 'network' });
      return;
    }
    const { isCellular: cellular } = this.streams;
    log('start-network', { id: start, cellular, offline: isOffline(), catalog: entry !== picked });
    this.starting = false;
    // The controls were there meanwhile.
    const { position: at, playing: plays } = playerState();
    const track = this.streams.trackFor({ ...entry, item }, at);
    if (!track) {
      this.engine.unload();
      setPlayerState({ status: 'error', error: NOT_HERE, playing: false });
      return;
    }
    const next = this.nextTrack();
    const stream = this.streams.of(entry.key);
    log('start-track', {
      id: start,
      source: stream?.source ?? null,
      uri: uriKind(track.uri),
      method: stream?.playMethod ?? null,
      start: at,
      resumed: resumes && at > 0,
      next: next !== null,
      nextEntry: upcomingEntry(audioState().queue) !== null,
      longForm,
    });
    setPlayerState({ now: this.nowPlaying(entry) });
    setAudioState({ resumedAt: resumes && at > 0 ? Date.now() : null });
    if (!controlGate.active) {
      const rate = firstRate(longForm);
      this.engine.setRate(rate);
      setPlayerState({ rate });
    }
    this.transition.begin();
    this.engine.load(track, next, at, plays);
    this.started(entry);
  }

  /** What the library doesn't have yet, the server fetches first. That can take minutes. */
  private async fromCatalog(entry: QueueEntry, start: number): Promise<QueueEntry> {
    let item = savedCopy(entry.item) ?? entry.item;
    if (!this.streams.shared && mustBeFetched(item)) {
      this.engine.pause();
      await this.streams.prepare(item);
      item = await fetchCatalogSong(item, this.streams.request);
    }
    if (item === entry.item || !this.starts.current(start)) return entry;
    setAudioState({ queue: replaceItem(audioState().queue, entry.key, item) });
    return { ...entry, item };
  }

  /** What comes with every song, however it came to play. */
  protected started(entry: QueueEntry): void {
    const { item, key } = entry;
    const { longForm } = audioState();
    this.radio.heard(item);
    this.listening.begin(entry, this.nowPlaying(entry));
    for (const listener of this.trackListeners) listener(key);
    // On a TV the app hears the remote's keys for places by itself: Android would seek once more.
    this.engine.setLockScreen(lockScreenInfo(item), longForm && !isTV ? 'seek' : 'tracks');
    void loadLyrics(item);
    void withFileFacts(item).then((whole) => {
      if (whole === item) return;
      showFormat(whole);
      this.streams.correct(key, whole);
      if (whole.Chapters?.length) this.addChapters(key, whole.Chapters);
    });
    this.saveQueue();
    void this.radio.extend();
  }

  private addChapters(key: string, Chapters: SlimItem['Chapters']): void {
    const { queue } = audioState();
    const entry = queue.entries.find((it) => it.key === key);
    if (!entry) return;
    const item = { ...entry.item, Chapters };
    const { now } = playerState();
    if (now?.item === entry.item) setPlayerState({ now: { ...now, item } });
    this.changeQueue(replaceItem(queue, key, item));
  }
}
