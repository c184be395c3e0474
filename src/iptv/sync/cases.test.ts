import { expect, test } from 'vitest';
import { SyncedDevice, type SyncServer } from '../../../tests/unit/syncedDevice';
import { ALL_PROVIDERS, dictionary } from '../records';
import { toggleVodFavourite } from '../vod/lists';
import type { SyncBlob } from './records';
import { blobText, codec, decodeBlob, isWritten, migrateBlob } from './text';

const LOGIN = { username: 'me', password: 'secret' };

function family(...names: string[]) {
  const clock = { now: 1.7e12 };
  const server: SyncServer = { prefs: {} };
  const devices = names.map((name) => new SyncedDevice(name, () => ++clock.now));
  const syncAll = () => {
    for (let round = 0; round < 3; round++) for (const device of devices) device.sync(server);
  };
  return { clock, server, devices: devices as [SyncedDevice, SyncedDevice, SyncedDevice], syncAll };
}
const idsOf = (device: SyncedDevice) => device.local.providers.order;
const heartsOf = (device: SyncedDevice, id: string) => device.local.lists[id]?.favourites;

test('a login added on two devices becomes one provider that has what either had, also from a third device', () => {
  const { devices, syncAll, server } = family('phone', 'tv', 'tablet');
  const [phone, tv, tablet] = devices;
  phone.add('old', LOGIN, { server: 'http://TV.example' });
  phone.heart('old', '1');
  tv.add('twin', LOGIN, { server: 'http://tv.example' });
  tv.heart('twin', '2');
  tv.providers({ startWith: 'twin' });
  const film = { kind: 'film', id: 'f', name: 'Film' } as const;
  const films = toggleVodFavourite(
    tv.local.vod.twin ?? { schemaVersion: 1, favourites: [], positions: {} },
    film,
    1,
  );
  tv.local = { ...tv.local, vod: dictionary({ twin: films }) };
  tv.sync(server);
  tablet.sync(server);
  phone.sync(server);
  tablet.heart('twin', '3');
  syncAll();
  for (const device of devices) {
    expect(idsOf(device)).toEqual(['old']);
    expect(heartsOf(device, 'old')).toEqual(['3', '2', '1']);
    expect(device.local.providers.startWith).toBe('old');
  }
  expect(tv.local.vod.old?.favourites).toMatchObject([film]);
});

test('a device restored without its logins leaves the others theirs, and gets its own back', () => {
  const { devices, syncAll, server } = family('phone', 'tv');
  const [phone, tv] = devices;
  phone.add('p', LOGIN);
  syncAll();
  phone.add('new', { playlistUrl: 'http://tv/list' }, { kind: 'm3u' });
  phone.add('p', { ...LOGIN, password: 'other' }, { name: 'Renamed' });
  phone.loseLogins();
  phone.sync(server);
  expect(phone.local.secrets.p).toEqual(LOGIN);
  // Nobody else knows this one: it waits for its login where it is.
  expect(idsOf(phone)).toEqual(['p', 'new']);
  syncAll();
  expect(tv.local.secrets.p).toEqual(LOGIN);
  phone.add('new', { playlistUrl: 'http://tv/list' }, { kind: 'm3u' });
  syncAll();
  expect(idsOf(tv)).toEqual(['p', 'new']);
});

test('a device that hasn’t got a shared provider yet takes the choice to start with it from nobody', () => {
  const { devices, syncAll, server } = family('phone', 'tv');
  const [phone, tv] = devices;
  const share = (device: SyncedDevice) =>
    device.add('sh_1', LOGIN, { sharedBy: { userId: 'boss', name: 'Boss' } });
  phone.add('p', LOGIN);
  share(phone);
  phone.heart('sh_1', '7');
  for (const choice of ['sh_1', ALL_PROVIDERS]) {
    phone.providers({ startWith: choice });
    phone.sync(server);
    tv.sync(server);
    expect(tv.local.providers.startWith).toBeNull();
    syncAll();
    expect(phone.local.providers.startWith).toBe(choice);
  }
  expect(codec.decode(server.prefs)).not.toContain('boss');
  share(tv);
  syncAll();
  expect(tv.local.providers.startWith).toBe(ALL_PROVIDERS);
  expect(heartsOf(tv, 'sh_1')).toEqual(['7']);
});

