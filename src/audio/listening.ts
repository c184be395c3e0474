import { useSessionStore } from '@/accounts/session';
import { secondsToTicks, ticksToSeconds } from '@/api/ticks';
import { findDownload } from '@/downloads/lookups';
import { onAppState } from '@/platform/appState';
import { playContext } from '@/playback/context';
import { isForeign, type PlaySnapshot, type ProgressEvent, REPORT_QUEUE_MAX } from '@/playback/reports';
import { type NowPlaying, playerState } from '@/playback/store';
import { TitleReports } from '@/playback/titleReports';
import { reportVolume } from '@/playback/volume';
import type { GroupSource } from './controls';
import { keepPlace } from './lastPlace';
import { positions } from './places';
import type { QueueEntry } from './queue';
import { audioState } from './store';

const KEEP_EVERY_MS = 5000;
/** A paused player may tell its place a little differently. */
const SAME_PLACE_S = 1;

/** `place`: where a long recording stood when that was kept last, in seconds. */
type Heard = { entry: QueueEntry; longForm: boolean; owner: string | undefined; place?: number };

/** Remembers what is heard and how far it is: on the server, and on this device for the next start. */
export class Listening {
  private readonly reports = new TitleReports(() => this.snapshot(), 'audio');
  private heard: Heard | null = null;
  private keptAt = 0;

  constructor(
    private readonly position: () => number,
    private readonly shared: () => GroupSource | null,
  ) {
    onAppState((state) => {
      if (state === 'active') return;
      this.tell('Background');
      this.keep();
    });
  }

  /** Null after the entry was left. */
  get entry(): QueueEntry | null {
    return this.heard?.entry ?? null;
  }

  begin(entry: QueueEntry, { plan }: NowPlaying): void {
    const { item, key } = entry;
    this.heard = { entry, longForm: audioState().longForm, owner: positions.owner() };
    const shared = this.shared();
    if (!shared) keepPlace(key, this.position());
    else if (!shared.reports) return;
    const download = findDownload(item.Id);
    if (download && isForeign(download)) this.reports.beginOffline(download, item);
    else if (useSessionStore.getState().session) this.reports.begin(playContext(), item, plan);
  }

  tell(event: ProgressEvent): void {
    this.reports.tick(event);
  }

  /** `at`: where it was left, in seconds. Settles when the server knows, or can't. */
  leave(at = this.position()): Promise<void> {
    this.keep(at);
    this.heard = null;
    return this.reports.end(secondsToTicks(at));
  }

  /** Nothing is left on the player: the server may take this device for gone. */
  end(): void {
    this.reports.leave();
  }

  keep(at = this.position()): void {
    const { heard } = this;
    if (!heard) return;
    const { entry, longForm, owner, place = Number.NaN } = heard;
    this.keptAt = Date.now();
    if (!this.shared()) keepPlace(entry.key, at);
    const duration = playerState().duration || ticksToSeconds(entry.item.RunTimeTicks);
    // A book that was marked as played in a pause is to begin anew: its old place doesn't come back.
    if (!longForm || Math.abs(at - place) < SAME_PLACE_S) return;
    heard.place = at;
    // Another account may have come in: its own place in the book is elsewhere.
    if (owner === positions.owner()) positions.save(entry.item.Id, at, duration);
  }

  /** For every position that the player tells. */
  follow(position: number): void {
    if (Math.abs(Date.now() - this.keptAt) > KEEP_EVERY_MS) this.keep(position);
  }

  private snapshot(): PlaySnapshot {
    const { playing, muted, rate } = playerState();
    return {
      positionTicks: secondsToTicks(this.position()),
      isPaused: !playing,
      ...reportVolume(muted),
      playbackRate: rate,
      queue: audioState()
        .queue.entries.slice(0, REPORT_QUEUE_MAX)
        .map(({ item }) => item.Id),
    };
  }
}
