import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { savedCollection, savedRecord } from '../../tests/unit/downloads';
import { signInAs } from '../../tests/unit/signIn';
import { searchDownloads } from './searching';
import {
  downloadedAfter,
  downloadedChildren,
  downloadedItem,
  downloadedSeasons,
  downloadedTitles,
} from './shelf';
import { useDownloadsStore } from './store';

const episode = (season: number, number: number): BaseItemDto => ({
  Id: `s${season}e${number}`,
  Name: `Episode ${number}`,
  Type: 'Episode',
  SeriesId: 'tide',
  SeriesName: 'The Tidewardens',
  SeasonId: `season${season}`,
  SeasonName: `Season ${season}`,
  ParentIndexNumber: season,
  IndexNumber: number,
  UserData: { Key: '', ItemId: '', Played: true },
});
const song = (Id: string): BaseItemDto => ({
  Id,
  Name: Id,
  Type: 'Audio',
  AlbumId: `album of ${Id}`,
  Album: 'Blue',
});
const LIST: BaseItemDto = { Id: 'list', Name: 'For the flight', Type: 'Playlist' };

beforeEach(() => {
  signInAs('sam');
  const records = [
    savedRecord(episode(2, 1)),
    savedRecord(episode(1, 4)),
    savedRecord(episode(1, 2)),
    savedRecord(episode(1, 3), { state: 'downloading' }),
    savedRecord(song('a')),
    savedRecord(song('b')),
    savedRecord({ Id: 'film', Name: 'Reef', Type: 'Movie', UserData: { Key: '', ItemId: '', Played: true } }),
    savedRecord(
      { Id: 'hers', Name: 'Hers', Type: 'Movie', UserData: { Key: '', ItemId: '', Played: true } },
      { userId: 'mara' },
    ),
  ];
  useDownloadsStore.setState({
    records: Object.fromEntries(records.map((record) => [record.itemId, record])),
    collections: { list: savedCollection(LIST, ['b', 'a', 'gone']) },
  });
});
afterEach(() => useDownloadsStore.setState({ records: {}, collections: {} }));

const ids = (items: BaseItemDto[] | null) => items?.map(({ Id }) => Id);

test('what was taken one by one is found by its show, season and album, in order', () => {
  expect(downloadedItem('tide')).toMatchObject({ Name: 'The Tidewardens', Type: 'Series' });
  expect(ids(downloadedSeasons('tide'))).toEqual(['season1', 'season2']);
  expect(downloadedItem('season1')).toMatchObject({ Name: 'Season 1', Type: 'Season', SeriesId: 'tide' });
  expect(ids(downloadedChildren('season1'))).toEqual(['s1e2', 's1e4']);
  expect(ids(downloadedChildren('album of a'))).toEqual(['a']);
  expect(ids(downloadedAfter(savedRecord(episode(1, 2))))).toEqual(['s1e4', 's2e1']);
  expect([downloadedItem('elsewhere'), downloadedChildren('elsewhere'), downloadedSeasons('film')]).toEqual([
    null,
    null,
    null,
  ]);
  // An episode that came out after the season was taken as a whole.
  useDownloadsStore.setState({ collections: { season1: savedCollection({ Id: 'season1' }, ['s1e2']) } });
  expect(ids(downloadedChildren('season1'))).toEqual(['s1e2', 's1e4']);
});

test('a playlist keeps its own order, and stands among those of its kind', () => {
  expect(ids(downloadedChildren('list'))).toEqual(['b', 'a']);
  expect(ids(downloadedTitles(['Playlist']))).toEqual(['list']);
  expect(ids(downloadedTitles(['Movie', 'Series']))).toEqual(['film', 'tide']);
});

test('a book and a film are one thing, whatever files they have', () => {
  const part = (Id: string, book: string) =>
    savedRecord(
      { Id, Name: `Part ${Id}`, Type: 'AudioBook', Album: book },
      { group: { id: `${book}1`, name: book, type: 'MusicAlbum' } },
    );
  const reel = (Id: string) =>
    savedRecord(
      { Id, Name: 'Waltz', Type: 'Movie' },
      { group: { id: 'reel1', name: 'Waltz', type: 'Single' } },
    );
  const all = [part('Fog1', 'Fog'), part('Fog2', 'Fog'), reel('reel1'), reel('reel2')];
  const records = Object.fromEntries(all.map((record) => [record.itemId, record]));
  useDownloadsStore.setState({ records, collections: {} });
  expect(downloadedItem('Fog1')).toMatchObject({ Id: 'Fog1', Name: 'Fog', IsFolder: true });
  expect(ids(downloadedChildren('Fog1'))).toEqual(['Fog1', 'Fog2']);
  expect(ids(downloadedTitles(['AudioBook', 'Movie']))).toEqual(['Fog1', 'reel1']);
  expect(searchDownloads(records, 'fog').map(({ Name }) => Name)).toEqual(['Fog']);
  expect(ids(searchDownloads(records, 'waltz'))).toEqual(['reel1']);
});

test("another user's film is theirs: it shows no marks of this one, and not in the libraries", () => {
  expect(downloadedItem('film')?.UserData?.Played).toBe(true);
  expect(downloadedItem('hers')?.UserData).toBeUndefined();
  expect(ids(downloadedTitles(['Movie']))).toEqual(['film']);
});
