import { ticksToSeconds } from '@/api/ticks';
import { chaptersOf } from '@/playback/chapters';
import type { NowPlaying } from '@/playback/store';
import { NO_PLAN } from '@/playback/streamPlan';
import { type AudioQueue, type QueueEntry, upcomingEntry } from './queue';
import type { SongStream } from './streams';

/** The whole queue stands in the audio store: what reads the player store isn't to be drawn anew for it. */
const MOST_LISTED = 50;

export function audioNowPlaying(
  entry: QueueEntry,
  queue: AudioQueue,
  stream: SongStream | undefined,
  bitrate: number,
): NowPlaying {
  const { item } = entry;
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
    bitrate,
    next: next && next.key !== entry.key ? next.item : null,
  };
}
