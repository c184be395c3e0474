import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test } from 'vitest';
import { entryKeys, moveEntry, playlistMediaFor, playlistName, playlistShareText, sheetOrder } from './rules';

test.each<[string, BaseItemDto[], string]>([
  ['nothing', [], 'Audio'],
  ['a film before a song', [{ Type: 'Movie' }, { Type: 'Audio' }], 'Video'],
  ['an album', [{ Type: 'MusicAlbum', MediaType: 'Unknown' }], 'Audio'],
  ['a playlist of unknown kind', [{ Type: 'Playlist', MediaType: 'Unknown' }], 'Audio'],
  ['a playlist of videos', [{ Type: 'Playlist', MediaType: 'Video' }], 'Video'],
])('%s goes into a playlist of its kind', (_, items, media) => {
  expect(playlistMediaFor(items)).toBe(media);
});

test.each([
  ['  Long \n  drive ', 'Long drive'],
  ['   ', 'New playlist'],
  ['x'.repeat(250), 'x'.repeat(200)],
  [`${'x'.repeat(199)}😀`, 'x'.repeat(199)],
])('the name %j is sent as %j', (text, name) => {
  expect(playlistName(text)).toBe(name);
});

test('the sheet shows the five used last, then the others by name', () => {
  const all = ['éclair', 'Zoo', 'B', 'A', 'C', 'D', 'E'].map((Name) => ({ Id: Name, Name }));
  const recent = ['elsewhere', 'E', 'D', 'C', 'A', 'B', 'Zoo'];
  const names = (list: BaseItemDto[]) => list.map(({ Name }) => Name);
  const order = sheetOrder(all, recent);
  expect(names(order.recent)).toEqual(['E', 'D', 'C', 'A', 'B']);
  expect(names(order.all)).toEqual(['éclair', 'Zoo']);
});

test('an entry keeps its key when it moves, also among copies of one item', () => {
  const entries = ['a', 'b', 'c'].map((PlaylistItemId) => ({ Id: 'song', PlaylistItemId }));
  expect(entryKeys(moveEntry(entries, 0, 9))).toEqual(['b#0', 'c#0', 'a#0']);
  expect(entryKeys([{ Id: 'song' }, { Id: 'song' }, {}])).toEqual(['song#0', 'song#1', 'index-2#0']);
});

test('a shared playlist names each entry in a line', () => {
  expect(
    playlistShareText(' Mixed ', [
      { Name: 'Salt', Type: 'Audio', Artists: ['Relay', '', 'Vold'] },
      { Name: 'Vapour', MediaType: 'Audio', Artists: [], AlbumArtist: 'Velvet' },
      { Name: 'Pilot', Type: 'Episode', SeriesName: 'Tides' },
      { Name: 'Tides', Type: 'Movie', ProductionYear: 1999 },
      { Name: ' ' },
    ]),
  ).toBe('Mixed\n\nRelay, Vold - Salt\nVelvet - Vapour\nTides - Pilot\nTides (1999)');
  expect(playlistShareText(null, [])).toBe('Playlist');
});
