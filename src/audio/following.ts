import { useSessionStore } from '@/accounts/session';
import { isCatalogSong } from '@/downloads/links';
import { playerState, setPlayerState } from '@/playback/store';
import type { DeckTrack } from './deck';
import type { MusicVolume } from './musicVolume';
import { type AudioQueue, currentEntry, upcomingEntry } from './queue';
import { keepQueue } from './savedQueue';
import { log, type Standing } from './standing';
import { audioState, setAudioState } from './store';
import { Transition } from './transition';

/** What follows in the queue is loaded ahead: the player moves on to it by itself, also with the screen off. */
export class Following {
  readonly transition: Transition;

  constructor(
    private readonly at: Standing,
    volume: MusicVolume,
  ) {
    this.transition = new Transition(at, volume, () => this.loadNext());
  }

  /** For each change of the queue. */
  changeQueue(queue: AudioQueue): void {
    if (queue === audioState().queue) return;
    setAudioState({ queue });
    this.loadNext();
    this.saveQueue();
  }

  saveQueue(): void {
    const { session } = useSessionStore.getState();
    const { queue, longForm } = audioState();
    if (session && !this.at.shared) keepQueue(session, queue, longForm);
  }

  /**
   * A catalog song can't be loaded ahead: the server has to fetch it first. Nor can any while the device may be in another
   * home: what can't be loaded ahead begins by itself when its turn comes.
   */
  nextTrack(): DeckTrack | null {
    const { streams } = this.at;
    const next = upcomingEntry(audioState().queue);
    const track = next && streams.trackFor(next);
    if (!track || !next || streams.of(next.key)?.source !== 'stream') return track;
    if (isCatalogSong(next.item)) return null;
    if (streams.isReady(next.key)) return track;
    void streams.proven().then((isProven) => isProven && this.loadNext());
    return null;
  }

  loadNext(): void {
    const { at, transition } = this;
    const { engine } = at;
    const { queue } = audioState();
    const next = upcomingEntry(queue);
    const same = next !== null && engine.nextKey === next.key;
    const overlap = transition.wantsOverlap;
    log('sync-next', { loaded: engine.loaded, next: next !== null, same, overlap });
    if (at.isLoaded) {
      if (!same || overlap !== transition.overlaps) engine.setNext(this.nextTrack(), overlap);
      transition.overlaps = overlap;
      transition.planMix();
    }
    const entry = currentEntry(queue);
    const { now } = playerState();
    if (entry && now?.item === entry.item)
      setPlayerState({ now: { ...at.nowPlaying(entry), plan: now.plan } });
  }

  /** By another address, or with another cap. */
  loadNextAnew(): void {
    if (!this.at.engine.loaded) return;
    this.at.engine.setNext(null);
    this.loadNext();
  }
}
