import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import type { CustomPrefs } from '@/api/prefs';
import { setCustomPrefs } from '@/api/prefs';
import { type Account, startServer } from '../../../tests/unit/server';
import { startTimber } from '../../../tests/unit/timber';
import type { ExtensionManifest } from '../format/manifest';
import { connectExtensions } from '../host';
import { chosenGrants, install } from '../install/install';
import { loadManifest } from '../install/loadManifest';
import {
  cancelInstallRequest,
  confirmInstallRequest,
  installFromAccount,
  useInstallRequest,
} from '../install/request';
import type { InstalledExtension } from '../records';
import { extensionsState, getExtension, removeExtension, setEnabled, setValue } from '../store';
import {
  applyUpdates,
  type ExtensionOffer,
  type LocalExtensions,
  localBlob,
  mergeBlobs,
  observe,
  planApply,
} from './merge';
import { decodeExtBlob, EMPTY_EXT_META, extBlobText, withExtBlob } from './records';
import { startExtensionSync } from './runner';

// Two devices without a network between them

const manifest = (id: string): ExtensionManifest => ({
  schemaVersion: 1,
  id,
  name: id,
  version: '1',
  baseUrl: 'http://ext.local',
  permissions: ['network'],
  contributes: {
    settings: [
      { key: 'name', label: 'Name', type: 'text' },
      { key: 'key', label: 'Key', type: 'text', secret: true },
    ],
  },
});
const installed = (id: string, more: Partial<InstalledExtension> = {}): InstalledExtension => ({
  manifestUrl: `http://ext.local/${id}.json`,
  manifest: manifest(id),
  enabled: true,
  grants: { itemPath: false, jellyfinToken: false, playback: false, downloads: false },
  installedAt: 1,
  ...more,
});

/** Nothing but the rules, and what the device notes for its next look. */
class Device {
  local: LocalExtensions = { list: [], values: {}, skip: {} };
  meta = EMPTY_EXT_META;
  offers: ExtensionOffer[] = [];

  has = (...list: InstalledExtension[]) => {
    this.local = { ...this.local, list };
  };
  sync(prefs: CustomPrefs, now: number): CustomPrefs {
    const meta = observe(this.meta, this.local, now);
    const merged = mergeBlobs(localBlob(meta, this.local), decodeExtBlob(prefs), now);
    const plan = planApply(this.local, merged, meta);
    const list = this.local.list.filter((one) => !plan.remove.includes(one.manifest.id));
    this.local = applyUpdates({ ...this.local, list }, plan);
    this.meta = plan.meta;
    this.offers = plan.offer;
    return withExtBlob(prefs, extBlobText(merged) ?? '');
  }
  get ids() {
    return this.local.list.map((one) => `${one.manifest.id}${one.enabled ? '' : ' off'}`);
  }
}

test('the last change on any device wins, removals too, and secrets stay where they are', () => {
  const phone = new Device();
  const tablet = new Device();
  phone.has(installed('a'), installed('b'));
  phone.local = { ...phone.local, values: { a: { name: 'Ann', key: '•' } } };
  let server = phone.sync({ theme: 'dark' }, 100);
  expect(JSON.stringify(server)).not.toMatch(/•|\\u2022/);

  tablet.has(installed('a', { enabled: false }), installed('c'));
  tablet.local = { ...tablet.local, values: { a: { name: 'old', key: '•' } } };
  server = tablet.sync(server, 200);
  // On its first look a device takes what the server has, and adds what that lacks.
  expect(tablet.ids).toEqual(['a', 'c']);
  expect(tablet.local.values).toEqual({ a: { name: 'Ann', key: '•' } });
  expect(tablet.offers.map(({ id }) => id)).toEqual(['b']);

  tablet.has(installed('a', { enabled: false }));
  server = tablet.sync(server, 300);
  phone.has(installed('b'), installed('a'), installed('c'));
  server = phone.sync(server, 301);
  expect(phone.ids).toEqual(['b', 'a off', 'c']);
  server = tablet.sync(server, 400);
  expect(tablet.offers.map(({ id }) => id)).toEqual(['b', 'c']);
  expect(server.theme).toBe('dark');
});

