import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { chapterAt } from '@/playback/chapters';
import { playingVideo, videoSummary } from '@/playback/labels';
import { type NowPlaying, usePlayerStore } from '@/playback/store';
import type { VideoInfo } from '@/playback/streamPlan';
import { episodeLabel, joined } from '@/ui/format';
import { useLiveLine } from './live';

export function playingPicture(now: NowPlaying | null, reported: VideoInfo | null): VideoInfo | null {
  if (!now || now.kind === 'audio') return null;
  const { playMethod, original, target } = now.plan;
  return playingVideo(reported, playMethod, original, target);
}

const episodeLine = (item: BaseItemDto) =>
  item.Type === 'Episode' ? joined(item.SeriesName, episodeLabel(item)) : '';

/** What the controls say about the title that plays. */
export function useTitleTexts(): { title: string; line: string; stream: string } {
  const now = usePlayerStore((state) => state.now);
  const video = usePlayerStore((state) => state.video);
  const chapter = usePlayerStore((state) => chapterAt(state.now?.chapters ?? [], state.position)?.name);
  const picture = playingPicture(now, video);
  const picked = usePlayerStore((state) => state.picked);
  const item = now?.item ?? picked;
  const liveLine = useLiveLine();
  return {
    title: item?.Name ?? '',
    line: liveLine || (item && episodeLine(item)) || chapter || String(item?.ProductionYear ?? ''),
    stream: picture ? videoSummary(picture) : '',
  };
}
