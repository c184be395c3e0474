import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { getItem } from '@/api/browse';
import { convertedFilm } from '../../tests/unit/convertedFilm';
import { PATIENCE_MS } from '../../tests/unit/patience.mjs';
import { Phone, type Served, servedFile } from '../../tests/unit/phone';
import { type Account, startServer } from '../../tests/unit/server';

// The device goes off before any of its writes, one after the other, and comes back.

let server: Awaited<ReturnType<typeof startServer>>;
let account: Account;
const items = new Map<string, BaseItemDto>();

beforeAll(async () => {
  server = await startServer();
  account = await server.account('admin');
  const { Items } = await account.api.get<{ Items: BaseItemDto[] }>('/Items', {
    recursive: true,
    includeItemTypes: ['Movie', 'Audio'],
  });
  for (const name of ['Umbra', 'Driftwood', 'Honeycomb']) {
    const { Id = '' } = Items.find((item) => item.Name === name) ?? {};
    items.set(name, await getItem(account.api, account.userId, Id));
  }
});
beforeEach(async () => {
  await server.heal();
  // The sandbox would paint each of their pictures.
  await server.fail({ path: '/Trickplay/', status: 404 });
});
afterAll(() => server.close());

const FILE = Uint8Array.from({ length: 1000 }, (_, at) => at % 251);
const CONVERTED = convertedFilm(203);

type App = Awaited<ReturnType<Phone['start']>>;
const records = (app: App) => Object.values(app.downloadsState().records);
/** Ends with the app, too: a check that went on by itself would move the stopped clocks of other tests. */
async function settled(app: App): Promise<void> {
  let isOff = false;
  void app.off.then(() => {
    isOff = true;
  });
  for (const until = Date.now() + PATIENCE_MS; !isOff; ) {
    const open = records(app).filter(({ state }) => state !== 'completed');
    if (!open.length) return;
    if (Date.now() > until) throw new Error(open.map(({ state }) => state).join());
    await new Promise((resolve) => setTimeout(resolve, 5));
  }
}
const mediaIn = (phone: Phone) => [...phone.disk].filter(([path]) => /\/media\.\w+$/.test(path));

const cases: [string, string, { quality?: number }, (request: Parameters<typeof servedFile>[0]) => Served][] =
  [
    ['a film', 'Umbra', {}, (request) => servedFile(request, FILE)],
    ['a converted film', 'Umbra', { quality: 480 }, () => ({ bytes: CONVERTED })],
    ['a song that moves to another id', 'Driftwood', {}, (request) => servedFile(request, FILE)],
  ];

test.each(cases)(
  '%s: whenever the device goes off, nothing half is called whole and nothing whole is lost',
  async (_case, name, options, serve) => {
    const item = items.get(name) ?? {};
    const saved = items.get('Honeycomb');
    let last = false;
    for (let offAt = 1; !last; offAt++) {
      if (name === 'Driftwood')
        await server.fail({ path: `^/Items/${item.Id}$`, json: { ...item, Id: saved?.Id } });
      const phone = new Phone(serve);
      const app = await phone.start(account, offAt);
      const done = app.downloads.download(item, options).then(() => settled(app));
      last = (await Promise.race([app.off, done])) !== 'off';
      const wasFinished = records(app).some(({ state }) => state === 'completed');
      const isWhole = mediaIn(phone).length > 0;
      const asked = phone.requests.length;
      if (options.quality === undefined)
        for (const [path, bytes] of mediaIn(phone)) expect([offAt, path, bytes]).toEqual([offAt, path, FILE]);

      const again = await phone.start(account);
      await settled(again);
      const [record] = records(again);
      if (!record) {
        // Not even noted down yet.
        expect([offAt, phone.requests]).toEqual([offAt, []]);
        continue;
      }
      const file = phone.disk.get(`${record.dir}/${record.mediaFile}`);
      expect([offAt, file?.length]).toEqual([offAt, record.bytesDone]);
      if (options.quality === undefined) expect(file).toEqual(FILE);
      else expect(file?.length).toBeGreaterThan(CONVERTED.length);
      if (isWhole || wasFinished) expect([offAt, phone.requests.length]).toEqual([offAt, asked]);
      expect(new Set([...phone.disk.keys()].map((path) => path.split('/')[1]))).toEqual(
        new Set([record.itemId]),
      );
      expect([...phone.disk.keys()].filter((path) => path.endsWith('.part'))).toEqual([]);
    }
  },
  30_000,
);

test('a removal that was interrupted is finished, or the download is still whole', async () => {
  for (let last = false, offAt = 1; !last; offAt++) {
    const phone = new Phone((request) => servedFile(request, FILE));
    const first = await phone.start(account);
    await first.downloads.download(items.get('Honeycomb') ?? {});
    await settled(first);
    const app = await phone.start(account, offAt);
    const removed = Promise.all(records(app).map(({ itemId }) => app.downloads.remove(itemId)));
    last = (await Promise.race([app.off, removed])) !== 'off';
    const again = await phone.start(account);
    await new Promise((resolve) => setTimeout(resolve, 50));
    const left = records(again).map(({ state, dir, mediaFile }) => [
      state,
      phone.disk.get(`${dir}/${mediaFile}`),
    ]);
    expect([offAt, left]).toEqual([offAt, offAt <= 2 ? [['completed', FILE]] : []]);
    if (!left.length) expect([...phone.disk.keys()]).toEqual([]);
  }
});

test('a file that changed on the server is never joined to the bytes of the old one', async () => {
  const changed = FILE.map((byte) => byte ^ 255).slice(0, 900);
  for (let last = false, offAt = 1; !last; offAt++) {
    let isChanged = false;
    const phone = new Phone((request) =>
      isChanged
        ? servedFile(request, changed, 'today')
        : { ...servedFile(request, FILE), bytes: FILE.slice(0, 500), breaks: true },
    );
    const first = await phone.start(account);
    await first.downloads.download(items.get('Honeycomb') ?? {});
    await vi.waitFor(() => expect(records(first)[0]?.state).toBe('failed'));
    isChanged = true;
    const retry = (app: App) => {
      for (const { itemId } of records(app)) app.downloads.retry(itemId);
      return settled(app);
    };
    const app = await phone.start(account, offAt);
    last = (await Promise.race([app.off, retry(app)])) !== 'off';
    await retry(await phone.start(account));
    expect([offAt, mediaIn(phone).map(([, bytes]) => bytes)]).toEqual([offAt, [changed]]);
  }
});
