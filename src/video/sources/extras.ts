import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { getAdditionalParts, getMediaSegments, getNextEpisode } from '@/api/playback';
import type { PlayContext } from '@/playback/context';
import { normalizeSegments } from '@/playback/skipRules';
import type { NowPlaying } from '@/playback/store';
import type { PlannedTitle } from './planning';

/** What a title can do without at first: its skippable parts, and what follows it when nothing was queued. */
export async function fetchExtras(
  { api, scope: { userId } }: PlayContext,
  item: BaseItemDto,
  { plan, source }: PlannedTitle,
  queued: boolean,
): Promise<Partial<NowPlaying>> {
  const inParts = !queued && (item.PartCount ?? 0) > 1;
  const [segments, parts, episode] = await Promise.all([
    // A version has marks of its own, under its own id.
    source.HasSegments === false ? [] : getMediaSegments(api, plan.mediaSourceId),
    inParts ? getAdditionalParts(api, userId, item.Id ?? '').catch(() => []) : [],
    !queued && item.Type === 'Episode' ? getNextEpisode(api, userId, item).catch(() => null) : null,
  ]);
  const [part] = parts;
  return {
    segments: normalizeSegments(segments),
    ...(part && { queue: parts, next: part, continues: true }),
    ...(!part && episode && { next: episode }),
  };
}
