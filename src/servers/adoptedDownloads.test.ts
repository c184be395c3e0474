import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test, vi } from 'vitest';
import { Phone, servedFile } from '../../tests/unit/phone';
import { startServer } from '../../tests/unit/server';

const FILE = Uint8Array.of(1, 2, 3);
const PICTURES_MS = 200;

test('a song whose server is set up anew while its pictures come keeps its file, and moves over', async () => {
  const [den, anew] = await Promise.all([startServer(), startServer({ installation: 'again' })]);
  const account = await den.account('admin');
  const { api, ...session } = await anew.account('admin');
  const query = { recursive: true, includeItemTypes: ['Audio'], limit: 1 };
  const { Items } = await account.api.get<{ Items: [BaseItemDto] }>('/Items', query);
  await den.fail({ path: '/Images/', delayMs: PICTURES_MS });
  const phone = new Phone((request) => servedFile(request, FILE));
  const app = await phone.start(account);
  await app.downloads.download(Items[0]);
  await vi.waitFor(() => expect([...phone.disk.keys()].join()).toMatch(/media\.\w+$/), { interval: 5 });

  (await import('@/accounts/session')).useSessionStore.getState().signIn(session);
  (await import('@/settings/keep')).keep('servers.moves', { [den.id]: anew.id });
  (await import('./adoption')).resumeReinstalls();
  const song = () => Object.values(app.downloadsState().records)[0];
  await vi.waitFor(() => expect(song()).toMatchObject({ serverId: anew.id, state: 'completed' }));
  // By then the old server's pictures have come, too.
  await new Promise((resolve) => setTimeout(resolve, PICTURES_MS + 50));
  expect(phone.disk.get(`${song()?.dir}/${song()?.mediaFile}`)).toEqual(FILE);
  await Promise.all([den.close(), anew.close()]);
});
