import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { create } from 'zustand';

/** What the user chose since the app started. It counts for more than what a saved copy of the item says. */
const useChoices = create<Record<string, boolean | undefined>>()(() => ({}));

export const keyOf = (userId: string, itemId: string) => `${userId}:${itemId}`;

export const setFavouriteOverride = (userId: string, itemId: string, favourite: boolean): void =>
  useChoices.setState({ [keyOf(userId, itemId)]: favourite });

export function useIsFavourite(userId: string, item: BaseItemDto | null | undefined): boolean {
  const chosen = useChoices((choices) => (item?.Id ? choices[keyOf(userId, item.Id)] : undefined));
  return chosen ?? !!item?.UserData?.IsFavorite;
}