test('a device that hears late of a removal removes it, too', () => {
  const phone = new Device();
  const tablet = new Device();
  for (const device of [phone, tablet]) device.has(installed('a'));
  let server = phone.sync({}, 100);
  server = tablet.sync(server, 110);
  phone.has();
  server = phone.sync(server, 200);
  tablet.sync(server, 300);
  expect(tablet.ids).toEqual([]);
});

test.each([
  ['half of it', { 'ext.parts': '2', 'ext.0': '{}' }, undefined],
  ['no version', { 'ext.parts': '1', 'ext.0': '{}' }, undefined],
  [
    'a later version, with one address that is none',
    {
      'ext.parts': '1',
      'ext.0': JSON.stringify({
        schemaVersion: 2,
        extensions: {
          a: { at: 1, val: { manifestUrl: 'http://x/a b' } },
          b: { at: 1, val: { manifestUrl: 'http://x/b', settings: { k: '•', l: 5, m: 'x' } } },
          c: { at: 2, del: true },
        },
      }),
    },
    { b: { m: 'x' }, c: undefined },
  ],
])('the server’s record is read with care: %s', (_, prefs, settings) => {
  const blob = decodeExtBlob(prefs);
  const found = blob && Object.entries(blob.extensions).map(([id, { val }]) => [id, val?.settings]);
  expect(found ? Object.fromEntries(found) : undefined).toEqual(settings);
});

// This device and a server

let den: Awaited<ReturnType<typeof startServer>>;
let timber: Awaited<ReturnType<typeof startTimber>>;
let family: Account;
let admin: Account;
beforeAll(async () => {
  [den, timber] = await Promise.all([startServer(), startTimber()]);
  [family, admin] = await Promise.all([den.account('family'), den.account('admin')]);
  connectExtensions({ toast: () => {}, openConsent: () => {} });
});
afterAll(() => Promise.all([den.close(), timber.close()]));

const PREFS = ['quorvane-extensions', 'quorvane'] as const;
const onServer = async (account: Account) => {
  let found: CustomPrefs = {};
  await setCustomPrefs(account.api, account.userId, ...PREFS, (prefs) => {
    found = prefs;
    return prefs;
  });
  return decodeExtBlob(found)?.extensions ?? {};
};

test('a second device of the account is offered what the first one has, and nobody else is', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  useSessionStore.getState().signIn(family);
  startExtensionSync((offers) => {
    void installFromAccount(offers);
    return true;
  });
  const candidate = await loadManifest(timber.url);
  await install(candidate, { ...chosenGrants(candidate), playback: false });
  setValue('driftwood', { key: 'name', type: 'text' }, 'Ann');
  setValue('driftwood', { key: 'key', type: 'text', secret: true }, 'hunter2');
  await vi.advanceTimersByTimeAsync(3100);
  await vi.waitFor(async () =>
    expect((await onServer(family)).driftwood?.val).toMatchObject({ settings: { name: 'Ann' } }),
  );

  useSessionStore.getState().signIn(admin);
  await vi.advanceTimersByTimeAsync(3100);
  expect(Object.keys(await onServer(admin))).toEqual([]);
  expect(extensionsState().list).toEqual([]);

  // The same user on a device that has nothing yet.
  const key = `extensions.sync.${family.serverId}.${family.userId}`;
  useSessionStore.getState().signIn(family);
  removeExtension('driftwood');
  const { storage } = await import('@/accounts/stores');
  storage.remove(key);
  useSessionStore.getState().signIn(admin);
  storage.remove(key);
  useSessionStore.getState().signIn(family);
  await vi.waitFor(() =>
    expect(useInstallRequest.getState()).toMatchObject({ source: 'account', loading: false }),
  );
  await confirmInstallRequest((one) => install(one, chosenGrants(one)));
  cancelInstallRequest();
  expect(getExtension('driftwood')).toMatchObject({ enabled: true, grants: { playback: false } });
  expect(extensionsState().values.driftwood).toEqual({ name: 'Ann' });

  // Taken over as it was, it is no change. Switched off, it is one.
  const before = (await onServer(family)).driftwood?.at;
  await vi.advanceTimersByTimeAsync(3100);
  expect((await onServer(family)).driftwood?.at).toBe(before);
  setEnabled('driftwood', false);
  await vi.advanceTimersByTimeAsync(3100);
  await vi.waitFor(async () => expect((await onServer(family)).driftwood?.val?.enabled).toBe(false));
  vi.useRealTimers();
});
