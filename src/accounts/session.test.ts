import { renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Key } from './keys';

const kept = vi.hoisted(() => ({
  values: new Map<string, string>(),
  refuses: '',
  /** So many more, and the app is gone. */
  writes: Infinity,
}));
const write = vi.hoisted(() => (change: () => void) => {
  kept.writes -= 1;
  if (kept.writes >= 0) change();
});
vi.mock('@/platform/kv', () => ({
  openStore: (name: string) => ({
    getString: (key: string) => kept.values.get(`${name}/${key}`),
    set(key: string, value: string) {
      if (key === kept.refuses) throw new Error('The device is full');
      write(() => kept.values.set(`${name}/${key}`, value));
    },
    remove: (key: string) => write(() => kept.values.delete(`${name}/${key}`)),
    getAllKeys: () =>
      [...kept.values.keys()].filter((key) => key.startsWith(name)).map((key) => key.slice(name.length + 1)),
  }),
}));
vi.mock('@/platform/secure', () => ({
  getItem: (key: string) => kept.values.get(`secure/${key}`) ?? null,
  setItem: (key: string, value: string) => write(() => kept.values.set(`secure/${key}`, value)),
  deleteItem: (key: string) => write(() => kept.values.delete(`secure/${key}`)),
}));

/** The app starts again: what its stores hold is all that is left. */
async function start() {
  vi.resetModules();
  const module = await import('./session');
  const { tokenOf } = await import('./keys');
  const store = module.useSessionStore.getState;
  const token = () => tokenOf(store().session?.key as Key);
  return { ...module, store, token };
}

beforeEach(() => {
  vi.useFakeTimers();
  kept.values.clear();
  kept.refuses = '';
});
afterEach(() => {
  vi.useRealTimers();
});

const HOME = 'http://den:8096';
const AWAY = 'https://den.example.org';
const account = (userId: string, serverId = 'den') => ({
  serverUrl: HOME,
  serverId,
  serverName: 'Den',
  serverVersion: '10.11.11',
  userId,
  userName: userId,
  userImageTag: null,
  token: `secret-${userId}`,
});

test('a sign-in lasts, under the saved spelling of the server, with the token in the secure store only', async () => {
  const first = await start();
  first.store().signIn(account('mara'));
  first.store().signIn(account('kim', 'D-EN'));
  const { store, token } = await start();
  const { key, ...session } = store().session ?? {};
  expect({ ...session, token: token() }).toEqual(account('kim'));
  expect(store().accounts.servers).toHaveLength(1);
  const plain = [...kept.values].filter(([key]) => !key.startsWith('secure/'));
  expect(plain.map(([key]) => key)).toEqual(['quorvane/accounts', 'quorvane/session.active']);
  expect(JSON.stringify(plain)).not.toContain('secret');
});

test('a sign-out forgets the account and falls back to the next one', async () => {
  const { store } = await start();
  store().signIn(account('mara'));
  store().signIn(account('kim'));
  kept.values.set('quorvane-query-cache/rq.den.kim', 'films');
  store().signOut();
  kept.values.set('quorvane-query-cache/rq.den.kim', 'films saved by a late write');
  expect(store().session?.userId).toBe('mara');
  vi.runAllTimers();
  expect([...kept.values].filter(([key, value]) => /kim/.test(key + value))).toEqual([]);
  store().signOut();
  expect(store().session).toBeNull();
  expect(store().accounts).toMatchObject({ active: null, servers: [{ users: [] }] });
  expect(kept.values.has('quorvane/session.active')).toBe(false);
});

test('an app that is closed while somebody signs in anew loses no account', async () => {
  const first = await start();
  for (const user of ['mara', 'kim']) first.store().signIn(account(user));
  first.store().guardAccounts('den');
  first.store().guardAccounts('den')();
  const { store } = await start();
  store().endSession();
  expect(store().session?.userId).toBe('mara');
  store().endSession();
  const last = await start();
  expect(last.store().session).toBeNull();
  const names = () => last.store().accounts.servers[0]?.users.map((user) => [user.userId, user.signIn]);
  expect(names()).toEqual([
    ['mara', 'needed'],
    ['kim', 'needed'],
  ]);
  last.store().signIn(account('kim'));
  expect(names()).toEqual([
    ['mara', 'needed'],
    ['kim', undefined],
  ]);
  last.store().signOut();
  expect(last.store().session).toBeNull();
});

const mara = { serverId: 'den', userId: 'mara' };
test.each<[string, (store: Awaited<ReturnType<typeof start>>['store']) => unknown, string[]]>([
  ['a sign-in', (store) => store().signIn(account('mara')), ['mara', 'kim']],
  ['a change of account', (store) => store().switchTo(mara), ['mara', 'kim']],
  ['a sign-out', (store) => store().signOut(), ['mara']],
  ["another user's sign-out", (store) => store().removeUser(mara), ['kim']],
  ['a session that its server ended', (store) => store().endSession(), ['mara']],
])('between any two writes of %s the app may end', async (_case, act, stay) => {
  for (let writes = 0; writes < 6; writes++) {
    kept.values.clear();
    const first = await start();
    for (const user of ['mara', 'kim']) first.store().signIn(account(user));
    kept.writes = writes;
    act(first.store);
    kept.writes = Infinity;
    const { store } = await start();
    expect(store().session).not.toBeNull();
    expect(store().accounts.servers[0]?.users.map(({ userId }) => userId)).toEqual(
      expect.arrayContaining(stay),
    );
  }
});

