import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ServerAddress } from './addresses';
import { type AccountBook, addSignIn, EMPTY_ACCOUNTS, updateServer } from './book';
import {
  adoptServer,
  learnAddresses,
  markReached,
  orderFor,
  type ProbeFetch,
  type ProbeResult,
  pickAddress,
  probeOne,
  REACHED_EVERY_MS,
  reinstallCandidate,
  STALE_AFTER_MS,
  staleSince,
} from './probing';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const after = (ms: number, id: string | null) =>
  new Promise<{ id: string | null }>((resolve, reject) =>
    setTimeout(() => (id === 'refused' ? reject(new Error(id)) : resolve({ id })), ms),
  );
const list = (...urls: string[]): ServerAddress[] => urls.map((url) => ({ url, kind: 'internal' }));

test.each([
  ['a-A', 10, { ok: true, ms: 10 }],
  ['bb', 10, { ok: false, reason: 'wrong-server' }],
  [null, 10, { ok: false, reason: 'not-jellyfin' }],
  ['refused', 10, { ok: false, reason: 'unreachable' }],
  ['aa', 2000, { ok: false, reason: 'timeout' }],
])('a server that calls itself %s after %i ms', async (id, ms, result) => {
  const probe = probeOne('http://x', 'aa', () => after(ms, id), 1500);
  await vi.runAllTimersAsync();
  expect(await probe).toEqual({ url: 'http://x', ...result });
});

test.each([
  { slow: 'refused', answers: 'http://fast', at: 800 },
  { slow: 'aa', answers: 'http://slow', at: 800 },
])('the order of the list wins over speed: $answers', async ({ slow, answers, at }) => {
  const fetch: ProbeFetch = (url) => (url === 'http://slow' ? after(800, slow) : after(10, 'aa'));
  const start = Date.now();
  const seen: ProbeResult[] = [];
  const pick = pickAddress(list('http://slow', 'http://fast', 'http://never'), 'aa', fetch, {
    onResult: (result) => seen.push(result),
  }).then(({ address }) => ({ url: address?.url, at: Date.now() - start }));
  await vi.runAllTimersAsync();
  expect(await pick).toEqual({ url: answers, at });
  expect(seen).toHaveLength(3);
});

test('a late answer is reported after the pick, and no answer at all picks none', async () => {
  const onResult = vi.fn();
  const fetch: ProbeFetch = (url) => after(url === 'http://late' ? 900 : 10, 'aa');
  const { address } = await Promise.race([
    pickAddress(list('http://now', 'http://late'), 'aa', fetch, { onResult }),
    vi.advanceTimersByTimeAsync(20).then(() => Promise.reject(new Error('not picked in time'))),
  ]);
  expect(address?.url).toBe('http://now');
  expect(onResult).toHaveBeenCalledTimes(1);
  await vi.runAllTimersAsync();
  expect(onResult).toHaveBeenCalledTimes(2);

  const none = pickAddress(list('http://a', 'http://b'), 'aa', () => after(5, 'refused'));
  await vi.runAllTimersAsync();
  expect(await none).toMatchObject({ address: null, results: [{ ok: false }, { ok: false }] });
  expect(await pickAddress([], 'aa', fetch)).toEqual({ address: null, results: [] });
});

test('mode and Wi-Fi rule decide what is tried', () => {
  const [a, b, c] = [
    { url: 'a', kind: 'external' },
    { url: 'b', kind: 'internal' },
    { url: 'c', kind: 'external' },
  ] as [ServerAddress, ServerAddress, ServerAddress];
  expect(orderFor([a, b, c], 'auto', 'internal')).toEqual([b, a, c]);
  expect(orderFor([a, b, c], 'external', 'internal')).toEqual([a, c]);
  expect(orderFor([b], 'external', null)).toEqual([]);
});

const saved = (book: AccountBook, serverId: string, serverName: string): AccountBook =>
  addSignIn(book, {
    serverId,
    serverName,
    serverVersion: null,
    url: `http://${serverId}`,
    user: { userId: 'mara', userName: 'Mara', userImageTag: null },
  });
const book = saved(saved(EMPTY_ACCOUNTS, 'new', 'Attic'), 'old', 'Den');
const addressesOf = (it: AccountBook, id: string) => it.servers.find((server) => server.id === id)?.addresses;

test('contacts stamp an address once an hour, and new addresses are learned', () => {
  const now = 5 * REACHED_EVERY_MS;
  const found = [
    { serverId: 'OLD', url: 'http://old/' },
    { serverId: 'old', url: 'https://den.example.org' },
    { serverId: 'unknown', url: 'http://x' },
  ];
  const learned = learnAddresses(book, found, now);
  expect(addressesOf(learned, 'old')).toEqual([
    { url: 'http://old', kind: 'internal', lastOkAt: now },
    { url: 'https://den.example.org', kind: 'external', found: true, lastOkAt: now },
  ]);
  expect(learnAddresses(learned, found, now + REACHED_EVERY_MS - 1)).toBe(learned);
  for (const later of [REACHED_EVERY_MS, -REACHED_EVERY_MS])
    expect(markReached(learned, 'old', 'http://old', now + later)).not.toBe(learned);
  const stamped = { url: 'x', kind: 'internal' as const, lastOkAt: now };
  expect(staleSince(stamped, now + STALE_AFTER_MS)).toBeNull();
  expect(staleSince(stamped, now + STALE_AFTER_MS + 1)).toBe(now);
});

test('a reinstalled server is known by its address, else by its name', () => {
  const candidate = (id: string, name: string, url: string) =>
    reinstallCandidate(book, { id, name, url })?.id;
  expect(candidate('x', 'Attic', 'http://old/')).toBe('old');
  expect(candidate('x', ' attic ', 'http://y')).toBe('new');
  expect(candidate('x', ' ', 'http://y')).toBeUndefined();
  expect(candidate('NEW', 'Den', 'http://old')).toBeUndefined();
});

test('a reinstalled server takes over addresses and network rules', () => {
  const ruled = updateServer(book, 'old', { mode: 'external' });
  const moved = adoptServer(ruled, 'old', 'new', false);
  expect(moved.servers).toHaveLength(1);
  expect(moved.servers[0]).toMatchObject({ id: 'new', mode: 'external' });
  expect(addressesOf(moved, 'new')?.map((it) => it.url)).toEqual(['http://new', 'http://old']);
  expect(moved.active).toEqual({ serverId: 'new', userId: 'mara' });

  const kept = adoptServer(ruled, 'old', 'new', true);
  expect(kept.servers.map((server) => server.users.length)).toEqual([1, 0]);
  expect(kept.active).toBeNull();
  expect(adoptServer(ruled, 'old', 'OLD', false)).toBe(ruled);
});
