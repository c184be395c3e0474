import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { create } from 'zustand';

/** What the user chose since the app started. It counts for more than what a saved copy of the item says. */
const useChoices = create<Record<string, boolean | undefined>>()(() => ({}));

const keyOf = (userId: string, itemId: string) => `${userId}:${itemId}`;

/** Returns what takes this choice back, unless there was another since. */
export function setFavouriteOverride(userId: string, itemId: string, favourite: boolean): () => void {
  const key = keyOf(userId, itemId);
  const before = useChoices.getState()[key];
  useChoices.setState({ [key]: favourite });
  return () => {
    if (useChoices.getState()[key] === favourite) useChoices.setState({ [key]: before });
  };
}

export function useIsFavourite(userId: string, item: BaseItemDto | null | undefined): boolean {
  const chosen = useChoices((choices) => (item?.Id ? choices[keyOf(userId, item.Id)] : undefined));
  return chosen ?? !!item?.UserData?.IsFavorite;
}
