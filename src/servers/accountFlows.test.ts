import { router } from 'expo-router';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { keyOf } from '@/accounts/keys';
import { useSessionStore } from '@/accounts/session';
import { secureStore } from '@/accounts/stores';
import { logout } from '@/api/server';
import { checkConnection } from '@/net/connection';
import { showAlert } from '@/platform/alert';
import { activePlayback } from '@/playback/player';
import { setPlayerState } from '@/playback/store';
import { useToastStore } from '@/ui/toast';
import { removeServerFlow, signOutUser, switchAccount } from './accountFlows';
import { signInTarget } from './signInTarget';

const { records } = vi.hoisted(() => ({ records: {} as Record<string, object> }));
vi.mock('@/iptv/sync/runner', () => ({ syncLast: async () => {}, forgetLogins: vi.fn() }));
vi.mock('@/downloads/store', () => ({ downloadsState: () => ({ records }) }));
vi.mock('@/downloader/downloads', () => ({ removeServerDownloads: vi.fn() }));
vi.mock('@/net/connection', () => ({ checkConnection: vi.fn(async () => true) }));
vi.mock('@/platform/alert', () => ({ showAlert: vi.fn() }));
vi.mock('@/api/server', () => ({ logout: vi.fn(async () => {}) }));

const store = () => useSessionStore.getState();
const users = () =>
  store().accounts.servers.flatMap((it) => it.users.map(({ userId }) => `${it.id}/${userId}`));
const toastText = () => useToastStore.getState().current?.text;
const questions = () => vi.mocked(showAlert).mock.calls.map(([title, message]) => `${title} ${message}`);
const den = (userId: string) => ({ serverId: 'den', userId });

/** Presses these buttons, one on each question. */
const press = (...texts: string[]) =>
  vi.mocked(showAlert).mockImplementation((_title, _message, buttons) => {
    const text = texts.shift();
    buttons?.find((button) => button.text === text)?.onPress?.();
  });

beforeEach(() => {
  vi.clearAllMocks();
  for (const { id } of store().accounts.servers) store().removeServer(id);
  for (const place of ['barn/ann', 'den/kim', 'den/sam']) {
    const [serverId = '', userId = ''] = place.split('/');
    store().signIn({
      serverId,
      userId,
      userName: userId,
      userImageTag: null,
      serverName: serverId,
      serverUrl: `http://${serverId}.lan`,
      serverVersion: '10.11',
      token: place,
    });
  }
  vi.spyOn(activePlayback, 'stop').mockResolvedValue();
  setPlayerState({ owner: 'audio' });
});
afterEach(() => {
  vi.useRealTimers();
  for (const id of Object.keys(records)) delete records[id];
});

test('a switch stops what plays and says who is signed in; to the same account it does nothing', () => {
  switchAccount(den('sam'));
  expect(activePlayback.stop).not.toHaveBeenCalled();
  switchAccount(den('kim'));
  expect(activePlayback.stop).toHaveBeenCalledOnce();
  expect([store().session?.userId, toastText()]).toEqual(['kim', 'kim on den']);
});

test('an account without its token is asked to sign in again, without any claim on another server', () => {
  secureStore.remove('token.barn.ann');
  switchAccount({ serverId: 'barn', userId: 'ann' });
  expect([store().session?.userId, toastText()]).toEqual(['sam', 'Sign in to barn again.']);
  expect(router.push).toHaveBeenCalledWith('/add-account/login');
  const barn = { url: 'http://barn.lan', serverId: 'barn', serverName: 'barn', version: '10.11' };
  expect(signInTarget()).toEqual(barn);
});

test('another user signs out while the own session plays on', async () => {
  press('Sign out');
  await signOutUser(den('kim'));
  expect(questions()).toEqual(['Sign kim out? kim will be signed out of den on this device.']);
  expect(vi.mocked(logout).mock.calls[0]?.[0].key).toBe(keyOf('den/kim'));
  expect([users(), store().session?.userId]).toEqual([['barn/ann', 'den/sam'], 'sam']);
  expect(activePlayback.stop).not.toHaveBeenCalled();
  press('Cancel');
  await signOutUser(den('sam'));
  expect(users()).toHaveLength(2);
});

test('a server that answers elsewhere by now hears of a sign-out, too', async () => {
  const addresses = ['http://barn.lan', 'https://barn.example.org'].map((url) => ({
    url,
    kind: 'external' as const,
  }));
  store().updateServer('barn', { addresses });
  vi.mocked(checkConnection).mockImplementationOnce(async () => {
    store().setServerUrl('barn', 'https://barn.example.org');
    return true;
  });
  press('Sign out');
  await signOutUser({ serverId: 'barn', userId: 'ann' });
  expect(vi.mocked(logout).mock.calls[0]?.[0].baseUrl).toBe('https://barn.example.org');
});

test('a server that does not answer holds a sign-out up for three seconds', async () => {
  vi.useFakeTimers();
  vi.mocked(logout).mockReturnValueOnce(new Promise(() => {}));
  press('Sign out', 'Sign out');
  void signOutUser(den('sam'));
  await vi.advanceTimersByTimeAsync(2900);
  void signOutUser(den('sam'));
  expect([store().session?.userId, toastText()]).toEqual(['sam', 'Signing sam out…']);
  expect(questions()).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(200);
  expect(store().session?.userId).toBe('kim');
  expect(activePlayback.stop).toHaveBeenCalledOnce();
});

test('a server goes with all its users, after asking about its downloads', async () => {
  records.a = { serverId: 'den' };
  press('Remove', 'Cancel');
  expect(await removeServerFlow('den')).toBe(false);
  expect(questions()).toEqual([
    'Remove den? All 2 users of this server will be signed out on this device.',
    'Delete the downloads too? 1 download of den are on this device.',
  ]);
  press('Remove', 'Keep downloads');
  expect(await removeServerFlow('den')).toBe(true);
  expect([users(), store().session?.userId, toastText()]).toEqual([['barn/ann'], 'ann', 'den was removed']);
  expect(logout).toHaveBeenCalledTimes(2);

  press('Remove');
  await removeServerFlow('barn');
  expect(questions().at(-1)).toBe('Remove barn? All users of this server will be signed out on this device.');
  expect(store().session).toBeNull();
});
