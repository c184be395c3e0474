import { expect, test } from 'vitest';
import { savedCollection, savedRecord } from '../../tests/unit/downloads';
import { addLink, emptyLinks, isCatalogSong, linkedId, parseLinks, sameSong, savedName } from './links';
import { buildDownloadedSongs, buildServerSections, queueOf } from './lists';
import type { DownloadRecord } from './records';
import { searchDownloads } from './searching';

const song = (Id: string, IndexNumber: number, more: Partial<DownloadRecord> = {}) =>
  savedRecord(
    {
      Id,
      IndexNumber,
      Name: `Song ${Id}`,
      Type: 'Audio',
      AlbumId: 'al',
      Album: 'Tides',
      AlbumArtist: Id,
      AlbumPrimaryImageTag: `tag-${Id}`,
    },
    more,
  );
const film = (Id: string, more: Partial<DownloadRecord> = {}) =>
  savedRecord({ Id, Name: Id, Type: 'Movie', SeriesName: 'Lighthouse' }, more);
const byId = (...records: DownloadRecord[]) => Object.fromEntries(records.map((it) => [it.itemId, it]));

test('each server has its shelf, the one signed in to first, the latest group on top', () => {
  const records = byId(
    song('b', 2, { completedAt: 5 }),
    song('a', 1, { completedAt: 1 }),
    film('far', { serverId: 'barn', bytesDone: 9_000_000 }),
    film('old', { serverId: '', completedAt: 3 }),
    film('later', { state: 'paused', serverId: 'attic', order: 3 }),
    film('next', { state: 'queued', order: 1 }),
  );
  const facts = (server: string | null) =>
    buildServerSections(records, {}, server).map(({ serverId, active, count, groups }) => [
      serverId,
      active,
      count,
      ...groups.map((it) => [it.id, ...it.records.map(({ itemId }) => itemId)].join()),
    ]);
  expect(facts('den')).toEqual([
    ['den', true, 3, 'al,a,b', 'old,old'],
    ['barn', false, 1, 'far,far'],
  ]);
  expect(facts(null).map(([id]) => id)).toEqual(['barn', 'den', '']);
  // The first song in the order of the store lends the album its face.
  const [album] = buildServerSections(records, {}, 'den')[0]?.groups ?? [];
  expect(album?.item).toMatchObject({
    Id: 'al',
    Name: 'Tides',
    AlbumArtist: 'b',
    ImageTags: { Primary: 'tag-b' },
  });
  const named = savedCollection({ Id: 'al', Name: 'Tides (Deluxe)' }, ['a', 'b']);
  expect(buildServerSections(records, { al: named }, 'den')[0]?.groups[0]?.name).toBe('Tides (Deluxe)');

  const { inProgress, activeCount } = queueOf(records);
  expect([inProgress.map(({ itemId }) => itemId), activeCount]).toEqual([['next', 'later'], 1]);
  expect(buildDownloadedSongs(records, 'den').map(({ itemId }) => itemId)).toEqual(['b', 'a']);
  expect(buildDownloadedSongs(records, 'barn')).toEqual([]);
});

test.each([
  ['lightHOUSE ', ['far']],
  ['tides', ['a', 'al']],
  ['song: A!', ['a']],
  ['for the fl', ['list']],
  [' a ', []],
])('the offline search for "%s"', (query, ids) => {
  const records = byId(song('a', 1), film('far', { serverId: 'barn' }), film('half', { state: 'paused' }));
  const list = savedCollection({ Id: 'list', Name: 'For the “Flight”', Type: 'Playlist' }, ['a']);
  expect(searchDownloads(records, query, { list }).map(({ Id }) => Id)).toEqual(ids);
});

test('a catalog song is known by both of its ids, one step far', () => {
  expect(['Rain ☁', 'Rain  ☁ ', 'Rain☁', 'Rain ☁ live', 'Rain ', ''].map(savedName)).toEqual([
    'Rain',
    'Rain',
    'Rain☁',
    'Rain ☁ live',
    'Rain ',
    '',
  ]);
  expect(isCatalogSong({})).toBe(false);
  const links = addLink(addLink(addLink(emptyLinks(), 'a', 'b'), 'c', 'b'), 'b', 'd');
  expect([linkedId(links, 'a'), linkedId(links, 'x'), linkedId(links, null)]).toEqual(['b', 'x', null]);
  expect([sameSong(links, 'a', 'c'), sameSong(links, 'a', 'b'), sameSong(links, 'a', null)]).toEqual([
    true,
    false,
    false,
  ]);
  expect(addLink(links, 'a', 'b')).toBe(links);
  expect(Object.keys(addLink(links, 'e', 'f', 2).links)).toEqual(['b', 'e']);
  const stored = { version: 1, links: { a: 'b', c: 7, d: 'd', '': 'x' } };
  expect(parseLinks(stored).links).toEqual({ a: 'b' });
  expect([parseLinks({ ...stored, version: 2 }), parseLinks({ version: 1, links: ['a'] })]).toEqual([
    emptyLinks(),
    emptyLinks(),
  ]);
});
