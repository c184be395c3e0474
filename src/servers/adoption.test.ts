import { beforeEach, expect, test, vi } from 'vitest';
import { keyOf } from '@/accounts/keys';
import { useSessionStore } from '@/accounts/session';
import { readJson, writeJson } from '@/accounts/stores';
import { loadProviders } from '@/iptv/store';
import { showAlert } from '@/platform/alert';
import { useToastStore } from '@/ui/toast';
import { askIfReinstalled, finishReinstall, resumeReinstalls } from './adoption';

const { records, offline } = vi.hoisted(() => ({
  records: {} as Record<string, object>,
  offline: vi.fn(() => Promise.reject(new Error('Network Error'))),
}));
vi.mock('@/platform/alert', () => ({ showAlert: vi.fn() }));
vi.mock('axios', async (original) => {
  const axios = (await original<typeof import('axios')>()).default;
  return { default: { ...axios, create: () => axios.create({ adapter: offline }) } };
});
vi.mock('@/downloads/store', () => ({
  downloadsState: () => ({ records, collections: {} }),
  replaceDownloads: vi.fn(),
  putRecords: (changed: { itemId: string }[]) => {
    for (const record of changed) records[record.itemId] = record;
  },
}));

const session = (serverId: string, serverUrl: string, serverName: string) => ({
  serverId,
  serverUrl,
  serverName,
  serverVersion: null,
  userId: `sam-${serverId}`,
  userName: 'sam',
  userImageTag: null,
  token: `token-${serverId}`,
  key: keyOf(`token-${serverId}`),
});
const servers = () => useSessionStore.getState().accounts.servers;

/** Answers the question, and gives its text. */
function answer(button: 'Yes' | 'No' | null) {
  vi.mocked(showAlert).mockImplementation((_title, _message, buttons, options) => {
    if (button) buttons?.find(({ text }) => text === button)?.onPress?.();
    else options?.onDismiss?.();
  });
}

beforeEach(() => {
  vi.mocked(showAlert).mockReset();
  for (const id of Object.keys(records)) delete records[id];
  for (const { id } of servers()) useSessionStore.getState().removeServer(id);
  useSessionStore.getState().signIn(session('old', 'http://den.lan:8096', 'Den'));
  useSessionStore.getState().updateServer('old', { mode: 'internal' });
});

test.each([
  ['the same address', { id: 'new', name: 'Attic', url: 'http://DEN.lan:8096/' }, 'Yes', 'old'],
  ['the same name', { id: 'new', name: ' den', url: 'https://10.0.0.9' }, 'Yes', 'old'],
  ['No', { id: 'new', name: 'Den', url: 'https://10.0.0.9' }, 'No', null],
  ['a dismissed question', { id: 'new', name: 'Den', url: 'https://10.0.0.9' }, null, null],
] as const)('%s', async (_case, server, button, id) => {
  answer(button);
  expect(await askIfReinstalled(server)).toBe(id);
  expect(showAlert).toHaveBeenCalledWith(
    'Same server?',
    'Is this the same server as Den? It then keeps the addresses and settings of Den.',
    expect.anything(),
    expect.anything(),
  );
});

test('a saved server and a stranger are not asked about', async () => {
  expect(await askIfReinstalled({ id: 'OLD', name: 'Den', url: 'http://den.lan:8096' })).toBeNull();
  expect(await askIfReinstalled({ id: 'new', name: '', url: 'https://10.0.0.9' })).toBeNull();
  expect(showAlert).not.toHaveBeenCalled();
});

test('only a server that the user confirmed is replaced, once', async () => {
  const fresh = session('another', 'https://10.0.0.9', 'Den');
  useSessionStore.getState().signIn(fresh);
  await finishReinstall('old', fresh);
  expect(servers()).toHaveLength(2);

  useSessionStore.getState().removeServer('another');
  answer('Yes');
  await askIfReinstalled({ id: 'another', name: 'Den', url: fresh.serverUrl });
  useSessionStore.getState().signIn(fresh);
  await finishReinstall('old', fresh);
  expect(servers()).toMatchObject([
    {
      id: 'another',
      mode: 'internal',
      addresses: [{ url: 'https://10.0.0.9' }, { url: 'http://den.lan:8096' }],
    },
  ]);
});

test("a user's Live TV providers and extension downloads go along, what the old server shared does not", async () => {
  const reel = (itemId: string, account: string) => ({
    itemId,
    serverId: 'old',
    source: { kind: 'extension', account },
  });
  records.mine = reel('mine', 'old.sam-old');
  records.theirs = reel('theirs', 'old.kim');
  const provider = (id: string) => ({ id, kind: 'm3u' as const, name: id, createdAt: 1, updatedAt: 1 });
  const stored = {
    schemaVersion: 1,
    providers: { mine: provider('mine'), sh_theirs: provider('sh_theirs') },
    order: ['sh_theirs', 'mine'],
    startWith: 'mine',
  };
  writeJson('iptv.providers.old.sam-old', stored);
  answer('Yes');
  const fresh = session('new', 'https://10.0.0.9', 'Den');
  await askIfReinstalled({ id: 'new', name: 'Den', url: fresh.serverUrl });
  useSessionStore.getState().signIn(fresh);
  await finishReinstall('old', fresh);
  expect(loadProviders({ serverId: 'new', userId: 'sam-new' })).toMatchObject({
    order: ['mine'],
    startWith: 'mine',
  });
  expect(records.mine).toMatchObject({ serverId: 'new', source: { account: 'new.sam-new' } });
  // What others have from it can still be deleted.
  expect(servers()).toMatchObject([{ id: 'old', users: [] }, { id: 'new' }]);
});

test('a move that the end of the app interrupted goes on at the next start, and only once', async () => {
  const begun = { old: 'new', attic: 'another' };
  writeJson('servers.moves', begun);
  resumeReinstalls();
  expect(readJson('servers.moves', null)).toEqual(begun);

  useSessionStore.getState().signIn(session('new', 'https://10.0.0.9', 'Den'));
  resumeReinstalls();
  await vi.waitFor(() => expect(servers()).toMatchObject([{ id: 'new', mode: 'internal' }]));
  expect(readJson('servers.moves', null)).toEqual({ attic: 'another' });
});

test('without any answer for minutes the downloads keep their old server', async () => {
  vi.useFakeTimers();
  records.a = { itemId: 'a', serverId: 'old', source: { kind: 'jellyfin' }, item: { Type: 'Movie' } };
  answer('Yes');
  const fresh = session('new', 'https://10.0.0.9', 'Den');
  await askIfReinstalled({ id: 'new', name: 'Den', url: fresh.serverUrl });
  useSessionStore.getState().signIn(fresh);
  const finished = finishReinstall('old', fresh);
  await vi.advanceTimersByTimeAsync(400_000);
  await finished;
  expect(offline).toHaveBeenCalledTimes(4);
  expect(servers()).toMatchObject([{ id: 'old', users: [] }, { id: 'new' }]);
  expect(useToastStore.getState().current?.text).toBe('Moved 0 of 1 downloads');
});
