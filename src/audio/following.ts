import { useSessionStore } from '@/accounts/session';
import { ticksToSeconds } from '@/api/ticks';
import { diag } from '@/basics/diag';
import { isCatalogSong } from '@/downloads/links';
import { createGate } from '@/net/gates';
import { controlGate } from '@/playback/groupGates';
import { formatLine } from '@/playback/labels';
import { type PlayerState, playerState, setPlayerState } from '@/playback/store';
import { volumeProduct } from '@/playback/volume';
import type { DeckTrack } from './deck';
import { Listening } from './listening';
import { audioEngine } from './mixer';
import { audioNowPlaying } from './nowPlaying';
import { type AudioQueue, appendAutoplay, currentEntry, type QueueEntry, upcomingEntry } from './queue';
import { RadioTopUp } from './radioTopUp';
import { keepQueue } from './savedQueue';
import { SleepWatch } from './sleepWatch';
import { audioState, setAudioState } from './store';
import { SongStreams } from './streams';
import { Transition } from './transition';

export const log = (event: string, data?: Record<string, unknown>) => diag('music', event, data);

/** Follows the queue: shows what plays, keeps it for the next start, and has loaded ahead what comes next. */
export abstract class AudioFollowing {
  protected readonly engine = audioEngine();
  protected readonly streams = new SongStreams();
  protected readonly listening = new Listening(() => this.position());
  protected readonly sleep = new SleepWatch({
    facts: () => ({
      itemKey: currentEntry(audioState().queue)?.key ?? null,
      position: this.livePosition(),
    }),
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

  /** To the moment: for the sleep timer, and for keeping time with others. */
  protected livePosition(): number {
    return this.engine.loaded && !this.starting ? this.engine.precisePosition : playerState().position;
  }

  protected applyVolume(): void {
    const silent = this.groupMuted || playerState().muted;
    this.engine.setVolume(
      silent ? 0 : volumeProduct(this.userVolume, this.sleep.volume, this.transition.volume),
    );
  }

  // Showing it

  protected nowPlaying(entry: QueueEntry) {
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
      duration: ticksToSeconds(entry.item.RunTimeTicks) || duration,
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

  /**
   * A catalog song can't be loaded ahead: the server has to fetch it first. Nor can any while the device may be in another
   * home: what can't be loaded ahead begins by itself when its turn comes.
   */
  protected nextTrack(): DeckTrack | null {
    const next = upcomingEntry(audioState().queue);
    const track = next && this.streams.trackFor(next);
    if (!track || !next || this.streams.of(next.key)?.source !== 'stream') return track;
    if (isCatalogSong(next.item)) return null;
    if (this.streams.isReady(next.key)) return track;
    void this.streams.proven().then((isProven) => isProven && this.syncNext());
    return null;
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
