import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { bookByFile } from '@/api/books';
import { getItem } from '@/api/browse';
import type { DownloadRecord } from '@/downloads/records';
import { convertedFilm } from '../../tests/unit/convertedFilm';
import { Phone, type Served, servedFile } from '../../tests/unit/phone';
import { type Account, startServer } from '../../tests/unit/server';
import type { Origin } from './origins';

vi.setConfig({ testTimeout: 30_000 });

let server: Awaited<ReturnType<typeof startServer>>;
let account: Account;
let family: Account;
let library: BaseItemDto[];

beforeAll(async () => {
  server = await startServer();
  account = await server.account('admin');
  family = await server.account('family');
  const query = { recursive: true, includeItemTypes: ['Movie', 'Audio', 'MusicAlbum', 'Series'] };
  library = (await account.api.get<{ Items: BaseItemDto[] }>('/Items', query)).Items;
});
beforeEach(async () => {
  await server.heal();
  // The sandbox would paint each of their pictures.
  await server.fail({ path: '/Trickplay/', status: 404 });
});
afterAll(() => server.close());

const itemNamed = (name: string) =>
  getItem(account.api, account.userId, library.find((item) => item.Name === name)?.Id ?? '');

const FILE = Uint8Array.from({ length: 1000 }, (_, at) => at % 251);
const serveFile = (request: Parameters<typeof servedFile>[0]) => servedFile(request, FILE);

type App = Awaited<ReturnType<Phone['start']>>;
const records = (app: App): DownloadRecord[] => Object.values(app.downloadsState().records);
const stateOf = (app: App) => records(app).map(({ state }) => state);
const untilAll = (app: App, state: DownloadRecord['state']) =>
  vi.waitFor(() => expect(new Set(stateOf(app))).toEqual(new Set([state])), { interval: 5 });
const toastIn = async () => (await import('@/ui/toast')).useToastStore.getState().current?.text;

test('an album downloads two songs at a time, in its order, with covers and lyrics', async () => {
  const phone = new Phone(serveFile);
  const app = await phone.start(account);
  const album = await itemNamed('Blue Kitchen');
  let most = 0;
  const open = new Set<string>();
  const begun = new Set<string>();
  app.useDownloadsStore.subscribe(({ records: all }) => {
    for (const { itemId, bytesDone, state } of Object.values(all)) {
      if (state === 'downloading') begun.add(itemId);
      if (state === 'downloading' && bytesDone > 0 && bytesDone < 1000) open.add(itemId);
      else open.delete(itemId);
    }
    most = Math.max(most, open.size);
  });
  await app.downloads.download(album);
  expect(await toastIn()).toBe('Downloading 6 songs');
  await untilAll(app, 'completed');
  expect(most).toBe(2);
  // Android lets a job begin only while the app is on the screen: at the first press, until the last song is there.
  expect([phone.notices[0], phone.notices.indexOf(null)]).toEqual(['Downloads', phone.notices.length - 1]);
  const songs = records(app);
  expect(songs.map(({ group }) => group.name)).toEqual(Array(6).fill('Blue Kitchen'));
  expect([...begun]).toEqual(songs.map(({ itemId }) => itemId));
  expect(phone.requests).toHaveLength(6);
  expect(songs.every(({ images, dir }) => phone.disk.has(`${dir}/${images.primary}`))).toBe(true);
  const [collection] = Object.values(app.downloadsState().collections);
  expect(collection?.itemIds).toEqual(songs.map(({ itemId }) => itemId));

  await app.downloads.removeGroup(album.Id ?? '');
  expect([records(app), Object.keys(app.downloadsState().collections)]).toEqual([[], []]);
  expect([...phone.disk.keys()]).toEqual([]);
});

