import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { storage } from '@/accounts/stores';
import { getCustomPrefs, setCustomPrefs } from '@/api/prefs';
import { disk } from '../../../tests/unit/memoryFiles';
import { startProvider } from '../../../tests/unit/provider';
import { type Account, startServer } from '../../../tests/unit/server';
import { channelsWhenLoaded } from '../channels';
import { iptv } from '../iptv';
import { readSecrets, removeSecrets } from '../secrets';
import { iptvState } from '../store';
import { parseShared } from './shares';
import { pullShared, runShares } from './sharing';

vi.mock('@/platform/files', () => import('../../../tests/unit/memoryFiles'));

vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });
/** The machine may be busy. */
const soon = <T>(check: () => T | Promise<T>) => vi.waitFor(check);

let den: Awaited<ReturnType<typeof startServer>>;
let aerial: Awaited<ReturnType<typeof startProvider>>;
let accounts: Record<'admin' | 'family' | 'guest', Account>;
beforeAll(async () => {
  [den, aerial] = await Promise.all([startServer(), startProvider()]);
  const [admin, family, guest] = await Promise.all([
    den.account('admin'),
    den.account('family'),
    den.account('guest', ''),
  ]);
  accounts = { admin, family, guest };
});
afterAll(() => Promise.all([den.close(), aerial.close()]));
beforeEach(() => den.heal());

const PREFS = ['quorvane-iptv-shared', 'quorvane'] as const;
const become = (name: keyof typeof accounts) => useSessionStore.getState().signIn(accounts[name]);
const one = (...names: (keyof typeof accounts)[]) => ({
  everyone: false,
  users: names.map((name) => accounts[name].userId),
});
const sharedWith = async (name: keyof typeof accounts) => {
  const { api, userId } = accounts[name];
  return Object.keys(parseShared(await getCustomPrefs(api, userId, ...PREFS)));
};
type Choices = Record<string, { everyone: boolean; users: string[] }>;
/** As another device of the administrator does it. */
const choose = (providers: Choices) =>
  setCustomPrefs(accounts.admin.api, accounts.admin.userId, ...PREFS, (prefs) => ({
    ...prefs,
    sharing: JSON.stringify({ schemaVersion: 1, providers }),
  }));
/** The first of the users can't be written to. */
const failOnce = () => den.fail({ path: 'iptv-shared', method: 'POST', status: 403, times: 1 });

test('sharing and its end reach each user, though single writes fail', async () => {
  become('admin');
  const id = await iptv.save(aerial.login());
  const other = await iptv.save(aerial.playlist());
  await choose({ [id]: one('family', 'guest'), [other]: one('guest') });
  await failOnce();
  await runShares(true);
  expect([await sharedWith('family'), await sharedWith('guest')]).toEqual([[], [id, other]]);
  await choose({ [id]: one('family') });
  await failOnce();
  await runShares(false);
  expect([await sharedWith('family'), await sharedWith('guest')]).toEqual([[], []]);
  await runShares(false);
  expect(await sharedWith('family')).toEqual([id]);

  // A login that can't be read here is none that was taken back.
  removeSecrets(id);
  await choose({ [id]: { everyone: true, users: [] } });
  await runShares(true);
  expect([await sharedWith('family'), await sharedWith('guest')]).toEqual([[id], []]);
  await den.forget();
  await runShares(true);
  expect((await den.requests(/iptv-shared/)).filter(({ method }) => method === 'POST')).toEqual([]);

  // This device never wrote to them, but knows from the choice who had it.
  storage.remove(`iptv.sharing.${accounts.admin.serverId}.${accounts.admin.userId}`);
  await iptv.share(id, null);
  await soon(async () => expect(await sharedWith('family')).toEqual([]));
  const { sharing } = await getCustomPrefs(accounts.admin.api, accounts.admin.userId, ...PREFS);
  expect(sharing).toBeUndefined();
});

test('a shared provider is there to be used, and goes with its data when it is taken back', async () => {
  become('admin');
  const id = await iptv.save(aerial.playlist());
  await iptv.share(id, { everyone: true, users: [] });
  await soon(async () => expect(await sharedWith('guest')).toEqual([id]));
  const shared = `sh_${id}`;
  for (const name of ['family', 'guest'] as const) {
    become(name);
    await pullShared();
    expect(iptv.provider(shared)).toMatchObject({ sharedBy: { name: 'admin' }, kind: 'm3u' });
    expect(await channelsWhenLoaded(shared)).toHaveLength(104);
    iptv.toggleFavourite(shared, { id: name, name, group: '' });
  }
  expect(iptv.formValues(shared)).toMatchObject({ playlistUrl: '', guideUrl: null });
  await expect(iptv.save(aerial.playlist(), shared)).rejects.toMatchObject({ kind: 'denied' });

  // For a moment the server has no texts: nothing is taken away for that.
  const { api, userId } = accounts.guest;
  const found = await getCustomPrefs(api, userId, ...PREFS);
  await setCustomPrefs(api, userId, ...PREFS, () => ({}));
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  const pulling = pullShared();
  await vi.advanceTimersByTimeAsync(1000);
  await setCustomPrefs(api, userId, ...PREFS, () => found);
  await vi.advanceTimersByTimeAsync(5000);
  await pulling;
  expect(iptv.provider(shared)).not.toBeNull();

  await setCustomPrefs(api, userId, ...PREFS, () => ({}));
  const taking = pullShared();
  await soon(async () => {
    await vi.advanceTimersByTimeAsync(1000);
    expect(iptv.provider(shared)).toBeNull();
  });
  await taking;
  expect(readSecrets(shared)).toEqual({});
  // The other user of this device keeps his.
  become('family');
  expect(iptvState().providers.order).toEqual([shared]);
  expect(iptv.toggleFavourite(shared, { id: 'family', name: 'family', group: '' })).toBe(false);
  expect(
    [...disk.files.keys()].filter((name) => name.includes('sh_') && !name.includes(accounts.family.userId)),
  ).toEqual([]);
});

test('what a change of account cut short is shared once the administrator is back', async () => {
  become('admin');
  const id = await iptv.save(aerial.playlist());
  await choose({ [id]: one('guest') });
  const writing = runShares(true);
  become('family');
  await writing;
  become('admin');
  await runShares(false);
  expect(await sharedWith('guest')).toEqual([id]);
});
