import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { AccountScope } from '@/accounts/book';
import { type ApiClient, getApi } from '@/accounts/client';
import { describeError } from '@/accounts/errors';
import { useSessionStore } from '@/accounts/session';
import type { LibraryQuery } from '@/api/browse';
import { queryClient, queryKeys, scopeKey } from '@/api/cache';
import {
  addToPlaylist,
  createPlaylist,
  deletePlaylist,
  movePlaylistItem,
  removeFromPlaylist,
  renamePlaylist,
} from '@/api/playlists';
import { toldItems } from '@/api/songs';
import { goTo } from '@/navigation/goTo';
import { tabGroupNow } from '@/navigation/groups';
import { itemHref } from '@/navigation/openItem';
import { hasTurns, inTurn } from '@/outbox/turns';
import { type ToastAction, toast, toastWarning } from '@/ui/toast';
import { forgetRecentPlaylist, noteRecentPlaylist } from './recent';
import { moveEntry, playlistMediaFor, playlistName, removeEntries, rollbackTo } from './rules';

type Account = { api: ApiClient; userId: string; scope: AccountScope };

function account(): Account {
  const { session } = useSessionStore.getState();
  if (!session) throw new Error('Sign in first.');
  const { serverUrl, key, serverId, userId } = session;
  return { api: getApi(serverUrl, key), userId, scope: { serverId, userId } };
}

const entriesKey = (scope: AccountScope, playlistId: string) =>
  queryKeys.children(scope, playlistId, 'playlist');

const done = (text: string, action?: ToastAction) => toast(text, { icon: 'checkmark', action });
const fail = (error: unknown) => toastWarning(describeError(error).title);

const openAction = (Id: string, Name: string | null | undefined): ToastAction => ({
  label: 'Open',
  onPress() {
    const href = itemHref(tabGroupNow('(music)'), { Id, Name, Type: 'Playlist' });
    if (href) goTo(href);
  },
});

const markStale = (queryKey: readonly unknown[]) => void queryClient.invalidateQueries({ queryKey });

/** Loads the entries again, once no edit is under way that the answer wouldn't hold. */
function refreshEntries(scope: AccountScope, playlistId: string): void {
  if (!hasTurns(playlistId)) markStale(entriesKey(scope, playlistId));
}

/** Every list that shows playlists, and the playlist itself. */
function refresh(scope: AccountScope, playlistId?: string): void {
  // The library of playlists itself comes with the first one and goes with the last.
  for (const lists of ['playlists', 'music', 'views']) markStale([...scopeKey(scope), lists]);
  void queryClient.invalidateQueries({
    queryKey: [...scopeKey(scope), 'library'],
    predicate: ({ queryKey }) => (queryKey[4] as LibraryQuery).includeItemTypes.includes('Playlist'),
  });
  if (!playlistId) return;
  refreshEntries(scope, playlistId);
  markStale(queryKeys.item(scope, playlistId));
}

async function idsOf({ api, userId }: Account, items: readonly BaseItemDto[]): Promise<string[]> {
  const told = await Promise.all(items.map((item) => toldItems(api, userId, item)));
  return told.flat().flatMap(({ Id }) => Id || []);
}

function added({ scope }: Account, playlist: BaseItemDto): void {
  const { Id = '', Name } = playlist;
  noteRecentPlaylist(Id);
  done(`Added to ${Name || 'the playlist'}`, openAction(Id, Name));
  refresh(scope, Id);
}

export async function addItems(playlist: BaseItemDto, items: readonly BaseItemDto[]): Promise<boolean> {
  const me = account();
  const { Id } = playlist;
  if (!Id || !items.some((item) => item.Id)) return false;
  try {
    await inTurn(Id, async () => addToPlaylist(me.api, me.userId, Id, await idsOf(me, items)));
    added(me, playlist);
    return true;
  } catch (error) {
    fail(error);
    // Of a long list a part may have gone through.
    refresh(me.scope, Id);
    return false;
  }
}