test.each<[string, (path: string) => Served, string]>([
  [
    'a lost connection',
    () => ({
      ...servedFile({ id: '', url: '', headers: {} }, FILE),
      bytes: FILE.slice(0, 500),
      breaks: true,
    }),
    'The connection was lost',
  ],
  [
    'an answer that ends early',
    () => ({ headers: { 'Content-Length': '1000' }, bytes: FILE.slice(0, 500) }),
    'The connection was lost',
  ],
  ['a file that is gone', () => ({ status: 404 }), 'The server does not have this file any more'],
  ['an expired token', () => ({ status: 401 }), 'The server did not allow the download'],
  ['a broken server', () => ({ status: 502 }), 'Server error (HTTP 502)'],
  [
    "a hotel's page",
    () => ({ headers: { 'content-type': 'text/html; charset=utf-8' }, bytes: FILE.slice(0, 60) }),
    'The answer makes no sense',
  ],
  ['an empty file', () => ({ headers: {}, bytes: new Uint8Array() }), 'The file is empty'],
])(
  '%s fails the download with a text of its own, and a retry brings the rest',
  async (_case, serve, error) => {
    let isBroken = true;
    const phone = new Phone((request) => (isBroken ? serve(request.url) : serveFile(request)));
    const app = await phone.start(account);
    await app.downloads.download(await itemNamed('Driftwood'));
    await untilAll(app, 'failed');
    expect(records(app)[0]).toMatchObject({ error, attempts: 1, retryAt: expect.any(Number) });
    isBroken = false;
    app.downloads.retry(records(app)[0]?.itemId ?? '');
    await untilAll(app, 'completed');
    expect([...phone.disk].find(([path]) => /media/.test(path))?.[1]).toEqual(FILE);
  },
);

test('while the server is out of reach the queue waits for it', async () => {
  const phone = new Phone(serveFile);
  const app = await phone.start(account);
  const { useOnlineStore } = await import('@/net/reachability');
  useOnlineStore.setState({ reachable: false });
  await app.downloads.download(await itemNamed('Driftwood'));
  await app.downloads.resumeAll();
  expect([stateOf(app), phone.requests]).toEqual([['queued'], []]);
  useOnlineStore.setState({ reachable: true });
  await app.downloads.resumeAll();
  await untilAll(app, 'completed');
});

test.each([
  ['a song that comes bit by bit', 7, (from: number) => Math.min(1000, from + 125)],
  ['a song that nothing comes of', 0, (_from: number, tries: number) => (tries < 8 ? 0 : 1000)],
])('on a line that always breaks, %s is never given up', async (_case, further, reach) => {
  let tries = 0;
  const phone = new Phone((request) => {
    tries += 1;
    const from = Number(/\d+/.exec(request.headers.Range ?? '') ?? 0);
    const to = reach(from, tries);
    const served = serveFile(request);
    return { ...served, bytes: FILE.slice(from, to), breaks: to < 1000 };
  });
  const app = await phone.start(account);
  await app.downloads.download(await itemNamed('Driftwood'));
  for (let done = 1; done < 8; done++) {
    await vi.waitFor(() => expect([tries, ...stateOf(app)]).toEqual([done, 'failed']), { interval: 5 });
    // Its time has come.
    const [record] = records(app) as [DownloadRecord];
    expect(record).toMatchObject({ attempts: further ? 1 : done, retryAt: expect.any(Number) });
    app.putRecord({ ...record, retryAt: 1 });
    app.downloads.retry('');
  }
  // Its time has not come, but the server is back.
  const { useOnlineStore } = await import('@/net/reachability');
  for (const reachable of [false, true]) useOnlineStore.setState({ reachable });
  await untilAll(app, 'completed');
  expect([...phone.disk].find(([path]) => /media/.test(path))?.[1]).toEqual(FILE);
});

test('what fails as the server comes back has failed for the first time', async () => {
  let answer: Served = {
    ...serveFile({ id: '', url: '', headers: {} }),
    bytes: new Uint8Array(),
    breaks: true,
  };
  const phone = new Phone(() => answer);
  const app = await phone.start(account);
  await app.downloads.download(await itemNamed('Driftwood'));
  await untilAll(app, 'failed');
  const [record] = records(app) as [DownloadRecord];
  app.putRecord({ ...record, attempts: 3 });
  answer = { status: 500 };
  const { useOnlineStore } = await import('@/net/reachability');
  for (const reachable of [false, true]) useOnlineStore.setState({ reachable });
  const error = 'Server error (HTTP 500)';
  await vi.waitFor(() => expect(records(app)[0]).toMatchObject({ error, attempts: 1 }));
});

