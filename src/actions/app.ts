import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { Query } from '@tanstack/react-query';
import { router } from 'expo-router';
import { describeError } from '@/accounts/errors';
import type { ApiAccess } from '@/accounts/session';
import { askAfterFailure } from '@/api/askAgain';
import type { LibraryQuery } from '@/api/browse';
import { queryClient, queryKeys } from '@/api/cache';
import { dropCachedItem } from '@/api/cachedItems';
import { showUserData } from '@/api/cachedUserData';
import { filesOfFilm } from '@/api/filmFiles';
import { isInFiles } from '@/api/filmPlaces';
import { isBookByFile, isSong, SHOW_TYPES } from '@/api/itemTypes';
import { getPlaylistEntries } from '@/api/playlists';
import { toldItems } from '@/api/songs';
import { deleteItem, setPlayed } from '@/api/userData';
import { tracksOf } from '@/audio/pickedSongs';
import { positions } from '@/audio/places';
import { downloads } from '@/downloader/downloads';
import { asksDownloadQuality } from '@/downloader/quality';
import { openDownloadQuality } from '@/downloader/qualitySheet';
import { downloadsSupported } from '@/downloads/lookups';
import type { DownloadStatus } from '@/downloads/status';
import { downloadsState } from '@/downloads/store';
import { openTabRoot } from '@/navigation/tabRoots';
import { isNetworkError } from '@/net/reachability';
import { keepMark, sendSoon } from '@/outbox/outbox';
import { player } from '@/playback/player';
import { playItem } from '@/playback/playItem';
import { remove as deletePlaylist } from '@/playlists/operations';
import { playlistShareText } from '@/playlists/rules';
import { openAddToPlaylist, openRenamePlaylist } from '@/playlists/sheets';
import type { ItemActionApp } from '@/registry/itemActions';
import { openPlayOn, remoteSupported } from '@/remote/port';
import { isTV } from '@/theme/flags';
import { formatBytes } from '@/ui/format';
import { toast, toastWarning } from '@/ui/toast';
import { confirmDestructive } from './confirm';
import { like } from './like';
import { likeDoneText } from './rules';
import { shareLink, shareText } from './share';

const done = (text: string) => toast(text, { icon: 'checkmark' });
const fail = (error: unknown) => toastWarning(describeError(error).title);

type Surroundings = {
  account: ApiAccess;
  openItem(item: BaseItemDto): void;
  /** Is this the item whose page is on the screen at this moment? */
  isOpen(id: string | undefined): boolean;
  download: DownloadStatus;
  canEditPlaylist: boolean;
};