test('a provider added elsewhere doesn’t undo an order', () => {
  const { devices, syncAll } = family('phone', 'tv');
  const [phone, tv] = devices;
  for (const id of ['a', 'b', 'd']) phone.add(id, { ...LOGIN, username: id }, { name: 'TV ' });
  syncAll();
  phone.providers({ order: ['d', 'b', 'a'] });
  tv.add('c', { ...LOGIN, username: 'c' }, { name: 'tv' });
  tv.remove('a');
  syncAll();
  for (const device of devices)
    expect(device.shown.map(({ id, name }) => `${id} ${name}`)).toEqual(['d TV 3', 'b TV 2', 'c tv']);
});

test('a full list that loses its oldest entry takes it from no other device', () => {
  const { devices, syncAll, clock } = family('phone', 'tv');
  const [phone, tv] = devices;
  phone.add('p', LOGIN);
  syncAll();
  const watch = (device: SyncedDevice, ids: string[]) => {
    const known = device.local.lists.p?.recents ?? [];
    const recents = [...ids.map((id) => ({ id, at: ++clock.now })).reverse(), ...known].slice(0, 30);
    const lists = { schemaVersion: 2, favourites: [], snaps: {}, ...device.local.lists.p, recents };
    device.local = { ...device.local, lists: dictionary({ p: lists }) };
    device.look();
  };
  watch(phone, ['old', ...Array.from({ length: 28 }, (_, at) => String(at))]);
  syncAll();
  watch(tv, ['old']);
  watch(phone, ['x', 'y']);
  syncAll();
  for (const device of devices) expect(device.local.lists.p?.recents.map(({ id }) => id)).toContain('old');
});

test('a record that is too long leaves out what the devices can do without, and isn’t written twice', () => {
  const { devices, server } = family('phone');
  const [phone] = devices;
  phone.add('p', LOGIN);
  phone.heart('p', '1');
  phone.watch('p', 'f', 100);
  phone.sync(server);
  const blob = decodeBlob(codec.decode(server.prefs)) as SyncBlob;
  const lessThan = (text: string) =>
    migrateBlob(JSON.parse(blobText(blob, null, text.length - 1) ?? '')) as SyncBlob;
  const shorter = lessThan(JSON.stringify(blob));
  expect([shorter.positions, shorter.favourites]).toEqual([{}, blob.favourites]);
  const shortest = lessThan(JSON.stringify(shorter));
  expect(shortest.favourites).toEqual({ p: { 1: { at: expect.any(Number) } } });
  for (const written of [blob, shorter, shortest]) expect(isWritten(blob, written)).toBe(true);
  expect(isWritten(blob, { ...blob, positions: {} })).toBe(false);
  expect(blobText(blob, shortest, 10)).toBeNull();
});

test('what doesn’t read is left out, and no id leads to another folder', () => {
  const good = { at: 5, val: { kind: 'xtream', server: 'http://tv', createdAt: 1, secrets: LOGIN } };
  const list = { 1: { at: 1, val: { name: 'One' } }, 2: { at: 2, val: 'damaged' }, 3: { at: 'never' } };
  const providers = { '..': good, 'a/b': good, p: good, gone: { at: 1, del: true }, bare: { at: 1 } };
  const noLogin = { at: 5, val: { ...good.val, secrets: { username: 'me' } } };
  const blob = migrateBlob({
    schemaVersion: 7,
    providers: { ...providers, noLogin },
    settings: { at: 3, order: ['..', 'p', 4], startWith: 'sh_1' },
    favourites: { p: list, gone: list, '../x': list, sh_1: list },
  });
  expect(Object.keys(blob?.providers ?? {})).toEqual(['p', 'gone']);
  expect(blob?.settings).toEqual({ at: 3, order: ['p'], startAt: 3, startWith: 'sh_1' });
  expect(Object.keys(blob?.favourites ?? {})).toEqual(['p', 'sh_1']);
  expect(blob?.favourites.p).toEqual({
    1: { at: 1, val: { id: '1', name: 'One', group: '' } },
    2: { at: 2 },
  });
  for (const text of ['{', '5', '{"schemaVersion":0}']) expect(decodeBlob(text)).toBeNull();
});
