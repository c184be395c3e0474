import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { describeError } from '@/accounts/errors';
import { type ApiAccess, useApi } from '@/accounts/session';
import { queryClient, queryKeys } from '@/api/cache';
import { showUserData } from '@/api/cachedUserData';
import { useItem } from '@/api/hooks';
import { setFavorite } from '@/api/userData';
import { toastWarning } from '@/ui/toast';
import { setFavouriteOverride, useIsFavourite } from './favourites';

/** What the server has of an item, and what it is to have. There while a request is under way. */
type Wish = { saved: boolean; wanted: boolean };
const wishes = new Map<string, Wish>();

/** Shows at once. Of quick presses the server hears one after the other, and at last how it is to be. */
export async function like(
  { api, userId, scope }: ApiAccess,
  itemId: string,
  wanted: boolean,
): Promise<void> {
  setFavouriteOverride(userId, itemId, wanted);
  const key = `${userId}:${itemId}`;
  const underWay = wishes.get(key);
  if (underWay) {
    underWay.wanted = wanted;
    return;
  }
  const wish: Wish = { saved: !wanted, wanted };
  wishes.set(key, wish);
  while (wish.wanted !== wish.saved) {
    const asked = wish.wanted;
    try {
      await setFavorite(api, userId, itemId, asked);
      wish.saved = asked;
    } catch (failure) {
      // A later press may have taken back what failed.
      if (wish.wanted !== asked) continue;
      wish.wanted = wish.saved;
      setFavouriteOverride(userId, itemId, wish.saved);
      toastWarning(describeError(failure).title);
    }
  }
  wishes.delete(key);
  if (wish.saved !== wanted) return;
  showUserData(scope, itemId, { IsFavorite: wanted });
  void queryClient.invalidateQueries(queryKeys.likedSongs(scope));
}

/** The heart of the players, for who is signed in. */
export function useLike(item: BaseItemDto): { liked: boolean; toggle(): void } {
  const account = useApi();
  const { data } = useItem(item.Id);
  const liked = useIsFavourite(account.userId, data?.UserData ? data : item);
  return { liked, toggle: () => void (item.Id && like(account, item.Id, !liked)) };
}
