import { mergeStamped, type StampedMap } from '@/sync/stamped';
import { MAX_FAVOURITES, MAX_RECENTS } from '../lists';
import { uniqueProviderName } from '../merged';
import { dictionary } from '../records';
import { SYNC_SCHEMA_VERSION, type SyncBlob, type SyncedProvider, type SyncSettings } from './records';

// Two devices' records become one, whichever of them comes first.

const MAX_SYNC_PROVIDERS = 200;
/** Also for what the device itself keeps: the older places are given up. */
const MAX_SYNC_POSITIONS = 100;
const ALL = Number.MAX_SAFE_INTEGER;

type Providers = StampedMap<SyncedProvider>;

const NOTHING: SyncBlob = {
  schemaVersion: SYNC_SCHEMA_VERSION,
  providers: dictionary(),
  settings: { at: -1, order: [], startAt: -1, startWith: null },
  favourites: dictionary(),
  recents: dictionary(),
  positions: dictionary(),
  folded: dictionary(),
  leftOut: 0,
};

/** On equal stamps the server's record wins. */
export function mergeBlobs(local: SyncBlob, known: SyncBlob | null, now: number): SyncBlob {
  const server = known ?? NOTHING;
  const providers: Providers = mergeStamped(server.providers, local.providers, now, ALL);
  const folded = foldTwins(providers, server.folded, now);
  const settings = mergeSettings(local.settings, server.settings, providers, folded);
  makeNamesUnique(providers, settings.order);
  dropOldest(providers);

  /** Of a provider that was removed nothing is carried on. Those without a record are shared ones. */
  const placeOf = (id: string): string | null => {
    const place = folded[id] ?? id;
    const isThere = providers[place] ? !providers[place].del : !local.providers[place];
    return isThere ? place : null;
  };
  const merge = <T>(a: Lists<T>, b: Lists<T>, limit: number) => mergeLists(a, b, placeOf, now, limit);
  return {
    schemaVersion: SYNC_SCHEMA_VERSION,
    providers,
    settings,
    favourites: merge(server.favourites, local.favourites, MAX_FAVOURITES),
    recents: merge(server.recents, local.recents, MAX_RECENTS),
    positions: merge(server.positions, local.positions, MAX_SYNC_POSITIONS),
    folded,
    leftOut: 0,
  };
}

type Lists<T> = Readonly<Record<string, StampedMap<T>>>;

function mergeLists<T>(
  server: Lists<T>,
  local: Lists<T>,
  placeOf: (id: string) => string | null,
  now: number,
  limit: number,
): Lists<T> {
  const merged = dictionary<StampedMap<T>>();
  for (const id of new Set([...Object.keys(server), ...Object.keys(local)])) {
    const place = placeOf(id);
    if (!place) continue;
    const list = mergeStamped(server[id], local[id], now, limit);
    const other = merged[place];
    // Of equal age, what the provider had itself wins over what came to it.
    const [first, second] = place === id ? [list, other] : [other, list];
    merged[place] = first && second ? mergeStamped(first, second, now, limit) : list;
  }
  for (const id of Object.keys(merged)) if (!Object.keys(merged[id] ?? {}).length) delete merged[id];
  return merged;
}

type Live = { id: string; at: number; val: SyncedProvider };

const byAge = (a: Live, b: Live) => a.val.createdAt - b.val.createdAt || (a.id < b.id ? -1 : 1);
const liveOnes = (providers: Providers): Live[] =>
  Object.entries(providers)
    .flatMap(([id, { at, val }]) => (val ? [{ id, at, val }] : []))
    .sort(byAge);

const identityOf = ({ kind, server, secrets }: SyncedProvider): string =>
  kind === 'xtream'
    ? `x|${server?.toLowerCase()}|${secrets.username ?? ''}`
    : `m|${secrets.playlistUrl?.trim()}`;

/** The same login, added on two devices, is one provider. Tells where the others went. */
function foldTwins(providers: Providers, known: SyncBlob['folded'], now: number): Record<string, string> {
  const stays = new Map<string, string>();
  const folded = dictionary(known);
  for (const { id, at, val } of liveOnes(providers)) {
    const older = stays.get(identityOf(val));
    if (older) {
      providers[id] = { at: Math.max(now, at + 1), del: true };
      folded[id] = older;
    } else stays.set(identityOf(val), id);
  }
  // The one that stayed may since have gone into an even older one.
  const endOf = (id: string, steps = 0): string =>
    steps < 9 && providers[id]?.del && folded[id] ? endOf(folded[id], steps + 1) : id;
  const ends = dictionary<string>();
  for (const id of Object.keys(folded)) if (providers[id]?.del) ends[id] = endOf(id);
  return ends;
}

function mergeSettings(
  local: SyncSettings,
  server: SyncSettings,
  providers: Providers,
  folded: Readonly<Record<string, string>>,
): SyncSettings {
  const { at, order } = local.at > server.at ? local : server;
  const { startAt, startWith } = local.startAt > server.startAt ? local : server;
  const ids = [...order.map((id) => folded[id] ?? id), ...liveOnes(providers).map(({ id }) => id)];
  const start = startWith && (folded[startWith] ?? startWith);
  return {
    at,
    order: [...new Set(ids)].filter((id) => providers[id]?.val),
    startAt,
    // A device that hasn't got the provider yet leaves the choice to those that have.
    startWith: start && providers[start]?.del ? null : start,
  };
}

function makeNamesUnique(providers: Providers, order: readonly string[]): void {
  const names: string[] = [];
  for (const id of order) {
    const { at, val } = providers[id] as Required<Providers[string]>;
    const name = uniqueProviderName(val.name, names);
    if (name !== val.name) providers[id] = { at: at + 1, val: { ...val, name } };
    names.push(name);
  }
}

/** Removals are forgotten before any provider is. */
function dropOldest(providers: Providers): void {
  const tooMany = Object.keys(providers).length - MAX_SYNC_PROVIDERS;
  if (tooMany <= 0) return;
  const removals = Object.entries(providers).filter(([, { del }]) => del);
  removals.sort(([, a], [, b]) => a.at - b.at);
  for (const [id] of removals.slice(0, tooMany)) delete providers[id];
}