test('only an account with a token can be switched to', async () => {
  const { store, token, accessFor } = await start();
  store().signIn(account('mara'));
  store().signIn(account('kim'));
  const [mara, kim] = [
    { serverId: 'den', userId: 'mara' },
    { serverId: 'den', userId: 'kim' },
  ];
  expect(store().switchTo(mara)).toBe(true);
  expect(token()).toBe('secret-mara');
  kept.values.delete('secure/token.den.kim');
  const before = store();
  expect([store().switchTo(kim), store().switchTo(null), accessFor(kim)]).toEqual([false, false, null]);
  expect(store()).toBe(before);
  store().removeUser(kim);
  expect(store().session).toBe(before.session);
});

test('the session follows the address that answers, and leaves one that was removed', async () => {
  const { store } = await start();
  store().signIn(account('mara'));
  store().updateServer('den', { addresses: [HOME, AWAY].map((url) => ({ url, kind: 'external' })) });
  store().learnAddresses([{ serverId: 'den', url: 'http://stranger' }]);
  store().setServerUrl('den', 'http://stranger');
  expect(store().session?.serverUrl).toBe(HOME);
  store().setServerUrl('den', AWAY);
  expect(store().session?.serverUrl).toBe(AWAY);
  const settled = store();
  store().setServerUrl('den', AWAY);
  expect(store()).toBe(settled);
  store().updateServer('den', { name: 'Attic', addresses: [{ url: HOME, kind: 'internal' }] });
  expect(store().session).toMatchObject({ serverUrl: HOME, serverName: 'Attic' });
  store().updateServer('den', { addresses: [] });
  expect(store().session?.serverUrl).toBe(HOME);
});

test('removing a server removes its accounts, tokens and caches', async () => {
  const { store } = await start();
  store().signIn(account('ben', 'barn'));
  store().signIn(account('mara'));
  store().removeServer('den');
  expect(store().session?.userId).toBe('ben');
  expect([...kept.values.keys()].filter((key) => key.includes('mara'))).toEqual([]);
});

test('a store that refuses the write leaves everything as it was', async () => {
  const { store } = await start();
  store().signIn(account('mara'));
  kept.refuses = 'accounts';
  expect(() => store().signIn(account('kim'))).toThrow('full');
  expect(store().session?.userId).toBe('mara');
  expect((await start()).store().session?.userId).toBe('mara');
});

test('on a full device saved accounts can sign in anew and be changed, and whoever signs out is out', async () => {
  const { store, token } = await start();
  for (const user of ['mara', 'kim']) store().signIn(account(user));
  kept.refuses = 'accounts';
  store().signIn({ ...account('kim'), token: 'newer' });
  expect(token()).toBe('newer');
  store().switchTo({ serverId: 'den', userId: 'mara' });
  expect(store().session?.userId).toBe('mara');
  store().signOut();
  expect(store().session?.userId).toBe('kim');
});

test('a server that was updated is followed to its other address on a full device, too', async () => {
  const { store } = await start();
  store().signIn(account('mara'));
  store().updateServer('den', { addresses: [HOME, AWAY].map((url) => ({ url, kind: 'external' })) });
  kept.refuses = 'accounts';
  store().updateServer('den', { version: '10.12.0' });
  store().setServerUrl('den', AWAY);
  expect(store().session).toMatchObject({ serverUrl: AWAY, serverVersion: '10.12.0' });
});

test('the single account of an earlier version is taken over with its cache', async () => {
  const { token, ...legacy } = account('mara');
  kept.values.set('quorvane/session.active', JSON.stringify(legacy));
  kept.values.set('secure/token.den.mara', token);
  kept.values.set('quorvane-query-cache/QUORVANE_QUERY_CACHE', 'films');
  const app = await start();
  const { store } = app;
  expect(store().session).toMatchObject({ userId: 'mara', serverUrl: HOME });
  expect(app.token()).toBe(token);
  expect(kept.values.get('quorvane-query-cache/rq.den.mara')).toBe('films');
  expect(kept.values.has('quorvane/accounts')).toBe(true);
});

test('a screen gets the same objects until they change', async () => {
  const { store, useApi, useImageServer } = await start();
  expect(renderHook(useImageServer).result.current).toBeNull();
  expect(() => renderHook(useApi)).toThrow('useApi() needs a signed-in session');
  store().signIn(account('mara'));
  const { result, rerender } = renderHook(useApi);
  const first = result.current;
  const { noteProbe } = await import('./gatekeeper');
  noteProbe('den', { url: HOME, ok: true, ms: 5 });
  rerender();
  expect(result.current).toBe(first);
  store().updateServer('den', { addresses: [HOME, AWAY].map((url) => ({ url, kind: 'external' })) });
  store().setServerUrl('den', AWAY);
  rerender();
  expect(result.current.scope).toBe(first.scope);
  expect(result.current.api).toBe(first.api);
  expect(result.current.api.baseUrl).toBe(AWAY);
  expect(result.current.server).toEqual({ baseUrl: AWAY, key: first.session.key, serverId: 'den' });
});
