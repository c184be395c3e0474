import { withinLimits } from './admin/ratings';
import type { Item, User } from './model';

export const isAdministrator = (user: User) => user.policy.IsAdministrator === true;

/** Whether a user may see a library and what lies in it. */
const seesLibrary = (user: User, libraryId: string | undefined) =>
  !libraryId ||
  user.policy.EnableAllFolders === true ||
  (user.policy.EnabledFolders ?? []).includes(libraryId);

/** Playlists are their owner's, unless shared or open; administrators are no exception. */
const seesPlaylist = (user: User, item: Item) =>
  !item.playlist ||
  item.playlist.ownerId === user.id ||
  item.playlist.open ||
  item.playlist.shares.some((share) => share.userId === user.id);

export const editsPlaylist = (user: User, item: Item) =>
  item.playlist?.ownerId === user.id ||
  (item.playlist?.shares.some((share) => share.userId === user.id && share.canEdit) ?? false);

/** Whether an item's place is open to the user. Playlists belong to people, not to a library. */
export const inReach = (user: User, item: Item, inLists = true) =>
  item.type === 'Playlist' ||
  item.collectionType === 'playlists' ||
  (seesLibrary(user, item.type === 'CollectionFolder' ? item.id : item.libraryId) &&
    withinLimits(user, item, inLists));

export const sees = (user: User, item: Item) => inReach(user, item) && seesPlaylist(user, item);

/** Asked for by its id, an item comes in a list even from a library that the user may not see. */
export const comesById = (user: User, item: Item) =>
  seesPlaylist(user, item) && withinLimits(user, item, true);

/** Whether the item's own page opens; now and then it does though no list shows the item. */
export const opens = (user: User, item: Item) => inReach(user, item, false) && seesPlaylist(user, item);

export const mayDelete = (user: User, item: Item): boolean => {
  if (item.type === 'CollectionFolder' || item.missing) return false;
  if (item.type === 'Playlist') return item.playlist?.ownerId === user.id || isAdministrator(user);
  if (item.type === 'BoxSet') return isAdministrator(user) || user.policy.EnableCollectionManagement === true;
  return (
    user.policy.EnableContentDeletion === true ||
    (user.policy.EnableContentDeletionFromFolders ?? []).includes(item.libraryId ?? '')
  );
};
