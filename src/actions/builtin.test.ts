import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test, vi } from 'vitest';
import type { DownloadStatus } from '@/downloads/status';
import {
  actionSections,
  actionsFor,
  actionTitle,
  type ItemActionApp,
  type ItemActionContext,
} from '@/registry/itemActions';
import { registerBuiltinItemActions } from './builtin';

registerBuiltinItemActions();

const ALWAYS = [
  'play',
  'playNext',
  'addToQueue',
  'instantMix',
  'openItem',
  'setFavorite',
  'setPlayed',
  'addToPlaylist',
  'renamePlaylist',
  'deletePlaylist',
  'deleteItem',
];
const callbacks = (names: string[]) => Object.fromEntries(names.map((name) => [name, vi.fn()]));
const tv = callbacks(ALWAYS) as unknown as ItemActionApp;
const phone = (status: DownloadStatus = { state: 'none' }) =>
  ({
    ...tv,
    ...callbacks(['playOn', 'shareLink', 'sharePlaylist', 'download', 'removeDownload', 'openDownloads']),
    downloadStatus: () => status,
  }) as ItemActionApp;

const contextOf = (item: BaseItemDto, app: ItemActionApp, here?: string): ItemActionContext => ({
  item: { Id: 'it', ...item },
  app,
  platform: 'android',
  here,
});
/** As the sheet lists them. */
function titles(item: BaseItemDto, app: ItemActionApp, here?: string): string {
  const context = contextOf(item, app, here);
  const sections = actionSections(actionsFor(context));
  return sections
    .map(({ actions }) => actions.map((action) => actionTitle(action, context)).join(', '))
    .join(' | ');
}

const YOUTUBE = { YouTubeTrailer: 'Ab3_x-Yz9Qk', Youtube: 'abc', YouTube: 'Ab3_x-Yz9Qk' };

test.each<[string, BaseItemDto, string]>([
  [
    'a film',
    { Type: 'Movie', CanDelete: true },
    'Play | Add to favourites, Add to playlist…, Download, Mark as played | Play on… | Delete from server',
  ],
  [
    'a watched episode',
    { Type: 'Episode', SeriesId: 'show', UserData: { Key: '', Played: true, IsFavorite: true } },
    'Play | Remove from favourites, Add to playlist…, Download, Mark as unplayed | Go to show | Play on…',
  ],
  [
    'a song',
    { Type: 'Audio', AlbumId: 'album', AlbumArtists: [{ Id: 'artist' }], ProviderIds: YOUTUBE },
    'Play, Play next, Add to queue | Like, Add to playlist…, Download | Go to album, Go to artist | Instant mix, Play on…, Share YouTube link',
  ],
  [
    'an audiobook',
    { Type: 'AudioBook' },
    'Play, Play next, Add to queue | Add to favourites, Add to playlist…, Download, Mark as played | Play on…',
  ],
  [
    'a playlist of videos',
    { Type: 'Playlist', MediaType: 'Video', CanDelete: true },
    'Play | Add to favourites, Add to playlist…, Download | Play on…, Share as a text list, Rename playlist | Delete playlist',
  ],
  [
    "somebody else's playlist of songs",
    { Type: 'Playlist', MediaType: 'Audio', CanDelete: false },
    'Play, Play next, Add to queue | Like, Add to playlist…, Download | Instant mix, Play on…, Share as a text list, Rename playlist',
  ],
  [
    'an empty playlist',
    { Type: 'Playlist', MediaType: 'Audio', ChildCount: 0, CanDelete: false },
    'Like, Add to playlist…, Download | Instant mix, Play on…, Share as a text list, Rename playlist',
  ],
  ['a person', { Type: 'Person' }, 'Add to favourites'],
  ['a photo', { Type: 'Photo', MediaType: 'Photo' }, 'Add to favourites'],
])('a phone offers for %s', (_, item, expected) => {
  expect(titles(item, phone())).toBe(expected);
});

test('a TV neither shares nor downloads nor plays elsewhere', () => {
  expect(titles({ Type: 'Playlist', MediaType: 'Audio', ProviderIds: YOUTUBE }, tv)).toBe(
    'Play, Play next, Add to queue | Like, Add to playlist… | Instant mix, Rename playlist | Delete playlist',
  );
});

test('no action leads to the page that is open', () => {
  const song: BaseItemDto = { Type: 'Audio', AlbumId: 'album', AlbumArtists: [{ Id: 'artist' }] };
  expect(titles(song, tv, 'album')).toContain('| Go to artist |');
  expect(titles({ Type: 'Season', SeriesId: 'show' }, tv, 'show')).not.toContain('Go to');
});

test.each<[DownloadStatus, string, 'download' | 'openDownloads' | 'removeDownload']>([
  [{ state: 'downloading', progress: 0.374 }, 'Downloading 37%', 'openDownloads'],
  [{ state: 'paused', progress: 0.46 }, 'Download paused at 46%', 'openDownloads'],
  [{ state: 'failed' }, 'Download failed, see Downloads', 'openDownloads'],
  [{ state: 'failed', missing: true }, 'Download again', 'download'],
  [{ state: 'completed' }, 'Remove download', 'removeDownload'],
])('a download that is %o reads "%s"', (status, title, callback) => {
  const app = phone(status);
  const context = contextOf({ Type: 'Movie' }, app);
  const action = actionsFor(context).find((one) => actionTitle(one, context) === title);
  void action?.run(context);
  expect(app[callback]).toHaveBeenCalledOnce();
});