test('a film in two files is one thing, with the files in their order', async () => {
  const app = await new Phone(serveFile).start(account);
  const film = await itemNamed('Zero Gravity Waltz');
  await server.fail({ path: '/AdditionalParts', drop: true, times: 1 });
  await app.downloads.download(film);
  expect(records(app)).toEqual([]);
  await app.downloads.download(film);
  await untilAll(app, 'completed');
  const { groupsOf } = await import('@/downloads/lists');
  const groups = groupsOf(app.downloadsState().records, {});
  expect(groups.map(({ name, records: files }) => [name, files[0]?.itemId, files.length])).toEqual([
    [film.Name, film.Id, 2],
  ]);
});

test('a book that shares its folder with another is downloaded whole, and alone', async () => {
  const app = await new Phone(serveFile).start(account);
  const query = { recursive: true, includeItemTypes: ['AudioBook'], fields: ['ParentId'] };
  const { Items } = await account.api.get<{ Items: BaseItemDto[] }>('/Items', query);
  await app.downloads.download(bookByFile(Items.filter(({ Album }) => /^Fog/.test(Album ?? ''))));
  expect(await toastIn()).toBe('Downloading 2 parts');
  await untilAll(app, 'completed');
  const { groupsOf } = await import('@/downloads/lists');
  const groups = groupsOf(app.downloadsState().records, {});
  expect(groups.map(({ name, item, records: files }) => [name, item.Type, files.length])).toEqual([
    ['Fog over the Allotments', 'AudioBook', 2],
  ]);

  const { statusOf } = await import('@/downloads/status');
  const [first, second] = records(app);
  const shown = () => statusOf(first?.itemId ?? '', app.downloadsState(), 2).state;
  expect(shown()).toBe('completed');
  await app.downloads.remove(second?.itemId ?? '');
  expect(shown()).toBe('none');
});

test('a full disk keeps what is there, and says so', async () => {
  const phone = new Phone(serveFile);
  const app = await phone.start(account);
  phone.isFull = (path) => path.endsWith('.part') && (phone.disk.get(path)?.length ?? 0) >= 500;
  await app.downloads.download(await itemNamed('Driftwood'));
  await untilAll(app, 'failed');
  expect(records(app)[0]?.error).toBe('Not enough free space');
  phone.isFull = () => false;
  app.downloads.retry(records(app)[0]?.itemId ?? '');
  await untilAll(app, 'completed');
  expect(phone.requests.at(-1)?.headers).toEqual({ Range: 'bytes=500-', 'If-Range': 'yesterday' });

  phone.isFull = () => true;
  await app.downloads.download(await itemNamed('Honeycomb'));
  await vi.waitFor(() => expect(records(app)[1]?.error).toBe('Not enough free space'));
});

test("a paused film goes on at its server's new address, and keeps its bytes when a hotel's page comes in its place", async () => {
  let isHotel = false;
  const phone = new Phone((request) =>
    isHotel ? { headers: { 'Content-Type': 'text/html' }, bytes: FILE.slice(0, 60) } : serveFile(request),
  );
  const app = await phone.start(account);
  await app.downloads.download(await itemNamed('Driftwood'));
  await vi.waitFor(() => expect(records(app)[0]?.bytesDone).toBeGreaterThan(0), { interval: 1 });
  await app.downloads.pauseAll();
  const bytes = records(app)[0]?.bytesDone;

  const { useSessionStore } = await import('@/accounts/session');
  const url = server.url.replace('localhost', '127.0.0.1');
  const addresses = [server.url, url].map((it) => ({ url: it, kind: 'internal' as const }));
  useSessionStore.getState().updateServer(account.serverId, { addresses });
  useSessionStore.getState().setServerUrl(account.serverId, url);
  isHotel = true;
  await app.downloads.resumeAll();
  await untilAll(app, 'failed');
  isHotel = false;
  await app.downloads.resumeAll();
  await untilAll(app, 'completed');
  // After the failure the app may have found its server at the old address again.
  const [, moved, again] = phone.requests;
  expect(moved?.url.startsWith(url)).toBe(true);
  expect([moved, again].map((it) => it?.headers.Range)).toEqual(Array(2).fill(`bytes=${bytes}-`));
});

