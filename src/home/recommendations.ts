import type { BaseItemDto, RecommendationDto } from '@jellyfin/sdk/lib/generated-client/models';

const MAX_RECOMMENDATION_ROWS = 3;

export type RecommendationRow = { key: string; title: string; items: BaseItemDto[] };

const LEAD: Partial<Record<string, string>> = {
  SimilarToRecentlyPlayed: 'Because you watched',
  SimilarToLikedItem: 'Because you liked',
  HasDirectorFromRecentlyPlayed: 'Directed by',
  HasLikedDirector: 'Directed by',
  HasActorFromRecentlyPlayed: 'Starring',
  HasLikedActor: 'Starring',
};

function recommendationTitle(
  type: string | null | undefined,
  baseline: string | null | undefined,
): string | null {
  const name = baseline?.trim();
  return name ? `${LEAD[type ?? ''] ?? 'More like'} ${name}` : null;
}

const isUntouched = ({ Id, UserData }: BaseItemDto) =>
  !!Id && !UserData?.Played && !UserData?.PlaybackPositionTicks;

export function recommendationRows(
  categories: readonly RecommendationDto[] | undefined,
): RecommendationRow[] {
  const rows: RecommendationRow[] = [];
  for (const { RecommendationType, BaselineItemName, CategoryId, Items } of categories ?? []) {
    if (rows.length >= MAX_RECOMMENDATION_ROWS) break;
    const title = recommendationTitle(RecommendationType, BaselineItemName);
    const items = Items?.filter(isUntouched) ?? [];
    if (title && items.length && !rows.some((row) => row.title === title))
      rows.push({ key: CategoryId || title, title, items });
  }
  return rows;
}
