import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { episodeLabel } from '@/ui/format';

/** A finished show begins with its first season, not with the specials that stand before it. */
export const firstSeason = (seasons: readonly BaseItemDto[]): BaseItemDto | undefined =>
  seasons.find(({ IndexNumber }) => IndexNumber !== 0) ?? seasons[0];

/** What the play button of a show will play. */
export function playLabelOf(next: BaseItemDto | undefined): string {
  if (!next) return 'Play';
  const verb = next.UserData?.PlaybackPositionTicks ? 'Resume' : 'Play';
  // Episodes that go by their date have no number.
  return next.IndexNumber == null ? verb : `${verb} ${episodeLabel(next)}`;
}