/** At 320 kbit/s, after a picture of the cover. */
const convertedSong = (seconds: number, before = 'ID3\x03\0\0\0\0\0\x09a picture') => {
  const frame = Buffer.alloc(1044);
  frame.writeUInt32BE(0xfffbe000);
  const frames = Array<Buffer>(Math.ceil((seconds * 44_100) / 1152)).fill(frame);
  return new Uint8Array(Buffer.concat([Buffer.from(before), ...frames]));
};

test.each([
  ['film', 'Umbra', convertedFilm, 200],
  ['song', 'Quiet Engine', convertedSong, 310],
])(
  'a conversion that breaks on the server is no %s, and begins anew',
  async (_kind, name, converted, whole) => {
    let seconds = 120;
    const phone = new Phone(() => ({ bytes: converted(seconds) }));
    const app = await phone.start(account);
    await app.downloads.download(await itemNamed(name), { quality: 480 });
    await untilAll(app, 'failed');
    expect(records(app)[0]?.error).toBe('The server stopped converting this file too early');
    expect([...phone.disk.keys()].filter((path) => /media/.test(path))).toEqual([]);
    seconds = whole;
    app.downloads.retry(records(app)[0]?.itemId ?? '');
    await untilAll(app, 'completed');
    expect(phone.requests.map(({ headers }) => headers)).toEqual([{}, {}]);
  },
);

test('a song that the server sends as it is, though it was to be converted, is whole', async () => {
  // What looks like an MP3 file's frames stands in any file.
  const app = await new Phone(() => ({ bytes: convertedSong(120, 'fLaC') })).start(account);
  await app.downloads.download(await itemNamed('Quiet Engine'));
  await untilAll(app, 'completed');
  expect(records(app)[0]?.method).toBe('transcode');
});

test('a paused film goes on from its bytes, a paused conversion from the start', async () => {
  const phone = new Phone((request) =>
    request.url.includes('static=true') ? serveFile(request) : { bytes: FILE },
  );
  const app = await phone.start(account);
  for (const quality of [0, 480]) {
    await app.downloads.download(await itemNamed('Umbra'), { quality });
    await vi.waitFor(() => expect(records(app)[0]?.bytesDone).toBeGreaterThan(0), { interval: 1 });
    await app.downloads.pauseAll();
    const [film] = records(app);
    expect(film?.state).toBe('paused');
    expect(film?.bytesDone).toBe(
      quality ? 0 : phone.disk.get(`${film?.dir}/${film?.mediaFile}.part`)?.length,
    );
    await app.downloads.resumeAll();
    await untilAll(app, 'completed');
    expect(phone.requests.at(-1)?.headers.Range?.slice(0, 6)).toBe(quality ? undefined : 'bytes=');
    await app.downloads.remove(film?.itemId ?? '');
  }
});

test('who downloads an album from a slow server soon reads that it was heard', async () => {
  const app = await new Phone(serveFile).start(account);
  const album = await itemNamed('Blue Kitchen');
  await server.fail({ path: '/Items$', delayMs: 1500, times: 1 });
  const asked = app.downloads.download(album);
  await vi.waitFor(async () => expect(await toastIn()).toBe('Preparing the download…'), 5000);
  await asked;
  expect(await toastIn()).toBe('Downloading 6 songs');
});

test.each([
  ['films in several files come whole', 'Zero Gravity Waltz', 2],
  ['a film with picture subtitles comes as it is stored', 'Sundial', 1],
])('%s', async (_case, name, files) => {
  const phone = new Phone(serveFile);
  const app = await phone.start(account);
  await app.downloads.download(await itemNamed(name));
  await untilAll(app, 'completed');
  expect(records(app).map(({ method }) => method)).toEqual(Array(files).fill('original'));
});

