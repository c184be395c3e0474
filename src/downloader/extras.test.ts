import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { DownloadRecord } from '@/downloads/records';
import { savedRecord } from '../../tests/unit/downloads';
import { type Account, startServer } from '../../tests/unit/server';
import { saveExtras } from './extras';

const files = vi.hoisted(() => new Map<string, string>());
vi.mock('@/platform/files', () => ({
  filesSupported: () => true,
  sizeOf: async () => 0,
  writeText: async (path: string, text: string) => void files.set(path, text),
  writeBytes: async (path: string) => void files.set(path, ''),
}));

let server: Awaited<ReturnType<typeof startServer>>;
let account: Account;
beforeAll(async () => {
  server = await startServer();
  account = await server.account('admin');
});
afterAll(() => {
  vi.useRealTimers();
  return server.close();
});

test('subtitles are asked for again while the server still looks for them; what it lacks is left out', async () => {
  const query = { searchTerm: 'Umbra', includeItemTypes: 'Movie', recursive: true, fields: ['MediaSources'] };
  const { Items } = await account.api.get<{ Items: DownloadRecord['item'][] }>('/Items', query);
  const sheet = {
    Width: 320,
    Height: 180,
    TileWidth: 10,
    TileHeight: 10,
    ThumbnailCount: 150,
    Interval: 1000,
  };
  const record = savedRecord({ ...Items[0], Trickplay: { any: { 320: sheet } } }, { dir: 'd' });
  await server.fail({ path: 'Subtitles/2/', status: 504, times: 2 });
  await server.fail({ path: 'Subtitles/3/', html: true });
  await server.fail({ path: 'Images/Backdrop', status: 404 });
  // To paint one takes longer than the hurried clock allows.
  await server.fail({ path: 'Images/Primary|Trickplay/320/0', json: 'a picture' });
  account.api.http.interceptors.response.use((answer) => {
    if (answer.config.responseType === 'arraybuffer') answer.headers['content-type'] = 'image/jpeg';
    return answer;
  });
  await server.fail({ path: 'Trickplay/320/1', status: 404 });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  const { serverUrl: baseUrl, key, serverId, userId, api } = account;
  let extras: Awaited<ReturnType<typeof saveExtras>> | undefined;
  void saveExtras(record, {
    api,
    userId,
    serverId,
    server: { baseUrl, key, serverId, deviceId: 'dev' },
  }).then((found) => {
    extras = found;
  });
  while (!extras) {
    await new Promise((resolve) => setImmediate(resolve));
    await vi.advanceTimersByTimeAsync(10);
  }
  expect(extras).toMatchObject({
    images: { primary: 'primary.jpg' },
    subtitles: [{ index: 2, language: 'eng' }],
    // A hotel's page came in place of the other subtitle.
    incomplete: true,
  });
  expect([...files.keys()]).toEqual(['d/primary.jpg', 'd/subtitle-2.vtt', 'd/trickplay-0.jpg']);
  expect((await server.requests(/Subtitles.2/)).map(({ status }) => status)).toEqual([504, 504, 200]);
});
