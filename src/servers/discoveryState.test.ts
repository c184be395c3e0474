import { beforeEach, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { storage } from '@/accounts/stores';
import type { DiscoveryBackend, LanAccess } from './discovery';
import { discoveryBackend } from './discoveryBackend';
import { createServerDiscovery } from './discoveryState';

const DEN = 'http://den.lan:8096';
const INFO = { Id: 'den', ServerName: 'Den', Version: '10.11', ProductName: 'Jellyfin Server' };

const backend = (more: Partial<DiscoveryBackend> = {}): DiscoveryBackend => ({
  ...discoveryBackend,
  udp: async () => ({ answers: [{ Id: 'den', Address: DEN }], blocked: false }),
  fetchJson: async () => INFO,
  ...more,
});
const settled = () => new Promise((resolve) => setTimeout(resolve, 5));

beforeEach(() => storage.remove('discovery.lanPrimer'));

test('a search runs while the screen is in view, and begins anew when it comes back', async () => {
  const udp = vi.fn(async () => ({ answers: [{ Id: 'den', Address: DEN }], blocked: false }));
  const { store, focus, refresh } = createServerDiscovery(backend({ udp }));
  refresh();
  expect(udp).not.toHaveBeenCalled();
  const leave = focus();
  leave();
  expect(store.getState().phase).toBe('done');
  await settled();
  expect(store.getState().servers).toEqual([]);
  focus();
  expect(store.getState().phase).toBe('searching');
  await settled();
  expect(store.getState()).toMatchObject({ phase: 'done', lan: 'granted', servers: [{ address: DEN }] });
});

test.each([
  ['answers for itself', async () => INFO, [DEN, 'http://10.0.0.4']],
  ['is only announced', () => Promise.reject(new Error('gone')), ['http://10.0.0.4']],
])('the address of a saved server that %s', async (_case, fetchJson, urls) => {
  const { removeServer, addServer } = useSessionStore.getState();
  removeServer('den');
  addServer({
    serverId: 'den',
    serverName: 'Den',
    addresses: [{ url: 'http://10.0.0.4', kind: 'internal' }],
  });
  createServerDiscovery(backend({ fetchJson })).focus();
  await settled();
  const saved = useSessionStore.getState().accounts.servers[0]?.addresses.map(({ url }) => url);
  expect(saved?.sort()).toEqual(urls.sort());
});

test('where the system asks for leave, the user is told first and may put it off', async () => {
  let answer: (access: LanAccess) => void = () => {};
  const asking = backend({
    asksLanAccess: true,
    lanAccess: () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
  });
  const { store, focus, skip, refresh } = createServerDiscovery(asking);
  const phase = () => store.getState().phase;
  focus();
  expect(phase()).toBe('primer');
  skip();
  expect([phase(), createServerDiscovery(asking).store.getState().phase]).toEqual(['paused', 'paused']);
  refresh();
  expect(phase()).toBe('prompt');
  answer('denied');
  await settled();
  expect(store.getState()).toMatchObject({ phase: 'done', lan: 'denied', servers: [] });
  refresh();
  expect([phase(), createServerDiscovery(asking).store.getState().phase]).toEqual(['searching', 'searching']);
});

test.each([true, false])(
  'a network that lets nothing out, on a system that asks for leave: %s',
  async (asks) => {
    storage.set('discovery.lanPrimer', 'asked');
    const closed = backend({
      asksLanAccess: asks,
      lanAccess: async () => 'unknown',
      udp: async () => ({ answers: [], blocked: false }),
      interfaces: async () => [{ address: '10.0.0.5', prefix: 24 }],
      fetchJson: () => Promise.reject(new Error('unreachable')),
    });
    const { store, focus } = createServerDiscovery(closed);
    focus();
    await vi.waitFor(() => expect(store.getState().phase).toBe('done'));
    expect(store.getState().lan).toBe(asks ? 'denied' : 'unknown');
  },
);