/** Gives the id of the new playlist. */
export async function createWith(text: string, items: readonly BaseItemDto[]): Promise<string | null> {
  const me = account();
  const Name = playlistName(text);
  try {
    const ids = await idsOf(me, items);
    const Id = await createPlaylist(me.api, me.userId, Name, ids, playlistMediaFor(items));
    added(me, { Id, Name });
    return Id;
  } catch (error) {
    fail(error);
    return null;
  }
}

// Entries

type Edit = { entries?: BaseItemDto[]; send(): Promise<void> };

/**
 * Changes the list of entries at once and then on the server. What the server refuses is undone, unless the list
 * has gone on by then.
 */
async function editEntries(
  scope: AccountScope,
  playlistId: string,
  plan: (held: BaseItemDto[] | undefined) => Edit | null,
): Promise<boolean> {
  const key = entriesKey(scope, playlistId);
  // A load under way would bring back the old list.
  await queryClient.cancelQueries({ queryKey: key });
  const before = queryClient.getQueryData<BaseItemDto[]>(key);
  const edit = plan(before);
  if (!edit) return false;
  const { entries, send } = edit;
  // The cache may keep another copy than the one it was given.
  const written = entries && queryClient.setQueryData(key, entries);

  try {
    await inTurn(playlistId, send);
    return true;
  } catch (error) {
    const back = written && rollbackTo(queryClient.getQueryData<BaseItemDto[]>(key), written, before);
    if (back) queryClient.setQueryData(key, back);
    fail(error);
    return false;
  }
}

export async function moveItem(playlistId: string, from: number, to: number): Promise<void> {
  const { api, scope } = account();
  if (from === to) return;
  await editEntries(scope, playlistId, (held) => {
    const entryId = held?.[from]?.PlaylistItemId;
    if (!held || !entryId) return null;
    return {
      entries: moveEntry(held, from, to),
      send: () => movePlaylistItem(api, playlistId, entryId, to),
    };
  });
  refreshEntries(scope, playlistId);
}

/** True once the server has taken them out. */
export async function removeItems(playlistId: string, entries: readonly BaseItemDto[]): Promise<boolean> {
  const { api, scope } = account();
  const ids = entries.flatMap(({ PlaylistItemId }) => PlaylistItemId || []);
  if (!ids.length) return false;
  const removed = await editEntries(scope, playlistId, (held) => ({
    entries: held && removeEntries(held, ids),
    send: () => removeFromPlaylist(api, playlistId, ids),
  }));
  if (removed) done(`Removed ${ids.length > 1 ? `${ids.length} items` : entries[0]?.Name || 'the item'}`);
  refresh(scope, playlistId);
  return removed;
}

// The playlist itself

/** True when the playlist has the name, also when it had it before. */
export async function rename(playlist: BaseItemDto, text: string): Promise<boolean> {
  const { api, scope } = account();
  const { Id } = playlist;
  const Name = playlistName(text, playlist.Name || 'Playlist');
  if (!Id || Name === playlist.Name) return true;
  const key = queryKeys.item(scope, Id);
  const before = queryClient.getQueryData<BaseItemDto>(key);
  if (before) queryClient.setQueryData(key, { ...before, Name });
  try {
    await renamePlaylist(api, Id, Name);
    done(`Renamed to ${Name}`);
    return true;
  } catch (error) {
    if (before) queryClient.setQueryData(key, before);
    fail(error);
    return false;
  } finally {
    refresh(scope, Id);
  }
}

export async function remove(playlist: BaseItemDto): Promise<boolean> {
  const { api, scope } = account();
  const { Id, Name } = playlist;
  if (!Id) return false;
  try {
    await deletePlaylist(api, Id);
  } catch (error) {
    fail(error);
    return false;
  }
  forgetRecentPlaylist(Id);
  queryClient.removeQueries({ queryKey: queryKeys.item(scope, Id) });
  done(`Deleted ${Name || 'the playlist'}`);
  refresh(scope);
  return true;
}
