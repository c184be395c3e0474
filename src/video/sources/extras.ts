import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { getAdditionalParts, getMediaSegments, getNextEpisode } from '@/api/playback';
import { wait } from '@/basics/wait';
import type { PlayContext } from '@/playback/context';
import { normalizeSegments } from '@/playback/skipRules';
import type { NowPlaying } from '@/playback/store';
import type { Furnish } from '../source';
import type { PlannedTitle } from './planning';

const ASK_AGAIN_MS = 30_000;

/** What a title can do without at first: its skippable parts, and what follows it when nothing was queued. */
export async function fetchExtras(
  { api, scope: { userId } }: PlayContext,
  item: BaseItemDto,
  { plan, source }: PlannedTitle,
  queued: boolean,
  furnish: Furnish,
): Promise<void> {
  // A version has marks of its own, under its own id.
  if (source.HasSegments !== false)
    void getMediaSegments(api, plan.mediaSourceId).then((segments) =>
      furnish({ segments: normalizeSegments(segments) }),
    );

  async function whatFollows(): Promise<Partial<NowPlaying>> {
    const parts = (item.PartCount ?? 0) > 1 ? await getAdditionalParts(api, userId, item.Id ?? '') : [];
    if (parts[0]) return { queue: parts, next: parts[0], continues: true };
    return { next: item.Type === 'Episode' ? await getNextEpisode(api, userId, item) : null };
  }
  // A bad line must not end the evening after one episode.
  for (let isOn = !queued; isOn; ) {
    try {
      furnish(await whatFollows());
      return;
    } catch {
      await wait(ASK_AGAIN_MS);
      isOn = furnish({});
    }
  }
}
