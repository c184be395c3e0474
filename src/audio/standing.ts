import { ticksToSeconds } from '@/api/ticks';
import { diag } from '@/basics/diag';
import { createGate } from '@/net/gates';
import { chaptersOf } from '@/playback/chapters';
import { formatLine } from '@/playback/labels';
import { type NowPlaying, type PlayerState, playerState, setPlayerState } from '@/playback/store';
import { NO_PLAN } from '@/playback/streamPlan';
import type { GroupSource } from './controls';
import { Listening } from './listening';
import { musicMixer } from './mixer';
import { type QueueEntry, upcomingEntry } from './queue';
import { audioState, setAudioState } from './store';
import { SongStreams } from './streams';

export const log = (event: string, data?: Record<string, unknown>) => diag('music', event, data);

/** The whole queue stands in the audio store: what reads the player store isn't to be drawn anew for it. */
const MOST_LISTED = 50;

/** Where the music stands. All parts that play it share it. */
export class Standing {
  readonly engine = musicMixer();
  /** Set while a group's queue plays, which isn't this device's to change or keep. */
  shared: GroupSource | null = null;
  readonly streams = new SongStreams(() => this.shared);
  readonly listening = new Listening(
    () => this.position,
    () => this.shared,
  );
  /** Each start takes a number. What an older one still waits for has no effect any more. */
  readonly starts = createGate();
  /** What was picked but must be fetched as a list first. Another entry that is wanted meanwhile makes it old. */
  readonly picks = createGate();
  /** An entry is on its way: what the player tells is still of the one before. */
  isStarting = false;

  /** The player has the entry that the queue stands at. */
  get isLoaded(): boolean {
    return this.engine.loaded && !this.isStarting;
  }
  get position(): number {
    return this.isLoaded ? this.engine.position : playerState().position;
  }
  /** To the moment: for the sleep timer, and for keeping time with others. */
  get livePosition(): number {
    return this.isLoaded ? this.engine.precisePosition : playerState().position;
  }

  nowPlaying({ key, item }: QueueEntry): NowPlaying {
    const { queue } = audioState();
    const stream = this.streams.of(key);
    const next = upcomingEntry(queue);
    return {
      kind: 'audio',
      item,
      queue: queue.entries.slice(queue.index + 1, queue.index + 1 + MOST_LISTED).map((it) => it.item),
      plan: {
        ...NO_PLAN,
        url: stream?.url ?? '',
        playMethod: stream?.playMethod ?? 'DirectPlay',
        mediaSourceId: item.MediaSources?.[0]?.Id || item.Id,
        playSessionId: stream?.playSessionId ?? null,
      },
      segments: [],
      chapters: chaptersOf(item.Chapters, ticksToSeconds(item.RunTimeTicks)),
      trickplay: null,
      bitrateChoice: null,
      bitrate: this.streams.bitrate,
      next: next && next.key !== key ? next.item : null,
    };
  }

  publish(entry: QueueEntry, position: number, status: PlayerState['status']): void {
    const { now, duration, presentation } = playerState();
    const isSame = now?.item.Id === entry.item.Id;
    setPlayerState({
      owner: 'audio',
      now: this.nowPlaying(entry),
      picked: null,
      status,
      error: null,
      position,
      duration: ticksToSeconds(entry.item.RunTimeTicks) || (isSame ? duration : 0),
      buffered: 0,
      presentation: presentation === 'hidden' ? 'mini' : presentation,
      cues: null,
      pip: false,
    });
    setAudioState({ format: formatLine(entry.item) });
  }
}
