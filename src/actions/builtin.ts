import { isDownloadable } from '@/downloader/items';
import { savedName } from '@/downloads/links';
import { canAddToPlaylist } from '@/playlists/rules';
import { type ItemAction, type ItemActionContext, itemActions } from '@/registry/itemActions';
import { canPlayRemotely } from '@/remote/port';
import {
  canMarkPlayed,
  canPlay,
  downloadingTitle,
  isMixItem,
  isQueueItem,
  likeActionTitle,
  youtubeLink,
} from './rules';

const downloadOf = ({ app, item }: ItemActionContext) => app.downloadStatus?.(item);

const isFavourite = ({ item }: ItemActionContext) => item.UserData?.IsFavorite === true;
const isPlayed = ({ item }: ItemActionContext) => item.UserData?.Played === true;

/** The app's own actions. Screens find some of them by their ids. */
const BUILTIN: ItemAction[] = [
  {
    id: 'builtin.play',
    title: 'Play',
    icon: 'play.fill',
    order: 10,
    group: 'play',
    when: ({ item }) => canPlay(item),
    run: ({ app, item }) => app.play(item),
  },
  {
    id: 'builtin.playNext',
    title: 'Play next',
    icon: 'text.line.first.and.arrowtriangle.forward',
    order: 12,
    group: 'play',
    when: ({ item }) => isQueueItem(item),
    run: ({ app, item }) => app.playNext(item),
  },
  {
    id: 'builtin.addToQueue',
    title: 'Add to queue',
    icon: 'text.append',
    order: 13,
    group: 'play',
    when: ({ item }) => isQueueItem(item),
    run: ({ app, item }) => app.addToQueue(item),
  },
  {
    id: 'builtin.favorite',
    title: 'Add to favourites',
    titleFor: ({ item }) => likeActionTitle(item, true),
    icon: 'heart',
    order: 20,
    group: 'library',
    when: (context) => !!context.item.Id && !isFavourite(context),
    run: ({ app, item }) => app.setFavorite(item, true),
  },
  {
    id: 'builtin.unfavorite',
    title: 'Remove from favourites',
    titleFor: ({ item }) => likeActionTitle(item, false),
    icon: 'heart.fill',
    order: 20,
    group: 'library',
    when: (context) => !!context.item.Id && isFavourite(context),
    run: ({ app, item }) => app.setFavorite(item, false),
  },
  {
    id: 'builtin.addToPlaylist',
    title: 'Add to playlist…',
    icon: 'text.badge.plus',
    order: 21,
    group: 'library',
    when: ({ item }) => canAddToPlaylist(item),
    run: ({ app, item }) => app.addToPlaylist(item),
  },
  {
    id: 'builtin.download',
    title: 'Download',
    icon: 'arrow.down.circle',
    order: 22,
    group: 'library',
    when: (context) => isDownloadable(context.item) && downloadOf(context)?.state === 'none',
    run: ({ app, item }) => app.download?.(item),
  },
  {
    id: 'builtin.downloading',
    title: 'Downloading',
    titleFor: (context) => downloadingTitle(downloadOf(context) ?? { state: 'none' }),
    icon: 'arrow.down.circle',
    order: 22,
    group: 'library',
    when(context) {
      const status = downloadOf(context);
      return !!status && status.state !== 'none' && status.state !== 'completed';
    },
    run(context) {
      const status = downloadOf(context);
      if (status?.state === 'failed' && status.missing) context.app.download?.(context.item);
      else context.app.openDownloads?.();
    },
  },
  {
    id: 'builtin.played',
    title: 'Mark as played',
    icon: 'checkmark.circle.fill',
    order: 30,
    group: 'library',
    when: (context) => canMarkPlayed(context.item) && !isPlayed(context),
    run: ({ app, item }) => app.setPlayed(item, true),
  },
  {
    id: 'builtin.unplayed',
    title: 'Mark as unplayed',
    icon: 'circle',
    order: 30,
    group: 'library',
    when: (context) => canMarkPlayed(context.item) && isPlayed(context),
    run: ({ app, item }) => app.setPlayed(item, false),
  },
  {
    id: 'builtin.goToSeries',
    title: 'Go to show',
    icon: 'tv',
    order: 40,
    group: 'goTo',
    when: ({ item: { Type, SeriesId }, here }) =>
      (Type === 'Episode' || Type === 'Season') && !!SeriesId && SeriesId !== here,
    run: ({ app, item }) =>
      app.openItem({ Id: item.SeriesId ?? undefined, Type: 'Series', Name: item.SeriesName ?? undefined }),
  },
  {
    id: 'builtin.goToAlbum',
    title: 'Go to album',
    icon: 'square.stack',
    order: 40,
    group: 'goTo',
    when: ({ item: { Type, AlbumId }, here }) => Type === 'Audio' && !!AlbumId && AlbumId !== here,
    run: ({ app, item }) =>
      app.openItem({ Id: item.AlbumId ?? undefined, Type: 'MusicAlbum', Name: item.Album ?? undefined }),
  },
  {
    id: 'builtin.goToArtist',
    title: 'Go to artist',
    icon: 'music.mic',
    order: 41,
    group: 'goTo',
    when({ item: { Type, AlbumArtists }, here }) {
      const artistId = AlbumArtists?.[0]?.Id;
      return (Type === 'Audio' || Type === 'MusicAlbum') && !!artistId && artistId !== here;
    },
    run({ app, item }) {
      const artist = item.AlbumArtists?.[0];
      if (artist) app.openItem({ Id: artist.Id, Type: 'MusicArtist', Name: artist.Name });
    },
  },
  {
    id: 'builtin.instantMix',
    title: 'Instant mix',
    icon: 'wand.and.stars',
    order: 50,
    group: 'more',
    when: ({ item }) => isMixItem(item),
    run: ({ app, item }) => app.instantMix(item),
  },
  {
    id: 'builtin.playOn',
    title: 'Play on…',
    icon: 'airplay.video',
    order: 51,
    group: 'more',
    when: ({ app, item }) => !!app.playOn && canPlayRemotely(item),
    run: ({ app, item }) => app.playOn?.(item),
  },
  {
    id: 'builtin.shareYoutubeLink',
    title: 'Share YouTube link',
    icon: 'square.and.arrow.up',
    order: 52,
    group: 'more',
    when: ({ app, item }) => !!app.shareLink && youtubeLink(item) !== null,
    run({ app, item }) {
      const link = youtubeLink(item);
      if (link) return app.shareLink?.(link, savedName(item.Name ?? '') || 'YouTube link');
    },
  },
  {
    id: 'builtin.sharePlaylist',
    title: 'Share as a text list',
    icon: 'square.and.arrow.up',
    order: 53,
    group: 'more',
    when: ({ app, item }) => item.Type === 'Playlist' && !!app.sharePlaylist,
    run: ({ app, item }) => app.sharePlaylist?.(item),
  },
  {
    id: 'builtin.renamePlaylist',
    title: 'Rename playlist',
    icon: 'pencil',
    order: 55,
    group: 'more',
    when: ({ app, item }) => item.Type === 'Playlist' && !!app.renamePlaylist,
    run: ({ app, item }) => app.renamePlaylist?.(item),
  },
  {
    id: 'builtin.removeDownload',
    title: 'Remove download',
    icon: 'trash',
    order: 90,
    group: 'library',
    destructive: true,
    when: (context) => downloadOf(context)?.state === 'completed',
    run: ({ app, item }) => app.removeDownload?.(item),
  },
  {
    id: 'builtin.deletePlaylist',
    title: 'Delete playlist',
    icon: 'trash',
    order: 95,
    group: 'more',
    destructive: true,
    // Everybody sees a public playlist, but not everybody may delete it.
    when: ({ item }) => item.Type === 'Playlist' && item.CanDelete !== false,
    run: ({ app, item }) => app.deletePlaylist(item),
  },
  {
    id: 'builtin.deleteItem',
    title: 'Delete from server',
    icon: 'trash',
    order: 96,
    group: 'more',
    destructive: true,
    when: ({ item }) => item.Type !== 'Playlist' && item.CanDelete === true,
    run: ({ app, item }) => app.deleteItem(item),
  },
];

export function registerBuiltinItemActions(): void {
  for (const action of BUILTIN) itemActions.register(action);
}