test('what an account may not do, it is told', async () => {
  const phone = new Phone(serveFile);
  for (const [rights, quality, text] of [
    [{ EnableContentDownloading: false }, 0, 'Your account may not download.'],
    [
      { EnableVideoPlaybackTranscoding: false },
      720,
      'Your account can only download originals. Choose "Original" in the settings.',
    ],
  ] as const) {
    await server.fail({ path: '^/Users/Me$', json: { Id: account.userId, Policy: rights } });
    const app = await phone.start(account);
    await app.downloads.download(await itemNamed('Umbra'), { quality });
    expect([await toastIn(), records(app)]).toEqual([text, []]);
    await server.heal();
  }
});

test('downloads go on for their own account whoever is signed in, and wait for one that left', async () => {
  const phone = new Phone(serveFile);
  const app = await phone.start(family);
  await app.downloads.download(await itemNamed('Driftwood'));
  await untilAll(app, 'completed');
  const song = records(app)[0];
  const store = async () => (await import('@/accounts/session')).useSessionStore.getState();
  if (!song) throw new Error('There is no song.');

  const queued: DownloadRecord = { ...song, state: 'queued', completedAt: null };
  const { api, ...admin } = account;
  (await store()).signIn(admin);
  (await store()).removeUser(family);
  await app.downloads.remove(song.itemId);
  app.putRecord(queued);
  app.downloads.retry('');
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(stateOf(app)).toEqual(['queued']);

  const { api: _, ...session } = family;
  (await store()).signIn(session);
  (await store()).switchTo(admin);
  app.downloads.retry('');
  await untilAll(app, 'completed');
  expect(phone.requests.at(-1)?.url).toContain(`ApiKey=${family.token}`);
});

test('what another origin offers goes through the same queue, once that origin is there', async () => {
  const phone = new Phone(serveFile);
  const app = await phone.start(account);
  await app.downloads.download(await itemNamed('Blue Kitchen'));
  await untilAll(app, 'completed');
  const [song] = records(app);
  if (!song) throw new Error('no song');
  const source = {
    kind: 'extension',
    extId: 'reel',
    mediaId: '7',
    account: '',
    download: '',
    title: 'Reel',
  } as const;
  const film: DownloadRecord = {
    ...song,
    itemId: 'ext:reel:7',
    source,
    dir: 'downloads/reel',
    state: 'queued',
    order: 99,
  };
  const stored = () => app.downloadsState().records[film.itemId];
  app.putRecords([film]);
  const { installOrigin } = await import('./origins');
  const { Refusal } = await import('./failureText');
  const { downloadManager } = await import('./manager');
  const plan = {
    url: 'https://reel.example.org/7',
    file: 'media.mkv',
    method: 'original',
    mediaSourceId: '',
    expectedBytes: null,
  } as const;
  const { group, item, sort, method, mediaSourceId } = film;
  const facts = { group, item, sort, method, mediaSourceId, mediaFile: plan.file, bytesTotal: null };
  const prepare = vi
    .fn<Origin['prepare']>()
    .mockRejectedValueOnce(new Refusal('Reel is closed today.'))
    .mockResolvedValueOnce({ progress: 0.5, retryAfter: null })
    .mockResolvedValue({ plan, facts, headers: { 'X-Pass': 'reel' } });
  downloadManager.tick();
  expect(stored()?.state).toBe('queued');
  installOrigin('extension', {
    isOwned: () => true,
    isCutOff: () => false,
    isAt: () => true,
    prepare,
    extras: async () => ({ images: { primary: 'primary.jpg' } }),
  });
  downloadManager.tick();
  await vi.waitFor(() => expect(stored()?.error).toBe('Reel is closed today.'));
  app.patchRecord(film.itemId, (it) => ({ ...it, state: 'queued' }));
  downloadManager.tick();
  await vi.waitFor(() => expect(stored()).toMatchObject({ state: 'preparing', prepare: { progress: 0.5 } }));
  app.patchRecord(film.itemId, (it) => ({ ...it, retryAt: 0 }));
  downloadManager.tick();
  await vi.waitFor(() =>
    expect(stored()).toMatchObject({ state: 'completed', images: { primary: 'primary.jpg' } }),
  );
  expect(phone.requests.at(-1)).toMatchObject({ url: plan.url, headers: { 'X-Pass': 'reel' } });
});

