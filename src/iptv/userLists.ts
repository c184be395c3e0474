import { listsOf } from './channels';
import { addRecent, channelById, isFavourite, snapOf, toggleFavourite } from './lists';
import type { ChannelLists, ChannelSnap, IptvChannel, RecentSearches } from './records';
import { EMPTY_RECENT_SEARCHES, rememberSearch } from './search';
import {
  EMPTY_DATA,
  iptvState,
  loadSearches,
  providerById,
  saveLists,
  saveSearches,
  setEntry,
} from './store';

// What the user does with channels: favourites, what was watched, what was searched for.

function keepLists(id: string, lists: ChannelLists): void {
  // What still plays from a provider that was removed, or for a user who has left, is nobody's.
  if (!providerById(id)) return;
  setEntry('lists', id, lists);
  saveLists(id, lists);
}

/** Tells whether it is a favourite now. */
export function toggleFavouriteChannel(providerId: string, channel: IptvChannel | ChannelSnap): boolean {
  const lists = toggleFavourite(listsOf(providerId), channel.id, snapOf(channel));
  keepLists(providerId, lists);
  return isFavourite(lists, channel.id);
}

export const loadedChannel = (providerId: string, id: string): IptvChannel | undefined =>
  channelById((iptvState().data[providerId] ?? EMPTY_DATA).channels, id);

export function markWatched(providerId: string, id: string): void {
  const lists = listsOf(providerId);
  const channel = loadedChannel(providerId, id);
  keepLists(providerId, addRecent(lists, id, Date.now(), channel ? snapOf(channel) : lists.snaps[id]));
}

/** `view` is a provider or "*all". */
export const recentSearchesOf = (view: string): RecentSearches =>
  iptvState().searches[view] ?? loadSearches(view);

export function rememberSearchFor(view: string, query: string): void {
  const before = recentSearchesOf(view);
  const searches = rememberSearch(before, query);
  if (searches === before && iptvState().searches[view]) return;
  setEntry('searches', view, searches);
  saveSearches(view, searches);
}

export function clearSearches(view: string): void {
  setEntry('searches', view, EMPTY_RECENT_SEARCHES);
  saveSearches(view, EMPTY_RECENT_SEARCHES);
}
