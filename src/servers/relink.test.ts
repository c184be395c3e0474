import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test } from 'vitest';
import type { DownloadCollection, DownloadRecord } from '@/downloads/records';
import type { PlayedProgressEntry } from '@/outbox/rules';
import { savedCollection, savedRecord } from '../../tests/unit/downloads';
import { buildIndex, matchItem, relinkDownloads, remapOutbox } from './relink';

const film = (Id: string, more: BaseItemDto = {}): BaseItemDto => ({ Id, Type: 'Movie', Name: Id, ...more });
const episode = (Id: string, IndexNumber: number, SeriesId: string): BaseItemDto => ({
  Id,
  Type: 'Episode',
  Name: 'Pilot',
  SeriesName: 'Tide',
  ParentIndexNumber: 1,
  IndexNumber,
  SeriesId,
});

const download = (item: BaseItemDto, more: Partial<DownloadRecord> = {}): DownloadRecord =>
  savedRecord(item, { serverId: 'old', ...more });
const collection = (id: string, itemIds: string[], serverId = 'old'): DownloadCollection =>
  savedCollection({ Id: id, ServerId: serverId }, itemIds, { serverId });
const byId = <T>(list: T[], id: (it: T) => string) => Object.fromEntries(list.map((it) => [id(it), it]));

const account = { serverId: 'new', userId: 'sam2' };
async function relink(
  downloads: DownloadRecord[],
  library: BaseItemDto[],
  shelves: DownloadCollection[] = [],
) {
  const result = relinkDownloads(
    byId(downloads, (it) => it.itemId),
    byId(shelves, (it) => it.id),
    await buildIndex(library),
    'old',
    account,
  );
  const places = Object.values(result.records).map((it) => `${it.serverId}/${it.itemId}`);
  return { ...result, places };
}

test('an item is found by provider id, then path, then name; what two items share leads to neither', async () => {
  const index = await buildIndex([
    film('a', { ProviderIds: { Tmdb: ' 7 ' }, Path: '/films/a', Name: 'Tide' }),
    film('b', { ProviderIds: { Tmdb: '7', Imdb: 'tt1' }, Path: '/films/b', Name: 'tide ' }),
    film('c', { ProviderIds: { Tmdb: '7', Custom: '9' }, Path: '/films/c', ProductionYear: 1999 }),
  ]);
  const find = (item: BaseItemDto) => matchItem({ Type: 'Movie', ...item }, index);
  expect(find({ ProviderIds: { tmdb: '7', IMDB: 'TT1' } })).toEqual({ id: 'b', level: 'provider' });
  expect(find({ ProviderIds: { Tmdb: '7' }, Path: ' /films/a' })).toEqual({ id: 'a', level: 'path' });
  expect(find({ Name: 'C', ProductionYear: 1999 })).toEqual({ id: 'c', level: 'name' });
  expect(find({ Name: 'Tide', ProviderIds: { Custom: '9' } })).toBeNull();
  expect(find({ Type: 'Series', ProviderIds: { Imdb: 'tt1' } })).toBeNull();
});

const named = (Id: string, Name: string) => film(Id, { Name });

test.each([
  ['a target that stays', [named('a', 'A'), named('b', 'B')], [named('b', 'A')], ['old/a', 'old/b']],
  ['one target for two', [named('a', 'A'), named('b', 'a')], [named('x', 'A')], ['new/x', 'old/b']],
  ['a chain', [named('a', 'A'), named('b', 'B')], [named('b', 'A'), named('c', 'B')], ['new/b', 'new/c']],
  ['a swap', [named('a', 'A'), named('b', 'B')], [named('b', 'A'), named('a', 'B')], ['new/b', 'new/a']],
  ['an unchanged id', [named('a', 'A'), named('b', 'A')], [named('b', 'A')], ['old/a', 'new/b']],
])('no download is lost to %s', async (_case, old, library, places) => {
  expect(
    (
      await relink(
        old.map((item) => download(item)),
        library,
      )
    ).places,
  ).toEqual(places);
});

const extension = {
  kind: 'extension' as const,
  extId: 'e',
  mediaId: 'm',
  account: 'old.sam',
  download: '',
  title: '',
};
test('downloads of other servers and of extensions stay as they are', async () => {
  const others = [
    download(named('a', 'A'), { serverId: 'barn' }),
    download(named('b', 'B'), { source: extension }),
    download(named('c', 'C')),
  ];
  const library = [named('x', 'A'), named('y', 'B'), named('a', 'C')];
  expect(await relink(others, library)).toMatchObject({ places: ['barn/a', 'old/b', 'old/c'], total: 1 });
});

test('a series moves with its episodes, and splits when some stay behind', async () => {
  const old = [episode('e1', 1, 's'), episode('e2', 2, 's')];
  const downloads = old.map((item) => download(item));
  const shelves = [
    collection('s', ['e1', 'e2']),
    collection('season', ['e1', 'e2']),
    collection('empty', []),
  ];
  const whole = await relink(downloads, [episode('n1', 1, 't'), episode('n2', 2, 't')], shelves);
  expect(whole.records.n1).toMatchObject({ ...account, item: { SeriesId: 't' }, group: { id: 't' } });
  expect(Object.values(whole.collections).map(({ id, itemIds }) => [id, ...itemIds])).toEqual([
    ['t', 'n1', 'n2'],
    ['season', 'n1', 'n2'],
  ]);
  const part = await relink(downloads, [episode('n1', 1, 't')], [...shelves, collection('t', ['n7'], 'new')]);
  expect(Object.values(part.collections).map(({ id, itemIds }) => [id, ...itemIds])).toEqual([
    ['s', 'e2'],
    ['t', 'n1', 'n7'],
    ['season', 'e2'],
    ['season~new', 'n1'],
  ]);
});

test('waiting progress moves for the one user only, and the later of two entries counts', () => {
  const entry = (place: string, at: number): PlayedProgressEntry => {
    const [serverId = '', userId = '', itemId = ''] = place.split('/');
    return {
      serverId,
      userId,
      itemId,
      at,
      positionTicks: at,
      runTimeTicks: null,
      played: false,
      attempts: 0,
      nextTryAt: 0,
    };
  };
  const entries = [
    entry('new/sam2/x', 5),
    entry('old/sam/a', 9),
    entry('old/kim/a', 7),
    entry('old/sam/b', 3),
    entry('new/sam2/y', 3),
  ];
  const moved = new Map([
    ['a', 'x'],
    ['b', 'y'],
  ]);
  const result = remapOutbox(entries, { serverId: 'old', userId: 'sam' }, moved, account);
  expect(result.map((it) => `${it.serverId}/${it.userId}/${it.itemId} ${it.at}`)).toEqual([
    'new/sam2/x 9',
    'old/kim/a 7',
    'new/sam2/y 3',
  ]);
});
