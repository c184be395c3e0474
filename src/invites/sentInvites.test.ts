import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { ApiClient } from '@/accounts/client';
import { storage } from '@/accounts/stores';
import { startServer } from '../../tests/unit/server';
import { makeOneTimePassword, usernameFor } from './credentials';
import { decodeInvite, payloadFromText } from './inviteLink';
import { cleanExpiredInvites, getUsers } from './inviteUsers';
import { fittingInvite, NotSent, revokeInvite, type Sender, sendAgain, sendInvite } from './sending';
import {
  addRecord,
  DEFAULT_OPTIONS,
  inviteEntries,
  newRecord,
  pruneRecords,
  readRecords,
  type SentInvite,
} from './sentInvites';

const DAY = 24 * 3_600_000;
const NOW = Date.parse('2027-01-10');

let den: Awaited<ReturnType<typeof startServer>>;
beforeAll(async () => {
  den = await startServer();
});
afterAll(() => den.close());
beforeEach(() => storage.remove('invites.sent'));

const sender = (): Sender => ({
  serverId: den.id,
  serverName: 'Den',
  addresses: [{ url: 'https://den.example.org', label: 'internet' }],
  inviter: 'Sam',
  extensions: [],
});
const inviteIn = (message: string) => {
  const decoded = decodeInvite(payloadFromText(message) ?? '');
  return decoded.ok ? decoded.invite : expect.unreachable('No invite');
};
const signIn = (Username: string, Pw: string) =>
  fetch(`${den.url}/Users/AuthenticateByName`, {
    method: 'POST',
    headers: {
      authorization: 'MediaBrowser Client="Test", Device="Test", DeviceId="guest", Version="1"',
      'content-type': 'application/json',
    },
    body: JSON.stringify({ Username, Pw }),
  });

/** Works with a device whose clock is so many days off, and a server's with it unless that is right. */
async function withClock<T>(days: number, work: () => Promise<T>, isServerRight = true): Promise<T> {
  const server = (advanceMs: number) =>
    fetch(`${den.url}/sandbox/clock`, { method: 'POST', body: JSON.stringify({ advanceMs }) });
  vi.useFakeTimers({ now: Date.now() + days * DAY, toFake: ['Date'] });
  if (isServerRight) await server(-days * DAY);
  const result = await work();
  if (isServerRight) await server(days * DAY);
  vi.useRealTimers();
  return result;
}
const cleanAfter = (days: number, api: ApiClient) =>
  withClock(days, () => cleanExpiredInvites(api, den.id), false);

test('the invited person gets in with the newest link only, hidden and with what was allowed', async () => {
  const { api } = await den.account('admin');
  const options = { ...DEFAULT_OPTIONS, libraryIds: [], allowDownloads: false };
  const first = inviteIn((await sendInvite(api, ' Nora & Äda! ', sender(), options)).message);
  expect(first.userName).toBe('Nora Äda');
  const [record] = readRecords();
  expect(JSON.stringify(readRecords())).not.toContain(first.password);
  const again = inviteIn((await sendAgain(api, record as SentInvite, sender())).message);
  expect((await signIn(first.userName, first.password)).status).toBe(401);
  const { User } = await (await signIn(again.userName, again.password)).json();
  expect(User.Policy).toMatchObject({
    IsHidden: true,
    IsAdministrator: false,
    EnableAllFolders: false,
    EnabledFolders: [],
    EnableContentDownloading: false,
  });
  expect(inviteEntries(readRecords(), den.id, await getUsers(api), Date.now())).toEqual([]);
});

test('who has joined since the list was read keeps account and password', async () => {
  const { api } = await den.account('admin');
  const { userName, password } = inviteIn((await sendInvite(api, 'Ida', sender(), DEFAULT_OPTIONS)).message);
  const [record = expect.unreachable('No record')] = readRecords();
  expect((await signIn(userName, password)).status).toBe(200);
  await expect(sendAgain(api, record, sender())).rejects.toThrow('Ida has joined already.');
  await expect(revokeInvite(api, record)).rejects.toThrow('Ida has joined already.');
  expect((await signIn(userName, password)).status).toBe(200);
});

test('a link that could not be opened makes no account, and neither does one without its limits', async () => {
  const { api } = await den.account('admin');
  const before = await getUsers(api);
  const long = { url: `https://den.example.org/${'a'.repeat(480)}`, label: 'internet' } as const;
  const addresses = Array.from({ length: 9 }, (_, at) => ({ ...long, url: long.url + at }));
  const refused: [string, Sender][] = [
    ['Nora', { ...sender(), addresses }],
    ['Nora', { ...sender(), addresses: [] }],
    ['🎬', sender()],
  ];
  for (const [name, from] of refused)
    await expect(sendInvite(api, name, from, DEFAULT_OPTIONS)).rejects.toThrow(NotSent);
  await den.fail({ path: '/Policy', status: 500, times: 1 });
  await expect(sendInvite(api, 'Nora', sender(), DEFAULT_OPTIONS)).rejects.toThrow();
  expect(await getUsers(api)).toHaveLength(before.length);
  expect(readRecords()).toEqual([]);

  await den.fail({ path: '/Policy', drop: true, times: 1 });
  await den.fail({ method: 'DELETE', path: '/Users/', drop: true, times: 1 });
  await expect(sendInvite(api, 'Nora', sender(), DEFAULT_OPTIONS)).rejects.toThrow();
  // The line is back, and so is the name.
  await sendInvite(api, 'Nora', sender(), DEFAULT_OPTIONS);
  expect(await getUsers(api)).toHaveLength(before.length + 1);
});