test('a download whose token died goes on where it was after the next sign-in', async () => {
  const { token } = account;
  let isFirst = true;
  const phone = new Phone((request) => {
    const served = serveFile(request);
    if (!isFirst) return request.url.includes(token) ? { status: 401 } : served;
    isFirst = false;
    return { ...served, bytes: FILE.slice(0, 500), breaks: true };
  });
  const app = await phone.start(account);
  await app.downloads.download(await itemNamed('Driftwood'));
  for (const error of ['The connection was lost', 'The server did not allow the download']) {
    await vi.waitFor(() => expect(records(app)[0]).toMatchObject({ state: 'failed', error }));
    app.putRecord({ ...(records(app)[0] as DownloadRecord), retryAt: 1 });
    if (/lost/.test(error)) app.downloads.retry('');
  }
  const { useSessionStore } = await import('@/accounts/session');
  useSessionStore.getState().signOut();
  app.downloads.retry('');
  expect(stateOf(app)).toEqual(['queued']);
  account = await server.account('admin');
  const { api, ...again } = account;
  useSessionStore.getState().signIn(again);
  app.downloads.retry('');
  await untilAll(app, 'completed');
  expect(phone.requests.at(-1)?.headers.Range).toBe('bytes=500-');
});

test.each<[string, object]>([
  ['a busy server', { status: 503 }],
  ['a tunnel without its server', { status: 530 }],
  ["a hotel's page", { html: true }],
  ["a gateway's excuse", { json: { error: 'Sign in to this network.' } }],
])('after %s pictures and lyrics come once the server answers again', async (_case, fault) => {
  const phone = new Phone(serveFile);
  await server.fail({ path: '/Images/|/Lyrics', times: 100, ...fault });
  const app = await phone.start(account);
  await app.downloads.download(await itemNamed('Driftwood'));
  await untilAll(app, 'completed');
  expect(records(app)[0]).toMatchObject({ images: {}, hasLyrics: false, incomplete: true });
  await server.heal();
  const again = await phone.start(account);
  await vi.waitFor(() => expect(records(again)[0]?.incomplete).toBeUndefined());
  expect(records(again)[0]).toMatchObject({ images: { primary: 'primary.jpg' }, hasLyrics: true });
  const names = [...phone.disk.keys()].map((path) => path.split('/').at(-1));
  expect(names).toEqual(expect.arrayContaining(['primary.jpg', 'lyrics.json']));
});

test('a failed download is brought by whoever asks next, also under another id', async () => {
  const song = await itemNamed('Honeycomb');
  let isBroken = true;
  const phone = new Phone((request) => (isBroken ? { status: 404 } : serveFile(request)));
  const app = await phone.start(family);
  await app.downloads.download(song);
  await untilAll(app, 'failed');
  isBroken = false;

  const { useSessionStore } = await import('@/accounts/session');
  const { api, ...admin } = account;
  useSessionStore.getState().signIn(admin);
  useSessionStore.getState().removeUser(family);
  await app.downloads.download(song);
  await untilAll(app, 'completed');
  expect(phone.requests.at(-1)?.url).toContain(`ApiKey=${account.token}`);

  app.putRecord({ ...(records(app)[0] as DownloadRecord), state: 'paused' });
  const catalogSong = await itemNamed('Driftwood');
  await server.fail({ path: `^/Items/${catalogSong.Id}$`, json: { ...catalogSong, Id: song.Id } });
  await app.downloads.download(catalogSong);
  await vi.waitFor(() => expect([records(app).length, ...stateOf(app)]).toEqual([1, 'completed']));
});

// What earlier runs and earlier versions left

