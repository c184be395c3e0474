import { expect, test } from 'vitest';
import { savedCollection, savedRecord } from '../../tests/unit/downloads';
import type { DownloadRecord, ExtensionSource } from './records';
import { changedParts, currentText, legacyText, loadSnapshots, withChanges, withOwners } from './snapshots';

const source: ExtensionSource = {
  kind: 'extension',
  extId: 'e',
  mediaId: 'm',
  account: 'den.sam',
  download: 'https://e.lan/d',
  title: 'Talk',
};
const film = savedRecord({ Id: 'f1', Name: 'Tide' });
const talk = savedRecord({ Id: 'ext:e:m' }, { source, dir: 'downloads/ext-1' });
const byId = (...records: DownloadRecord[]) => Object.fromEntries(records.map((it) => [it.itemId, it]));
const load = (...records: object[]) =>
  loadSnapshots(undefined, JSON.stringify({ schemaVersion: 3, records: { ...records } }));

test('what is saved comes back, extension media from the current form only', () => {
  const records = byId(film, talk);
  const collections = {
    p: savedCollection({ Id: 'p' }, ['f1', 'ext:e:m']),
    q: savedCollection({ Id: 'q' }, ['ext:e:m']),
  };
  const [legacy, current] = [legacyText(records, collections), currentText(records, collections)];
  expect(JSON.parse(current)).toEqual({ schemaVersion: 3, records, collections });
  const { source: _, ...plain } = film;
  expect(JSON.parse(legacy)).toEqual({
    schemaVersion: 2,
    records: { f1: { ...plain, schemaVersion: 2 } },
    collections: { p: { ...collections.p, itemIds: ['f1'] } },
  });
  expect(loadSnapshots(undefined, current)).toEqual({ records, collections, damaged: false });
  expect(loadSnapshots(undefined, undefined)).toEqual({ records: {}, collections: {}, damaged: true });

  // An older version has run since: it removed one film and added another.
  const older = legacyText(byId(savedRecord({ Id: 'f2' })), {});
  expect(Object.keys(loadSnapshots(older, current).records)).toEqual(['f2', 'ext:e:m']);
});

test.each([
  ['whole', (text: string) => text, false],
  ['cut off', (text: string) => text.slice(0, -9), true],
  ['of a newer version', (text: string) => text.replace('"schemaVersion":3', '"schemaVersion":4'), true],
])(
  'where no extension has media, a current text that is %s takes nothing from the older one',
  (_, change, damaged) => {
    const records = byId(film);
    const current = change(currentText(records, {}));
    expect(loadSnapshots(legacyText(records, {}), current)).toEqual({ records, collections: {}, damaged });
  },
);

test("a collection that doesn't say who saved it is theirs who saved its titles", () => {
  const collections = { p: savedCollection({ Id: 'p' }, ['f1'], { userId: '' }) };
  const records = byId({ ...film, userId: 'mara' });
  expect(withOwners({ records, collections, damaged: false }).collections.p?.userId).toBe('mara');
});

test('what changed since the list was written is taken in', () => {
  const before = { records: byId(film, talk), collections: {}, damaged: false };
  const collections = { p: savedCollection({ Id: 'p' }, ['f2']) };
  const now = {
    records: byId({ ...film, order: 7 }, savedRecord({ Id: 'f2' })),
    collections,
    damaged: false,
  };
  const changes = changedParts(before, now).map(([name, text]): [string, unknown] => [
    name,
    JSON.parse(text),
  ]);
  expect(changes).toHaveLength(4);
  expect(withChanges(before, changes)).toEqual(now);
  expect(withChanges(before, [['record f1', { state: 'odd' }]])).toEqual({ ...before, damaged: true });
});

test('what was under way waits for its turn, and a preparing one for its next poll', () => {
  const prepare = { since: 5, progress: 0.5 };
  const records = byId(
    { ...film, state: 'downloading', speed: 9, progressAt: 7 },
    { ...talk, state: 'preparing', retryAt: null, prepare },
  );
  const loaded = loadSnapshots(undefined, currentText(records, {})).records;
  expect(loaded.f1).toMatchObject({ state: 'queued', speed: 0, progressAt: null });
  expect(loaded['ext:e:m']).toMatchObject({ state: 'preparing', retryAt: 0, prepare });
});

test('a damaged record takes no other along, and damaged fields the value of a new one', () => {
  const odd = {
    ...film,
    itemId: 'odd',
    state: 'lost',
    images: null,
    subtitles: 'x',
    group: 3,
    bytesDone: -1,
    mediaFile: '../x',
  };
  const { records, damaged } = load(odd, { itemId: 'no' }, { ...film, dir: 'downloads/../..' }, film);
  expect([Object.keys(records), damaged]).toEqual([['odd', 'f1'], true]);
  expect(records.odd).toMatchObject({
    state: 'failed',
    images: {},
    subtitles: [],
    bytesDone: 0,
    mediaFile: '',
    group: { id: 'odd', name: 'Tide', type: 'Single' },
  });
  const { records: gone, damaged: isDamaged } = load({ ...film, state: 'cancelled' });
  expect([gone, isDamaged]).toEqual([{}, false]);
});

test.each([
  ['no JSON', '{"schema'],
  ['a later version', '{"schemaVersion":4,"records":{}}'],
  ['a text', '"x"'],
])('%s is kept apart from "nothing there"', (_case, text) => {
  expect(loadSnapshots(text, undefined)).toMatchObject({ records: {}, damaged: true });
  expect(loadSnapshots(text, currentText(byId(film), {}))).toMatchObject({
    records: byId(film),
    damaged: true,
  });
});

test('the list of the first version', () => {
  const entry = (itemId: string, more: object) => ({
    schemaVersion: 1,
    itemId,
    serverId: 'den',
    state: 'done',
    ...more,
  });
  const { records } = loadSnapshots(
    JSON.stringify([
      entry('a', {
        title: 'Tide',
        localPath: 'file:///data/downloads/a/media.mp4',
        createdAt: '2024-01-01T00:00:00Z',
      }),
      entry('b', { localPath: '/data/films/loose.mp4', state: 'downloading' }),
      entry('c', { localPath: '/data/downloads/c/' }),
      entry('d', { localPath: '/data/downloads/movie.mp4' }),
    ]),
    undefined,
  );
  const facts = Object.values(records).map((it) => [
    it.dir,
    it.mediaFile,
    it.state,
    it.error,
    it.completedAt,
  ]);
  expect(facts).toEqual([
    ['downloads/a', 'media.mp4', 'completed', null, Date.UTC(2024, 0)],
    ['downloads/b', 'loose.mp4', 'queued', null, null],
    ['downloads/c', '', 'failed', 'Download again', null],
    ['downloads', 'movie.mp4', 'completed', null, null],
  ]);
});
