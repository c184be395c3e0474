import { expect, test } from 'vitest';
import {
  type AccountBook,
  addServer,
  addSignIn,
  EMPTY_ACCOUNTS,
  loadAccounts,
  markSignIn,
  removeServer,
  removeUser,
  startUrl,
} from './book';

const user = (userId: string) => ({ userId, userName: userId, userImageTag: null });
const signIn = (book: AccountBook, serverId: string, userId: string) =>
  addSignIn(book, {
    serverId,
    serverName: 'Den',
    serverVersion: null,
    url: `http://${serverId.toLowerCase()}`,
    user: user(userId),
  });
const three = signIn(signIn(signIn(EMPTY_ACCOUNTS, 'aa', 'mara'), 'bb', 'ben'), 'aa', 'kim');

test('a server that spells its id in another way stays one server', () => {
  const book = signIn(three, 'A-A', 'mara');
  expect(book.servers.map((server) => server.users.length)).toEqual([2, 1]);
  expect(book.active).toEqual({ serverId: 'aa', userId: 'mara' });
});

test('after the active account comes one of its server, then any other, then none', () => {
  const second = removeUser(three, { serverId: 'aa', userId: 'kim' });
  expect(second.active).toEqual({ serverId: 'aa', userId: 'mara' });
  const third = removeUser(second, { serverId: 'aa', userId: 'mara' });
  expect(third.active).toEqual({ serverId: 'bb', userId: 'ben' });
  const locked = markSignIn(three, { serverId: 'aa', userIds: ['mara'] }, 'needed');
  expect(removeUser(locked, { serverId: 'aa', userId: 'kim' }).active).toEqual(third.active);
  const none = removeUser(third, { serverId: 'bb', userId: 'ben' });
  expect(none.active).toBeNull();
  expect(none.servers).toHaveLength(2);
  expect(removeServer(three, 'aa').active).toEqual({ serverId: 'bb', userId: 'ben' });
});

test('an invite adds a server only with an address', () => {
  const invited = { serverId: 'cc', serverName: '', addresses: [] };
  expect(addServer(three, invited)).toBe(three);
  const book = addServer(three, { ...invited, addresses: [{ url: 'http://cc', kind: 'external' }] });
  expect(book.servers[2]).toMatchObject({ name: 'Jellyfin', users: [], addresses: [{ kind: 'external' }] });
});

test('a damaged record costs only its damaged entries', () => {
  const [den] = three.servers;
  const stored = {
    servers: [
      {
        ...den,
        addresses: [null, { url: 7 }, { url: 'http://aa' }],
        users: [null, {}, ...(den?.users ?? [])],
      },
      {
        id: 'dd',
        addresses: [{ url: 'https://dd.example.org' }],
        users: [{ userId: 'u' }],
        wifi: { enabled: true },
      },
      { id: 'ee', addresses: 'none', users: [] },
      null,
    ],
    active: { serverId: 'AA', userId: 'mara' },
  };
  const book = loadAccounts(JSON.parse(JSON.stringify(stored)), null);
  expect(book.servers).toEqual([
    { ...den, addresses: [{ url: 'http://aa', kind: 'internal' }] },
    {
      id: 'dd',
      name: 'Jellyfin',
      addresses: [{ url: 'https://dd.example.org', kind: 'external' }],
      users: [{ userId: 'u', userName: 'User' }],
      mode: 'auto',
      wifi: { enabled: false, ssids: [] },
      lastUrl: 'https://dd.example.org',
    },
  ]);
  expect(book.active).toEqual(stored.active);
  expect(loadAccounts({ ...stored, active: { serverId: 'aa', userId: 'gone' } }, null).active).toBeNull();
});

test('the single session of an earlier version becomes the first account', () => {
  const legacy = { serverUrl: 'http://attic:8096', serverId: 'aa', userId: 'mara', serverName: 'Attic' };
  const book = loadAccounts(null, legacy);
  expect(book.active).toEqual({ serverId: 'aa', userId: 'mara' });
  expect(book.servers[0]).toMatchObject({ name: 'Attic', users: [{ userName: 'User', userImageTag: null }] });
  expect(loadAccounts({ servers: 5 }, { ...legacy, userId: '' })).toBe(EMPTY_ACCOUNTS);
});

test('a server is started at its last address while it still has it', () => {
  const addresses = [
    { url: 'http://aa', kind: 'internal' as const },
    { url: 'https://a.example.org', kind: 'external' as const },
  ];
  const server = { ...(three.servers[0] as NonNullable<(typeof three.servers)[0]>), addresses };
  expect(startUrl({ ...server, lastUrl: 'https://a.example.org' })).toBe('https://a.example.org');
  expect(startUrl({ ...server, lastUrl: 'http://old' })).toBe('http://aa');
  expect(startUrl({ ...server, addresses: [] })).toBeNull();
  const found = { url: 'http://neighbour', kind: 'internal' as const, found: true };
  expect(startUrl({ ...server, addresses: [found, ...addresses], lastUrl: found.url })).toBe('http://aa');
});
