import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { type Account, startServer } from '../../../tests/unit/server';
import { startTimber } from '../../../tests/unit/timber';
import { connectExtensions } from '../host';
import { extensionsState, getExtension, removeExtension, setEnabled, setGrant, setPhoneTab } from '../store';
import { chosenGrants, install } from './install';
import { loadManifest } from './loadManifest';
import { pendingUpdatesOf, useExtensionUpdates } from './pending';
import { confirmInstallRequest, requestInstall, useInstallRequest } from './request';
import { checkForUpdates } from './updates';

let den: Awaited<ReturnType<typeof startServer>>;
let timber: Awaited<ReturnType<typeof startTimber>>;
let family: Account;
let admin: Account;
const toasts: string[] = [];

beforeAll(async () => {
  [den, timber] = await Promise.all([startServer(), startTimber()]);
  [family, admin] = await Promise.all([den.account('family'), den.account('admin')]);
  connectExtensions({ toast: (text) => toasts.push(text), openConsent: () => {} });
});
afterAll(() => Promise.all([den.close(), timber.close()]));
beforeEach(async () => {
  await timber.reset();
  useSessionStore.getState().signIn(family);
  for (const { manifest } of extensionsState().list) removeExtension(manifest.id);
  toasts.length = 0;
});

const ids = () => extensionsState().list.map(({ manifest }) => manifest.id);
const entries = () => useInstallRequest.getState().entries;
const installAll = () => confirmInstallRequest((candidate) => install(candidate, chosenGrants(candidate)));
async function add(...addresses: string[]) {
  await requestInstall(addresses);
  return installAll();
}

test('what is at the typed addresses is installed, and fits the user’s libraries', async () => {
  const outcome = await add(timber.url, ` ${timber.url}/noticeboard `, timber.url, '');
  expect(outcome).toEqual({ kind: 'done', names: ['Driftwood', 'Noticeboard'] });
  expect(ids()).toEqual(['driftwood', 'noticeboard']);
  expect(getExtension('noticeboard')?.manifestUrl).toBe(
    `${timber.url}/noticeboard/.well-known/quorvane-extension.json`,
  );
  expect(extensionsState().auto.driftwood).toEqual({ shelf: 'films' });
});

test('a server that stalls keeps nobody waiting for long', async () => {
  await requestInstall([timber.url]);
  await den.fail({ path: '/(Users/Me|UserViews)$', stall: true, times: 9 });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  void installAll();
  await vi.advanceTimersByTimeAsync(8000);
  await vi.waitFor(() => expect(useInstallRequest.getState().installing).toBe(false));
  vi.useRealTimers();
  await den.heal();
  expect(extensionsState().options.driftwood).toHaveProperty('shelf');
});

test('an address without an extension says why', async () => {
  await timber.update('driftwood', { name: '' });
  await requestInstall([timber.url, `${timber.url}/nowhere`, 'http://']);
  expect(entries().map(({ error }) => error)).toEqual([
    'The manifest is not valid: name: Must have at least 1 characters',
    'The extension answered with error 404.',
    'Enter an address, for example http://192.0.2.10:3000.',
  ]);
  expect(await installAll()).toEqual({ kind: 'none' });
});

test('after a failure a second press goes on with the one that failed', async () => {
  await requestInstall([timber.url, `${timber.url}/noticeboard`]);
  const broken = await confirmInstallRequest(async (candidate) => {
    if (candidate.manifest.id === 'noticeboard') throw new Error('No room.');
    await install(candidate, chosenGrants(candidate));
  });
  expect(broken).toMatchObject({
    kind: 'partial',
    message: 'Driftwood is on. Noticeboard could not be added: No room.',
  });
  expect(await installAll()).toEqual({ kind: 'done', names: ['Noticeboard'] });
});

test('an update keeps what the user chose; what it asks for anew is off', async () => {
  await add(`${timber.url}/noticeboard`);
  setPhoneTab('noticeboard', '(music)');
  setEnabled('noticeboard', false);
  await timber.update('noticeboard', { permissions: ['itemPath', 'jellyfinToken'] });
  await add(`${timber.url}/noticeboard`);
  expect(getExtension('noticeboard')).toMatchObject({
    enabled: true,
    phoneTab: '(music)',
    grants: { itemPath: true, jellyfinToken: false },
  });
});

test('who signs in meanwhile gets nothing of it', async () => {
  await requestInstall([timber.url, `${timber.url}/noticeboard`]);
  const installing = installAll();
  useSessionStore.getState().signIn(admin);
  expect(await installing).toEqual({ kind: 'none' });
  expect(ids()).toEqual([]);
  expect(entries()).toEqual([]);
  // The list of choices came for the one who has gone.
  expect(extensionsState().options).toEqual({});
});

const waiting = () => pendingUpdatesOf(useExtensionUpdates.getState(), extensionsState().account);

test('an update without new wishes is put in place silently, others wait for consent', async () => {
  await add(timber.url, `${timber.url}/noticeboard`);
  setEnabled('driftwood', false);
  await timber.update('driftwood', { description: 'New words.' });
  await timber.update('noticeboard', { version: '2', permissions: ['jellyfinToken'] });
  await checkForUpdates();
  await checkForUpdates();
  expect(getExtension('driftwood')?.manifest.description).toBe('New words.');
  // While it is off it isn't asked for the choices of its settings.
  expect(await timber.requests(/shelves$/)).toHaveLength(1);
  expect(getExtension('noticeboard')?.manifest.version).toBe('1.0');
  expect(waiting()).toEqual({ noticeboard: '2' });
  expect(toasts).toEqual(['Noticeboard has an update that needs your OK. See Settings, Extensions.']);

  await add(`${timber.url}/noticeboard`);
  expect(getExtension('noticeboard')?.manifest.version).toBe('2');
  expect(waiting()).toEqual({});
});

test.each<[string, 'driftwood' | 'noticeboard', boolean]>([
  ['with a secret or the token, an extension moves to another server only with consent', 'driftwood', false],
  ['without either it just moves', 'noticeboard', true],
])('%s', async (_, id, isMoved) => {
  await add(id === 'driftwood' ? timber.url : `${timber.url}/noticeboard`);
  setGrant(id, 'jellyfinToken', true);
  await timber.update(id, { baseUrl: 'http://elsewhere.local/' });
  await checkForUpdates();
  expect(getExtension(id)?.manifest.baseUrl === 'http://elsewhere.local/').toBe(isMoved);
  expect(Object.hasOwn(waiting(), id)).toBe(!isMoved);
});

test('an extension that stalls doesn’t keep the others from their updates', async () => {
  await add(timber.url, `${timber.url}/noticeboard`);
  await timber.update('noticeboard', { description: 'New words.' });
  await timber.fail({ path: '^/quorvane-extension.json$', stall: true });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  const checking = checkForUpdates();
  await vi.advanceTimersByTimeAsync(8000);
  await checking;
  vi.useRealTimers();
  expect(getExtension('noticeboard')?.manifest.description).toBe('New words.');
});

test('a manifest of another extension changes nothing', async () => {
  await add(timber.url);
  await timber.update('driftwood', { id: 'other' });
  await checkForUpdates();
  expect(ids()).toEqual(['driftwood']);
  expect((await loadManifest(timber.url)).installed).toBeUndefined();
});
