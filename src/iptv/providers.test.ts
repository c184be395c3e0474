import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { startSandbox } from '../../sandbox/start';
import { iptv } from './iptv';
import { iptvState } from './store';

const files = vi.hoisted(() => new Map<string, string>());
vi.mock('@/platform/files', () => ({
  filesSupported: () => true,
  readText: async (path: string) => files.get(path) ?? null,
  writeText: async (path: string, text: string) => {
    await new Promise((resolve) => setTimeout(resolve, 5));
    files.set(path, text);
  },
  remove: async (path: string) => {
    for (const name of files.keys()) if (name.startsWith(path)) files.delete(name);
  },
}));

let aerial: Awaited<ReturnType<typeof startSandbox>>;
beforeAll(async () => {
  aerial = await startSandbox({ name: 'Aerial' });
});
afterAll(() => aerial.close());

const signIn = (userId: string) =>
  useSessionStore.getState().signIn({
    serverUrl: 'http://localhost',
    serverId: 'den',
    serverName: 'Den',
    serverVersion: null,
    userId,
    userName: userId,
    userImageTag: null,
    token: userId,
  });
beforeEach(() => signIn('mara'));

test('a provider is added', async () => {
  const id = await iptv.save({
    kind: 'xtream',
    name: '',
    server: aerial.url,
    username: 'aerial',
    password: 'aerial',
    userAgent: null,
  });
  console.log(id, iptvState().data[id]?.channels.length, iptvState().data[id]?.channels[0], [
    ...files.keys(),
  ]);
  const m = await iptv.save({
    kind: 'm3u',
    name: '',
    playlistUrl: `${aerial.url}/tv.m3u`,
    guideUrl: null,
    userAgent: null,
  });
  await vi.waitFor(() => expect(iptvState().guideStatus[m]).toBe('ready'), 10000);
  console.log(
    iptvState().providers,
    iptvState().data[m]?.channels.length,
    Object.keys(iptvState().guides[m]?.channels ?? {}).length,
    [...files.keys()],
  );
});
