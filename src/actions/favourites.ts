import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { create } from 'zustand';

/** Hearts that the user pressed since the app started. They count for more than what a saved copy of the item says. */
export const useHearts = create<Record<string, boolean | undefined>>()(() => ({}));

export const keyOf = (userId: string, itemId: string) => `${userId}:${itemId}`;

export function useIsFavourite(userId: string, item: BaseItemDto | null | undefined): boolean {
  const pressed = useHearts((hearts) => (item?.Id ? hearts[keyOf(userId, item.Id)] : undefined));
  return pressed ?? !!item?.UserData?.IsFavorite;
}
