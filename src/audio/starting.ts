import { errorText } from '@/accounts/errors';
import { useSessionStore } from '@/accounts/session';
import { storage } from '@/accounts/stores';
import { isCatalogSong } from '@/downloads/links';
import { createGate } from '@/net/gates';
import { diag, errorText as logText, shortId, uriKind } from '@/playback/diag';
import { controlGate } from '@/playback/groupGates';
import { formatLine } from '@/playback/labels';
import { type PlayerState, playerState, setPlayerState } from '@/playback/store';
import { ticksToSecondsExact } from '@/playback/ticks';
import { volumeProduct } from '@/playback/volume';
import { toast } from '@/ui/toast';
import { fetchCatalogSong, mustBeFetched, savedCopy } from './catalogSongs';
import type { DeckTrack } from './deck';
import { Listening } from './listening';
import { isLongFormItem } from './longForm';
import { audioEngine } from './mixer';
import { audioNowPlaying } from './nowPlaying';
import { resumeSecondsOf } from './places';
import {
  type AudioQueue,
  appendAutoplay,
  currentEntry,
  type QueueEntry,
  replaceItem,
  upcomingEntry,
} from './queue';
import { RadioTopUp } from './radioTopUp';
import { keepQueue } from './savedQueue';
import { SleepWatch } from './sleepWatch';
import { loadLyrics, lockScreenInfo, showFormat, withFileFacts } from './songDetails';
import { audioState, setAudioState } from './store';
import { SongStreams } from './streams';
import { Transition } from './transition';

export const LONG_FORM_RATE = 'audio.longFormRate';
const NOT_HERE = 'This track is not on this device. Sign in to its server to play it.';

export const log = (event: string, data?: Record<string, unknown>) => diag('music', event, data);

/** `startSeconds`: absent for where a long recording was left. */
type Start = { autoplay: boolean; startSeconds?: number };

/** Brings one entry of the queue after the other to the player. */
export abstract class AudioStarting {
  protected readonly engine = audioEngine();
  protected readonly streams = new SongStreams();
  protected readonly listening = new Listening(() => this.position());
  protected readonly sleep = new SleepWatch({
    facts: () => ({ itemKey: currentEntry(audioState().queue)?.key ?? null, position: this.position() }),
    volumeChanged: () => this.applyVolume(),
    pause: () => this.pause(),
  });
  protected readonly transition = new Transition(this.engine, this.streams, {
    together: () => this.streams.shared !== null || this.groupMuted || controlGate.active,
    volumeChanged: () => this.applyVolume(),
    overlapChanged: () => this.syncNext(),
  });
  protected readonly radio = new RadioTopUp({
    isShared: () => this.streams.shared !== null,
    add: (songs) => this.changeQueue(appendAutoplay(audioState().queue, songs)),
  });
  /** Each start takes a number. What an older one still waits for has no effect any more. */
  protected readonly starts = createGate();
  /** What was picked but must be fetched as a list first. A start in between makes it old. */
  protected readonly picks = createGate();
  /** An entry is on its way: what the player tells is still of the one before. */
  protected starting = false;
  protected readonly trackListeners = new Set<(key: string) => void>();
  protected userVolume = 1;
  protected groupMuted = false;

  abstract pause(): void;

  /** The engine knows best, but not while it has nothing loaded. */
  protected position(): number {
    return this.engine.loaded && !this.starting ? this.engine.position : playerState().position;
  }

  protected applyVolume(): void {
    const silent = this.groupMuted || playerState().muted;
    this.engine.setVolume(
      silent ? 0 : volumeProduct(this.userVolume, this.sleep.volume, this.transition.volume),
    );
  }

  // Starting an entry

  protected async startCurrent(wish: Start): Promise<void> {
    this.picks.cancel();
    const start = this.starts.begin();
    try {
      await this.start(start, wish);
    } catch (failure) {
      const stale = !this.starts.current(start);
      log('play-failed', { id: start, stale, error: logText(failure) });
      if (!stale) this.fail(failure);
    }
  }