test('a start finds what is there, misses what is gone, and clears away what belongs to nobody', async () => {
  const phone = new Phone(serveFile);
  const first = await phone.start(account);
  await first.downloads.download(await itemNamed('Blue Kitchen'));
  await untilAll(first, 'completed');
  const [song] = records(first);
  phone.disk.delete(`${song?.dir}/${song?.mediaFile}`);
  // As after a new server took the place of an old one.
  const [album] = Object.values(first.downloadsState().collections);
  if (album) first.replaceDownloads(first.downloadsState().records, { anew: { ...album, id: 'anew' } });
  phone.disk.set(`${album?.dir}/primary.jpg`, FILE);
  phone.disk.set('downloads/left/media.mp3', FILE);
  phone.disk.set('downloads/collections/left/primary.jpg', FILE);
  const app = await phone.start(account);
  await vi.waitFor(async () =>
    expect(await toastIn()).toBe(`${song?.item.Name} is no longer on this device`),
  );
  expect(stateOf(app).sort()).toEqual([...Array(5).fill('completed'), 'failed']);
  expect([...phone.disk.keys()].filter((path) => path.includes('/left/'))).toEqual([]);
  expect(phone.disk.has(`${album?.dir}/primary.jpg`)).toBe(true);
  app.downloads.downloadAgain(records(app).map(({ itemId }) => itemId));
  await untilAll(app, 'completed');
});

test.each([
  ['that nobody can read', '{"schemaVersion":4,"records":{}}'],
  ['that is gone', undefined],
])('a list of downloads %s costs no file, and is made anew from them', async (_case, text) => {
  const phone = new Phone(serveFile);
  const first = await phone.start(account);
  for (const name of ['Driftwood', 'Umbra']) await first.downloads.download(await itemNamed(name));
  await untilAll(first, 'completed');
  const keys = ['downloads.records', 'downloads.records.v3'].map((key) => `quorvane ${key}`);
  for (const key of keys)
    if (text) phone.values.set(key, text);
    else phone.values.delete(key);
  const app = await phone.start(account);
  await vi.waitFor(() => expect(records(app)).toHaveLength(2));
  const lasting = ({ itemId, group, kind, serverId, images, subtitles, hasLyrics }: DownloadRecord) => ({
    itemId,
    group,
    kind,
    serverId,
    images,
    subtitles,
    hasLyrics,
  });
  const sorted = (it: App) =>
    records(it)
      .map(lasting)
      .sort((a, b) => a.itemId.localeCompare(b.itemId));
  expect(sorted(app)).toEqual(sorted(first));
  expect(phone.values.get(`${keys[1]}.unreadable`)).toBe(text);
});

test('half a file that an earlier version gave its real name is not taken for a whole one', async () => {
  const film = convertedFilm(200);
  const phone = new Phone((request) =>
    request.url.includes('static=true') ? serveFile(request) : { bytes: film },
  );
  for (const [quality, half] of [
    [0, FILE.slice(0, 400)],
    [480, convertedFilm(80)],
  ] as const) {
    const first = await phone.start(account);
    await first.downloads.download(await itemNamed('Umbra'), { quality });
    await untilAll(first, 'completed');
    const [record] = records(first);
    if (!record) throw new Error('There is no film.');
    const { itemId, dir, mediaFile, bytesDone } = record;
    first.putRecord({
      ...record,
      state: 'queued',
      bytesDone: half.length,
      bytesTotal: quality ? 100_000 : 1000,
    });
    phone.disk.set(`${dir}/${mediaFile}`, half);
    const app = await phone.start(account);
    if (quality) await untilAll(app, 'failed');
    app.downloads.retry(itemId);
    await untilAll(app, 'completed');
    expect(phone.disk.get(`${dir}/${mediaFile}`)).toHaveLength(bytesDone);
    expect(phone.requests.at(-1)?.headers.Range).toBe(quality ? undefined : 'bytes=400-');
    await app.downloads.remove(itemId);
  }
});

test('a whole conversion stays, also when the full device could not note its size down', async () => {
  const phone = new Phone(() => ({ bytes: convertedFilm(200) }));
  const first = await phone.start(account);
  await first.downloads.download(await itemNamed('Umbra'), { quality: 480 });
  await untilAll(first, 'completed');
  const [film] = records(first);
  first.putRecord({ ...(film as DownloadRecord), state: 'queued', bytesDone: 0, bytesTotal: 100_000 });
  await untilAll(await phone.start(account), 'completed');
  expect(phone.requests).toHaveLength(1);
});
