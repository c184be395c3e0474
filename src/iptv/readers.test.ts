import { expect, test } from 'vitest';
import { channelsLines, readChannels } from './channelsFile';
import { migrateGuide, migrateLists, migrateProviders } from './readers';

/** As it comes from a text: "__proto__" is a key there. */
const stored = (text: string) => JSON.parse(text);

test('damaged providers are left out, the others stay in their order', () => {
  const read = migrateProviders(
    stored(`{
      "order": ["b", "gone", "b", 7], "startWith": "x",
      "providers": {
        "a": {"kind": "m3u", "hasGuide": "true", "sharedBy": {"userId": "u"}, "createdAt": "1"},
        "b": {"kind": "xtream", "server": "http://b", "name": "B", "sharedBy": {}},
        "x": {"kind": "xtream"}, "y": {"kind": "other"}, "z": null,
        "__proto__": {"kind": "m3u"}
      }}`),
  );
  expect(read).toMatchObject({ order: ['b', 'a', '__proto__'], startWith: null });
  expect(read.providers.a).toMatchObject({
    name: 'Playlist',
    hasGuide: false,
    createdAt: 0,
    sharedBy: { name: 'an admin' },
  });
  expect(read.providers.b).toMatchObject({ hasGuide: true, refreshedAt: null });
  expect(read.providers.b).not.toHaveProperty('sharedBy');
  expect(read.providers.constructor).toBeUndefined();
  for (const value of [null, [], 'x', { providers: [] }]) expect(migrateProviders(value).order).toEqual([]);
});

test('damaged lists and guides lose what is damaged', () => {
  const lists = migrateLists({
    favourites: ['a', 7, 'a', 'b'],
    recents: [{ id: 'c', at: 1 }, { id: 'd' }, null],
    snaps: { a: { name: 'A', number: 'x' }, b: { group: 'no name' }, z: { name: 'in no list' } },
  });
  expect(lists.favourites).toEqual(['a', 'b']);
  expect(lists.recents).toEqual([{ id: 'c', at: 1 }]);
  expect({ ...lists.snaps }).toEqual({ a: { id: 'a', name: 'A', group: '' } });

  const channels = {
    a: [
      { start: 1, stop: 2, title: 'A' },
      { start: 1, stop: 2 },
    ],
    b: 'x',
  };
  expect({ ...migrateGuide({ schemaVersion: 1, from: 1, channels })?.channels }).toEqual({
    a: [{ start: 1, stop: 2, title: 'A' }],
  });
  expect([migrateGuide({ channels }), migrateGuide({ schemaVersion: 2, channels })]).toEqual([null, null]);
});

test('a long channel list is written and read in pieces, as one JSON text', async () => {
  const begun: number[] = [];
  const read = (text: string, piece = text.length) =>
    readChannels(
      (async function* () {
        for (let at = 0; at < text.length; at += piece) yield text.slice(at, at + piece);
      })(),
      'p',
      ({ length }) => begun.push(length),
    );
  const channels = Array.from({ length: 1300 }, (_, n) => ({ id: `${n}`, name: `a\n],"${n}`, group: '' }));
  const lines = [...channelsLines('p', channels)];
  const text = lines.join('');
  expect(lines).toHaveLength(5);
  expect(JSON.parse(text)).toMatchObject({ schemaVersion: 1, providerId: 'p', channels });
  expect((await read(text, 1013))?.live).toEqual(channels);
  expect(begun).toEqual([500]);

  const damaged = [
    { id: '1', name: 'A' },
    { id: 2, name: 'B' },
  ] as typeof channels;
  expect(await read([...channelsLines('p', damaged)].join(''))).toEqual({
    live: [{ id: '1', name: 'A', group: '' }],
    vod: null,
    savedAt: expect.any(Number),
  });
  const others = [
    text.replace('"schemaVersion":1', '"schemaVersion":2'),
    [...channelsLines('q', channels)].join(''),
    [...channelsLines('p', [])].join(''),
  ];
  for (const useless of [text.slice(0, -1), text.slice(0, -9), '', '{}', ...others])
    expect(await read(useless)).toBeNull();
});
