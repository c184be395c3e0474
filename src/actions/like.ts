import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { Query } from '@tanstack/react-query';
import type { AccountScope } from '@/accounts/book';
import { describeError } from '@/accounts/errors';
import { type ApiAccess, useApi } from '@/accounts/session';
import { askAfterFailure } from '@/api/askAgain';
import type { LibraryQuery } from '@/api/browse';
import { queryClient, queryKeys } from '@/api/cache';
import { showUserData } from '@/api/cachedUserData';
import { useItem } from '@/api/hooks';
import type { MusicOptions, MusicShelf } from '@/api/music';
import { setFavorite } from '@/api/userData';
import { toastWarning } from '@/ui/toast';
import { keyOf, useHearts, useIsFavourite } from './favourites';

/** Ends with what the server has then, or with null if it couldn't be told. */
const underWay = new Map<string, Promise<boolean | null>>();

const isOn = (key: string) => useHearts.getState()[key] === true;
const show = (key: string, favourite: boolean) => useHearts.setState({ [key]: favourite });

async function tell({ api, userId, scope }: ApiAccess, itemId: string): Promise<boolean | null> {
  const key = keyOf(userId, itemId);
  let saved = !isOn(key);
  let asked: boolean;
  let failure: unknown;
  do {
    asked = isOn(key);
    failure = null;
    try {
      await setFavorite(api, userId, itemId, asked);
      saved = asked;
    } catch (error) {
      failure = error;
    }
    // A later press takes back what failed, too: maybe only the answer was lost.
  } while (isOn(key) !== asked);
  underWay.delete(key);
  if (failure) {
    show(key, saved);
    toastWarning(describeError(failure).title);
  }
  showUserData(scope, itemId, { IsFavorite: saved });
  const renew = () => refresh(scope, itemId);
  void (failure ? askAfterFailure(queryKeys.item(scope, itemId), renew) : renew());
  return failure ? null : saved;
}

/**
 * Shows at once. Of quick presses the server hears one after the other, and at last how it is to be. True when it is as
 * this one wanted then.
 */
export async function like(account: ApiAccess, itemId: string, wanted: boolean): Promise<boolean> {
  const key = keyOf(account.userId, itemId);
  show(key, wanted);
  const told = underWay.get(key) ?? tell(account, itemId);
  underWay.set(key, told);
  return (await told) === wanted;
}

/** What shows the item elsewhere, Home among it, was changed in place and needs no new answer. */
async function refresh(scope: AccountScope, itemId: string): Promise<void> {
  const queryKey = queryKeys.all(scope);
  const dependsOnIt = (query: Query) => dependsOnHeart(query, itemId);
  // What was asked for before may come without it. A further page only adds to what is there.
  const isOutdated = (query: Query) => dependsOnIt(query) && !query.state.fetchMeta;
  await queryClient.cancelQueries({ queryKey, predicate: isOutdated });
  await queryClient.invalidateQueries({ queryKey, predicate: dependsOnIt });
}

const SHELVES: readonly unknown[] = ['favouriteAlbums', 'favouriteArtists'] satisfies MusicShelf[];

/** The item's own page, and the lists that are made of favourites. Others may be very long, and pages many. */
function dependsOnHeart({ queryKey: [, , , kind, of, tab, options] }: Query, itemId: string): boolean {
  if (kind === 'library') return (of as LibraryQuery).favorites;
  if (kind !== 'music') return kind === 'item' && of === itemId;
  return tab === 'home' ? SHELVES.includes(options) : tab === 'liked' || (options as MusicOptions).favorites;
}

// What a page has just heard counts for more than an earlier press: the heart may have been changed on another device.
queryClient.getQueryCache().subscribe((event) => {
  if (event.type !== 'updated' || event.action.type !== 'success' || event.action.manual) return;
  const [, , userId = '', kind, itemId = ''] = event.query.queryKey as string[];
  const key = keyOf(userId, itemId);
  if (kind !== 'item' || !(key in useHearts.getState()) || underWay.has(key)) return;
  const { UserData } = event.query.state.data as BaseItemDto;
  if (UserData) show(key, UserData.IsFavorite === true);
});

/** The heart of the players, for who is signed in. */
export function useLike(item: BaseItemDto): { liked: boolean; toggle(): void } {
  const account = useApi();
  const { data } = useItem(item.Id);
  const liked = useIsFavourite(account.userId, data?.UserData ? data : item);
  return { liked, toggle: () => void (item.Id && like(account, item.Id, !liked)) };
}
