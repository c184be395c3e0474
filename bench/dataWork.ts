import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { QueryClient } from '@tanstack/react-query';
import { persistQueryClientRestore, persistQueryClientSave } from '@tanstack/react-query-persist-client';
import { cacheStorageKey } from '@/accounts/book';
import { cacheStorage } from '@/accounts/stores';
import {
  CACHE_BUSTER,
  CACHE_MAX_AGE,
  clearQueryCache,
  persisterFor,
  queryClient,
  queryKeys,
} from '@/api/cache';
import { flushByAccount, type OutboxStore, type PlayedProgressEntry } from '@/outbox/rules';
import { kvReady } from '@/platform/kv';
import { mergeStamped, type StampedMap } from '@/sync/stamped';
import { median, type Row, timed } from './row';

const scope = { serverId: 'den', userId: 'mara' };
const id = (n: number) => n.toString(16).padStart(32, '0');

/** The middle one of several runs, in ms. */
async function time(run: () => unknown, times = 7): Promise<number> {
  const took: number[] = [];
  for (let i = 0; i < times; i++) took.push(await timed(run));
  return median(took);
}

/** The longest time, in ms, that nothing else got a turn while something went on. */
async function holdUp(something: Promise<unknown>): Promise<number> {
  const { port1, port2 } = new MessageChannel();
  let longest = 0;
  let last = performance.now();
  port1.onmessage = () => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
    port2.postMessage(0);
  };
  port2.postMessage(0);
  await something;
  port1.close();
  return longest;
}

const row = (name: string, value: number, unit: string, note: string): Row => ({
  name,
  value: Math.round(value * 10) / 10,
  unit,
  note,
});

// The saved request cache

/** As long as a film in a server's list. */
const film = (n: number): BaseItemDto => ({
  Name: `Film ${n}`,
  ServerId: id(1),
  Id: id(n),
  Type: 'Movie',
  ProviderIds: { Tmdb: String(n), Imdb: `tt${n}` },
  ImageTags: { Primary: id(n + 1), Thumb: id(n + 2) },
  BackdropImageTags: [id(n + 3)],
  ImageBlurHashes: { Primary: { [id(n + 1)]: 'LEHV6nWB2yk8pyo0adR*.7kCMdnj' } },
  Trickplay: { [id(n)]: { 320: { Width: 320, Height: 180, ThumbnailCount: 624, Interval: 10_000 } } },
  UserData: {
    PlaybackPositionTicks: 0,
    PlayCount: 0,
    IsFavorite: false,
    Played: false,
    Key: id(n),
    ItemId: id(n),
  },
  RunTimeTicks: 62_340_000_000,
  ProductionYear: 2019,
  PrimaryImageAspectRatio: 0.6667,
  MediaType: 'Video',
});

const PER_LIST = 50;

/** Resolves once the cache stands in the store: its index is written last. */
const saved = () =>
  new Promise<void>((resolve) => {
    const { set } = cacheStorage;
    cacheStorage.set = (key, value) => {
      set(key, value);
      if (key !== cacheStorageKey(scope)) return;
      cacheStorage.set = set;
      resolve();
    };
  });

/** Saves what is in the cache and starts anew with it. */
async function savedAndRead() {
  const persister = persisterFor(scope);
  const plan = await time(() => persistQueryClientSave({ queryClient, persister, buster: CACHE_BUSTER }));
  const saving = await holdUp(saved());
  const restore = await time(() =>
    persistQueryClientRestore({
      queryClient: new QueryClient(),
      persister,
      buster: CACHE_BUSTER,
      maxAge: CACHE_MAX_AGE,
    }),
  );
  return { plan, saving, restore };
}

async function cacheRows(items: number): Promise<Row[]> {
  clearQueryCache();
  for (let list = 0; list < items / PER_LIST; list++)
    queryClient.setQueryData(
      queryKeys.latest(scope, id(list)),
      Array.from({ length: PER_LIST }, (_, n) => film(list * PER_LIST + n)),
    );
  const { plan, saving, restore } = await savedAndRead();
  const name = `${items.toLocaleString('en')} saved items`;
  return [
    row(`${name}: longest hold-up`, saving, 'ms', 'while they are saved, list by list, up to 2 MB'),
    row(`${name}: gathered`, plan, 'ms', 'as a save begins'),
    row(`${name}: start`, restore, 'ms', 'they are read before the first screen shows its content'),
  ];
}

async function longListRows(): Promise<Row[]> {
  clearQueryCache();
  const key = queryKeys.children(scope, id(1), 'items');
  queryClient.setQueryData(
    key,
    Array.from({ length: 5000 }, (_, n) => film(n)),
  );
  const { saving, restore } = await savedAndRead();
  queryClient.clear();
  const opening = await timed(() => queryClient.getQueryCache().build(queryClient, { queryKey: key }));
  return [
    row('One list of 5,000: longest hold-up', saving, 'ms', 'while it is saved, piece by piece'),
    row('One list of 5,000: start', restore, 'ms', 'it is not read then'),
    row('One list of 5,000: opened', opening, 'ms', 'read by the page that shows it'),
  ];
}

// Progress that waits for its server

async function outboxRow(): Promise<Row> {
  const entries = Array.from(
    { length: 500 },
    (_, n): PlayedProgressEntry => ({
      ...scope,
      itemId: id(n),
      positionTicks: 3e10,
      runTimeTicks: 6e10,
      played: false,
      at: n,
      attempts: 0,
      nextTryAt: 0,
    }),
  );
  const flush = async () => {
    let text = JSON.stringify(entries);
    const store: OutboxStore = {
      read: () => JSON.parse(text),
      write: (left) => {
        text = JSON.stringify(left);
      },
    };
    const options = { now: Date.now, isOffline: () => false };
    const [result] = await flushByAccount(store, async () => ({ send: async () => true }), options);
    if (result?.sent !== entries.length || store.read().length) throw new Error('The outbox was not sent');
  };
  return row('Outbox, 500 entries sent', await time(flush), 'ms', 'script time; the server answers at once');
}

// Records that follow a user

async function syncRow(): Promise<Row> {
  const map = (shift: number): StampedMap<string> =>
    Object.fromEntries(
      Array.from({ length: 10_000 }, (_, n) => [`key ${n + shift}`, { at: (n * 7919) % 10_007, val: 'x' }]),
    );
  const [server, local] = [map(0), map(5000)];
  const merge = () => {
    const { length } = Object.keys(mergeStamped(server, local, 0, 12_000));
    if (length !== 12_000) throw new Error(`Merged to ${length} keys`);
  };
  return row('Sync merge, 10,000 keys on each side', await time(merge), 'ms', 'half of them on both');
}

export async function measure(): Promise<Row[]> {
  await kvReady;
  return [
    ...(await cacheRows(5000)),
    ...(await cacheRows(20_000)),
    ...(await longListRows()),
    await outboxRow(),
    await syncRow(),
  ];
}
