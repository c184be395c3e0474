import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { getCustomPrefs, setCustomPrefs } from '@/api/prefs';
import { disk } from '../../../tests/unit/memoryFiles';
import { startProvider } from '../../../tests/unit/provider';
import { type Account, startServer } from '../../../tests/unit/server';
import { SyncedDevice } from '../../../tests/unit/syncedDevice';
import { iptv } from '../iptv';
import type { ExternalTitle, PlaceState } from '../playRequests';
import { readSecrets } from '../secrets';
import { iptvState } from '../store';
import { filmRequest } from '../vod/playing';
import type { VodTitle } from '../vod/records';
import { forgetLogins, startIptvSync, syncLast, syncSoon } from './runner';

vi.mock('@/platform/files', () => import('../../../tests/unit/memoryFiles'));

vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });
/** The machine may be busy. */
const soon = <T>(check: () => T | Promise<T>) => vi.waitFor(check);

let den: Awaited<ReturnType<typeof startServer>>;
let aerial: Awaited<ReturnType<typeof startProvider>>;
let family: Account;
beforeAll(async () => {
  [den, aerial] = await Promise.all([startServer(), startProvider()]);
  family = await den.account('family');
  useSessionStore.getState().signIn(family);
});
afterAll(() => Promise.all([den.close(), aerial.close()]));

const PREFS = ['quorvane-iptv', 'quorvane'] as const;
const asked = async () =>
  (await den.requests(/DisplayPreferences\/quorvane-iptv$/)).map(({ method }) => method).join(' ');
const later = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const heart = (id: string, channel: string) =>
  iptv.toggleFavourite(id, { id: channel, name: channel, group: '' });

/** Another device of the same user. */
const tv = new SyncedDevice('tv', () => Date.now());
const syncTv = () => setCustomPrefs(family.api, family.userId, ...PREFS, (prefs) => tv.meet(prefs));

test('each device has what the other changed after its next look', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], shouldAdvanceTime: true });
  await setCustomPrefs(family.api, family.userId, ...PREFS, (prefs) => ({ ...prefs, theme: 'dark' }));
  await den.forget();
  startIptvSync();
  await soon(async () => expect(await asked()).toBe('GET'));
  const id = await iptv.save(aerial.login());
  const old = await iptv.save(aerial.playlist());
  for (const channel of ['3', '4', '4', '4']) heart(id, channel);
  await later(2900);
  expect(await asked()).toBe('GET');
  await later(200);
  await soon(async () => expect(await asked()).toBe('GET GET POST'));
  await syncTv();
  expect(tv.shown).toMatchObject([
    { id, name: 'Xtream', login: { username: 'aerial', password: 'aerial' }, favourites: ['4', '3'] },
    { id: old },
  ]);

  // Looks are half a minute apart.
  await later(31_000);
  // Both change things while apart, and the phone's user goes on while the answer is under way.
  tv.heart(id, '3');
  tv.heart(id, '5');
  tv.remove(old);
  tv.add(id, { username: 'busy', password: 'busy' }, { ...tv.local.providers.providers[id], name: 'Ours' });
  await syncTv();
  heart(id, '6');
  await den.fail({ path: 'quorvane-iptv$', method: 'GET', delayMs: 2000, times: 1 });
  await den.forget();
  syncSoon();
  await soon(async () => expect(await asked()).toBe('GET'));
  heart(id, '7');
  await soon(() => expect(iptvState().providers.order).toEqual([id]));
  expect(iptvState().lists[id]?.favourites).toEqual(expect.arrayContaining(['4', '5', '6', '7']));
  expect(iptvState().lists[id]?.favourites).toHaveLength(4);
  expect(iptv.provider(id)?.name).toBe('Ours');
  expect(readSecrets(id)).toEqual({ username: 'busy', password: 'busy' });
  expect(iptvState().activeId).toBe(id);
  // Its channels are those of the new login, and of the removed provider nothing is left.
  await soon(async () => expect(iptvState().data[id]?.channels).toHaveLength(104));
  await soon(() => expect([...disk.files.keys()]).toEqual([`iptv/${id}/channels.json`]));
  await soon(async () => expect(await asked()).toBe('GET POST'));
  await syncTv();
  expect(tv.shown[0]?.favourites).toEqual(iptvState().lists[id]?.favourites);

  // From here on nobody has news: looks write nothing, and a reloaded list isn't worth a request.
  await later(31_000);
  await den.forget();
  syncSoon();
  await iptv.refresh(id);
  await later(3100);
  expect(await asked()).toBe('GET');
  expect((await getCustomPrefs(family.api, family.userId, ...PREFS)).theme).toBe('dark');

  // A film that plays on is told of about once a minute, one that was stopped at once.
  await den.forget();
  const film = { id: '1', name: 'Film', categoryId: '' } as VodTitle;
  const { items, source } = filmRequest(id, film, null, 0);
  const reaches = (seconds: number, state: PlaceState) =>
    source.savePosition?.(items[0] as ExternalTitle, seconds, 7200, state);
  reaches(100, 'playing');
  await later(3100);
  await soon(async () => expect(await asked()).toBe('GET POST'));
  reaches(110, 'playing');
  await later(3100);
  expect(await asked()).toBe('GET POST');
  reaches(113, 'resting');
  await later(3100);
  await soon(async () => expect(await asked()).toBe('GET POST GET POST'));

  // Behind other apps timers stop: what was just changed goes at once.
  await den.forget();
  heart(id, '10');
  const see = (visibilityState: string) => {
    Object.defineProperty(document, 'visibilityState', { value: visibilityState, configurable: true });
    document.dispatchEvent(new Event('visibilitychange'));
  };
  see('hidden');
  await soon(async () => expect(await asked()).toBe('GET POST'));
  see('visible');

  // What the server refuses goes with the next change, and nobody else's device gets it.
  await den.forget();
  await den.fail({ path: 'quorvane-iptv$', method: 'POST', status: 403, times: 1 });
  heart(id, '8');
  await later(3100);
  await soon(async () => expect(await asked()).toBe('GET POST'));
  heart(id, '9');
  await later(1000);
  useSessionStore.getState().signIn(await den.account('admin'));
  await later(3100);
  expect(iptvState().providers.order).toEqual([]);
  useSessionStore.getState().signIn(family);
  await soon(async () => expect(await asked()).toBe('GET POST GET GET POST'));
  await syncTv();
  expect(tv.shown[0]?.favourites.slice(0, 2)).toEqual(['9', '8']);
});

test('a sign-out takes the logins along once the server has them, and the next sign-in brings them back', async () => {
  vi.useRealTimers();
  const id = await iptv.save(aerial.playlist());
  const login = readSecrets(id);
  const { session, removeUser, signIn } = useSessionStore.getState();
  const scope = session as Account;
  // The server can't be reached: they would be lost.
  await den.fail({ path: 'quorvane-iptv$', drop: true, times: 1 });
  await syncLast().catch(() => {});
  forgetLogins(scope);
  expect(readSecrets(id)).toEqual(login);
  await syncLast();
  // Another device, which hadn't heard of them, wrote at the same time.
  await setCustomPrefs(family.api, family.userId, ...PREFS, () => ({}));
  await syncLast();
  removeUser(scope);
  forgetLogins(scope);
  signIn(family);
  expect(readSecrets(id)).toEqual({});
  syncSoon();
  await soon(() => expect(readSecrets(id)).toMatchObject({ playlistUrl: login.playlistUrl }));
});