  private async start(start: number, { autoplay, startSeconds }: Start): Promise<void> {
    const { queue, longForm } = audioState();
    const picked = currentEntry(queue);
    const { index } = queue;
    log('start', {
      id: start,
      autoplay,
      start: startSeconds ?? null,
      item: shortId(picked?.item.Id),
      index,
    });
    if (!picked) return;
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
    const item = wanted > 0 ? await withFileFacts(entry.item) : entry.item;
    await this.streams.prepare(item);
    if (!this.starts.current(start)) {
      log('start-stale', { id: start, at: 'network' });
      return;
    }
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
      const rate = (longForm && Number(storage.getString(LONG_FORM_RATE))) || 1;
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

  /** The player says why nothing plays, and the queue stays. */
  protected fail(failure: unknown): void {
    const text = errorText(failure);
    this.starting = false;
    this.engine.unload();
    setPlayerState({ owner: 'audio', status: 'error', error: text, playing: false });
    toast(text, { icon: 'exclamationmark.triangle' });
  }

  /** What comes with every song, however it came to play. */
  protected started(entry: QueueEntry): void {
    const { item, key } = entry;
    const { longForm } = audioState();
    this.radio.heard(item);
    this.listening.begin(entry, this.nowPlaying(entry));
    for (const listener of this.trackListeners) listener(key);
    this.engine.setLockScreen(lockScreenInfo(item), longForm ? 'seek' : 'tracks');
    void loadLyrics(item);
    void withFileFacts(item).then((whole) => {
      if (whole === item) return;
      showFormat(whole);
      this.streams.correct(key, whole);
    });
    this.saveQueue();
    void this.radio.extend();
  }

  // Showing it

  private nowPlaying(entry: QueueEntry) {
    return audioNowPlaying(entry, audioState().queue, this.streams.of(entry.key), this.streams.bitrate);
  }

  protected publish(entry: QueueEntry, position: number, status: PlayerState['status']): void {
    const { duration, presentation } = playerState();
    setPlayerState({
      owner: 'audio',
      now: this.nowPlaying(entry),
      picked: null,
      status,
      error: null,
      position,
      duration: ticksToSecondsExact(entry.item.RunTimeTicks) || duration,
      buffered: 0,
      presentation: presentation === 'hidden' ? 'mini' : presentation,
      cues: null,
      pip: false,
    });
    setAudioState({ format: formatLine(entry.item) });
  }

  protected saveQueue(): void {
    const { session } = useSessionStore.getState();
    const { queue, longForm } = audioState();
    if (session && !this.listening.shared) keepQueue(session, queue, longForm);
  }

  /** For each change of the queue. */
  protected changeQueue(queue: AudioQueue): void {
    if (queue === audioState().queue) return;
    setAudioState({ queue });
    this.syncNext();
    this.saveQueue();
  }

  // What follows

  /** A catalog song can't be loaded ahead: the server has to fetch it first. */
  private nextTrack(): DeckTrack | null {
    const next = upcomingEntry(audioState().queue);
    const track = next && this.streams.trackFor(next);
    const waits = next && isCatalogSong(next.item) && this.streams.of(next.key)?.source === 'stream';
    return waits ? null : track;
  }

  /** Has the next song loaded ahead: the player moves on to it by itself, also with the screen off. */
  protected syncNext(): void {
    const { queue } = audioState();
    const next = upcomingEntry(queue);
    const { engine, transition } = this;
    const same = next !== null && engine.nextKey === next.key;
    const overlap = transition.wantsOverlap;
    log('sync-next', { loaded: engine.loaded, next: next !== null, same, overlap });
    if (engine.loaded && !this.starting) {
      if (!same || overlap !== transition.overlaps) engine.setNext(this.nextTrack(), overlap);
      transition.overlaps = overlap;
      transition.planMix();
    }
    const entry = currentEntry(queue);
    const { now } = playerState();
    if (entry && now?.item === entry.item)
      setPlayerState({ now: { ...this.nowPlaying(entry), plan: now.plan } });
  }
}
