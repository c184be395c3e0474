import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { describeError } from '@/accounts/errors';
import { type ApiAccess, useApi } from '@/accounts/session';
import { queryClient, queryKeys } from '@/api/cache';
import { showUserData } from '@/api/cachedUserData';
import { useItem } from '@/api/hooks';
import { setFavorite } from '@/api/userData';
import { isNetworkError } from '@/net/reachability';
import { toastWarning } from '@/ui/toast';
import { keyOf, setFavouriteOverride, useIsFavourite } from './favourites';

/** What the server has of an item, and what it is to have. There while a request is under way. */
type Wish = { saved: boolean; wanted: boolean; over?: Promise<void> };
const wishes = new Map<string, Wish>();

async function fulfil({ api, userId, scope }: ApiAccess, itemId: string, wish: Wish): Promise<void> {
  let mayHaveArrived = false;
  while (wish.wanted !== wish.saved || mayHaveArrived) {
    const asked = wish.wanted;
    mayHaveArrived = false;
    try {
      await setFavorite(api, userId, itemId, asked);
      wish.saved = asked;
    } catch (failure) {
      // A later press may have taken back what failed.
      if (wish.wanted !== asked) {
        mayHaveArrived = isNetworkError(failure);
        continue;
      }
      wish.wanted = wish.saved;
      setFavouriteOverride(userId, itemId, wish.saved);
      toastWarning(describeError(failure).title);
    }
  }
  wishes.delete(keyOf(userId, itemId));
  showUserData(scope, itemId, { IsFavorite: wish.saved });
  void queryClient.invalidateQueries(queryKeys.likedSongs(scope));
}

/**
 * Shows at once. Of quick presses the server hears one after the other, and at last how it is to be. True when it is as
 * this one wanted then.
 */
export async function like(account: ApiAccess, itemId: string, wanted: boolean): Promise<boolean> {
  const key = keyOf(account.userId, itemId);
  const wish: Wish = wishes.get(key) ?? { saved: !wanted, wanted };
  wishes.set(key, wish);
  wish.wanted = wanted;
  setFavouriteOverride(account.userId, itemId, wanted);
  wish.over ??= fulfil(account, itemId, wish);
  await wish.over;
  return wish.saved === wanted;
}

/** The heart of the players, for who is signed in. */
export function useLike(item: BaseItemDto): { liked: boolean; toggle(): void } {
  const account = useApi();
  const { data } = useItem(item.Id);
  const liked = useIsFavourite(account.userId, data?.UserData ? data : item);
  return { liked, toggle: () => void (item.Id && like(account, item.Id, !liked)) };
}