/** What the actions of one item do. */
export function itemActionApp({
  account,
  openItem,
  isOpen,
  download,
  canEditPlaylist,
}: Surroundings): ItemActionApp {
  const { api, userId, scope } = account;
  const all = queryKeys.all(scope);
  const refresh = () => queryClient.invalidateQueries({ queryKey: all });

  const leave = (id: string | undefined) => {
    if (isOpen(id) && router.canGoBack()) router.back();
  };

  return {
    play: (item) => playItem(item, account),
    playNext: player.playNext,
    addToQueue: player.addToQueue,
    instantMix: player.instantMix,
    openItem,
    addToPlaylist: openAddToPlaylist,
    renamePlaylist: canEditPlaylist ? openRenamePlaylist : undefined,
    playOn: remoteSupported ? openPlayOn : undefined,
    shareLink: isTV ? undefined : shareLink,

    async setFavorite(item, favourite) {
      if (await like(account, item.Id ?? '', favourite)) done(likeDoneText(item, favourite));
    },

    async setPlayed(item, played) {
      const { Id = '', Type } = item;
      const left = { PlaybackPositionTicks: 0, PlayedPercentage: null };
      const hide = showUserData(scope, Id, {
        ...left,
        Played: played,
        ...(played && { UnplayedItemCount: 0 }),
      });
      // What becomes of a series is the server's to work out.
      const forget = SHOW_TYPES.includes(Type) || isBookByFile(item) ? null : keepMark(scope, item, played);
      try {
        // Of a film in several files each has a mark of its own.
        const titles = isInFiles(item) ? filesOfFilm(api, userId, item) : toldItems(api, userId, item);
        for (const it of await titles) await setPlayed(api, userId, it.Id ?? '', played, it.Type);
      } catch (failure) {
        // It waits where it was kept, and goes out once the server is back.
        if (!forget || !isNetworkError(failure) || !sendSoon(scope, Id)) {
          forget?.();
          hide();
          fail(failure);
          // What was loaded meanwhile may show it, and the server may have it: then only the answer was lost.
          void askAfterFailure(queryKeys.item(scope, Id), refresh);
          return;
        }
      }
      done(played ? 'Marked as played' : 'Marked as unplayed');
      // What this device remembers of a book's files would otherwise count for more.
      for (const file of await tracksOf(item).catch(() => [])) positions.forget(file.Id ?? '');
      // How many episodes of a show are new then, only the server knows.
      const isKnown = played || !SHOW_TYPES.includes(Type);
      await queryClient.invalidateQueries({
        queryKey: all,
        predicate: (query) => !isKnown || !showsMark(query, Type),
      });
    },

    sharePlaylist: isTV
      ? undefined
      : async ({ Id = '', Name }) => {
          try {
            const entries = await getPlaylistEntries(api, userId, Id);
            if (!entries.length) return toastWarning('This playlist is empty');
            const shared = await shareText(playlistShareText(Name, entries), Name || 'Playlist');
            if (shared === 'failed') toastWarning('Could not share the list');
          } catch (error) {
            fail(error);
          }
        },

    async deletePlaylist(playlist) {
      const confirmed = await confirmDestructive(
        `Delete ${playlist.Name || 'this playlist'}?`,
        'The playlist is removed from the server for this account. The songs and videos in it stay in the library.',
        'Delete',
      );
      if (confirmed && (await deletePlaylist(playlist))) leave(playlist.Id);
    },

    async deleteItem({ Id, Name, Type }) {
      const confirmed = await confirmDestructive(
        `Delete ${Name || 'this item'} from the server?`,
        Type === 'BoxSet'
          ? 'The collection goes for every user. What is in it stays in the library.'
          : `The files are deleted from the server's disk for every user.${alsoGone(Type)} You cannot undo this.`,
        'Delete',
      );
      if (!confirmed || !Id) return;
      try {
        await deleteItem(api, Id);
      } catch (error) {
        return fail(error);
      }
      done(`Deleted ${Name || 'the item'}`);
      leave(Id);
      dropCachedItem(scope, Id);
      queryClient.removeQueries({ queryKey: queryKeys.item(scope, Id) });
      await refresh();
    },

    ...(downloadsSupported && {
      downloadStatus: () => download,
      download(item) {
        const asks = download.state === 'none' && asksDownloadQuality(item);
        return asks ? openDownloadQuality(item) : downloads.download(item);
      },
      removeDownload,
      openDownloads: () => openTabRoot('downloads'),
    }),
  };
}

/** A library that holds the title itself, and neither hides nor sorts by what was played. It may be very long. */
function showsMark({ queryKey: [, , , kind, query], state }: Query, type: BaseItemDto['Type']): boolean {
  // What was asked for before the mark may come without it. A further page only holds what nobody has seen yet.
  const isLoadedAnew = state.fetchStatus === 'fetching' && !state.fetchMeta;
  if (kind !== 'library' || !type || isLoadedAnew) return false;
  const { includeItemTypes, played, sortBy } = query as LibraryQuery;
  return includeItemTypes.includes(type) && played === 'all' && sortBy !== 'DatePlayed';
}

function alsoGone(type: BaseItemDto['Type']): string {
  switch (type) {
    case 'Series':
      return ' All its seasons and episodes go too.';
    case 'Season':
      return ' All its episodes go too.';
    case 'MusicAlbum':
      return ' All its songs go too.';
    default:
      return '';
  }
}

async function removeDownload(item: BaseItemDto): Promise<void> {
  const { Id = '', Name } = item;
  const { records, collections } = downloadsState();
  const collection = collections[Id];
  // A film or a book may have several files.
  const files = isSong(item) ? [] : Object.values(records).filter(({ group }) => group.id === Id);
  const ids = collection?.itemIds ?? (files.length ? files.map(({ itemId }) => itemId) : [Id]);
  const size = ids.reduce((sum, id) => sum + (records[id]?.bytesDone ?? 0), 0);
  const confirmed = await confirmDestructive(
    `Remove the download of ${Name || 'this item'}?`,
    `This frees ${formatBytes(size)} on this device. Nothing changes on the server.`,
    'Remove',
  );
  if (!confirmed) return;
  await (collection || files.length ? downloads.removeGroup(Id) : downloads.remove(Id));
  done('Download removed');
}