test('a full device still gives the link to the account that was just made', async () => {
  const { api } = await den.account('admin');
  const full = vi.spyOn(storage, 'set').mockImplementation(() => {
    throw new Error('full');
  });
  const { userName, password } = inviteIn((await sendInvite(api, 'Pia', sender(), DEFAULT_OPTIONS)).message);
  full.mockRestore();
  expect((await signIn(userName, password)).status).toBe(200);
});

test('an invite takes along what fits', () => {
  const extensions = Array.from({ length: 12 }, (_, at) => `https://ext.example.org/${'b'.repeat(380)}${at}`);
  const invite = { ...sender(), userName: 'nora', password: 'x'.repeat(24), serverName: 'D'.repeat(300) };
  const fitting = fittingInvite({ ...invite, extensions: ['ftp://old', ...extensions] });
  expect(fitting?.serverName).toHaveLength(100);
  expect(fitting?.extensions?.length).toBeGreaterThan(4);
  expect(extensions).toEqual(expect.arrayContaining(fitting?.extensions ?? []));
});

test('who never came is deleted with the end of the invite; who came, and everybody else, stays', async () => {
  const { api } = await den.account('admin');
  const late = await sendInvite(api, 'Late', sender(), DEFAULT_OPTIONS);
  const guest = await sendInvite(api, 'Guestling', sender(), DEFAULT_OPTIONS);
  const { userName, password } = inviteIn(guest.message);
  await signIn(userName, password);
  const names = async () => (await getUsers(api)).map(({ Name }) => Name);
  expect(await cleanAfter(6, api)).toBe(0);
  expect(await cleanAfter(8, api)).toBe(1);
  expect(await names()).not.toContain(late.userName);
  expect(await names()).toEqual(expect.arrayContaining(['admin', 'Guestling']));
  expect(readRecords()).toMatchObject([{ userName: 'Late', expired: true }]);
});

test.each([
  ['Mo', 0, 8],
  ['Bo', -8, 0],
])(
  '%s keeps an invite that was sent by a clock %d days off and looked at by one %d days off',
  async (name, sent, seen) => {
    const { api } = await den.account('admin');
    await withClock(sent, () => sendInvite(api, name, sender(), DEFAULT_OPTIONS));
    expect(await withClock(seen, () => cleanExpiredInvites(api, den.id))).toBe(0);
  },
);

test('an account that was half made when the app ended is deleted later', async () => {
  const { api } = await den.account('admin');
  const names = async () => (await getUsers(api)).map(({ Name }) => Name);
  vi.spyOn(api, 'change').mockReturnValueOnce(new Promise(() => {}));
  void sendInvite(api, 'Kit', sender(), DEFAULT_OPTIONS);
  await vi.waitFor(() => expect(readRecords()).toHaveLength(1));
  expect(await names()).toContain('Kit');
  expect(inviteEntries(readRecords(), den.id, await getUsers(api), Date.now())).toEqual([]);
  expect(await cleanAfter(0, api)).toBe(0);
  expect(await cleanAfter(1, api)).toBe(1);
  expect(await names()).not.toContain('Kit');
});

const record = (userId: string, age: number, more: Partial<SentInvite> = {}): SentInvite => ({
  ...newRecord({ serverId: 'den', userId, userName: userId }, NOW - age * DAY),
  ...more,
});

test('what became of each invite', () => {
  const users = [
    { Id: 'new' },
    { Id: 'late' },
    { Id: 'here', LastActivityDate: '2027-01-02' },
    { Id: 'odd' },
  ];
  const all = [
    record('late', 8),
    record('new', 1),
    record('here', 1),
    record('gone', 36, { expired: true }),
    record('forgotten', 37, { expired: true }),
    record('deleted', 1),
    record('odd', 2, { createdAt: 'x', expiresAt: 'y' }),
    record('new', 1, { serverId: 'barn' }),
  ];
  const told = inviteEntries(all, 'den', users, NOW).map((it) => [it.record.userId, it.state]);
  expect(told).toEqual([
    ['odd', 'pending'],
    ['new', 'pending'],
    ['late', 'expired'],
    ['gone', 'expired'],
  ]);
  for (const one of all) addRecord(one);
  addRecord(record('sent meanwhile', 0));
  pruneRecords('den', users, all, NOW);
  expect(readRecords().map(({ userId }) => userId)).toEqual([
    'late',
    'new',
    'gone',
    'odd',
    'new',
    'sent meanwhile',
  ]);
});

test.each([
  ['  Ana\t&  Bo\u0308 (x) ', 'Ana Bö x'],
  ['ศิริพร❤️ 1️⃣', 'ศิริพร 1'],
  ['مُحَمَّد', 'مُحَمَّد'],
  ['שָׁלוֹם', 'שָׁלוֹם'],
  ['Nguyễn Thị'.normalize('NFD'), 'Nguyễn Thị'],
  // No server takes all vowels of Hindi.
  ['प्रिया', 'प्रय'],
  ['𠮷田 ½', '田'],
  ['a\u202ed\u200bm\u034fi\ufe0fn\u3164\0', 'admin'],
  [`${'a'.repeat(63)} b`, 'a'.repeat(63)],
])('the name that is made of %j', (typed, name) => {
  expect(usernameFor(typed)).toBe(name.normalize('NFC'));
});

test('one-time passwords', () => {
  expect(makeOneTimePassword()).toMatch(/^[2-9A-HJ-NP-Za-km-z]{24}$/);
  expect(() => makeOneTimePassword(() => new Uint8Array(48).fill(230))).toThrow('does not work');
});
