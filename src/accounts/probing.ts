import {
  type AddressKind,
  type ConnectionMode,
  guessKind,
  type ServerAddress,
  sameServerId,
  sameUrl,
} from './addresses';
import { type AccountBook, findServer, removeServer, type SavedServer, updateServer } from './book';
import type { ProbeAnswer } from './publicInfo';

export const PROBE_TIMEOUT_MS = 1500;
export const REACHED_EVERY_MS = 3_600_000;
export const STALE_AFTER_MS = 30 * 24 * 3_600_000;

export type ProbeFailure = 'timeout' | 'unreachable' | 'wrong-server' | 'not-jellyfin';
export type ProbeResult =
  | { url: string; ok: true; ms: number; movedTo?: string; name?: string; version?: string }
  | { url: string; ok: false; reason: ProbeFailure };

/** Reads the id that the server at the address reports. */
export type ProbeFetch = (url: string, timeoutMs: number) => Promise<ProbeAnswer>;

export async function probeOne(
  url: string,
  serverId: string,
  fetch: ProbeFetch,
  timeoutMs: number,
): Promise<ProbeResult> {
  const start = Date.now();
  const fail = (reason: ProbeFailure): ProbeResult => ({ url, ok: false, reason });
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<ProbeResult>((resolve) => {
    timer = setTimeout(() => resolve(fail('timeout')), timeoutMs);
  });
  const answer = async (): Promise<ProbeResult> => {
    try {
      const { id, ...told } = await fetch(url, timeoutMs);
      if (!id) return fail('not-jellyfin');
      if (!sameServerId(id, serverId)) return fail('wrong-server');
      return { url, ok: true, ms: Date.now() - start, ...told };
    } catch (failure) {
      const code = (failure as { code?: unknown } | null)?.code;
      return fail(code === 'ECONNABORTED' || code === 'ETIMEDOUT' ? 'timeout' : 'unreachable');
    }
  };
  const result = await Promise.race([answer(), limit]);
  clearTimeout(timer);
  return result;
}

/** The order in which a server's addresses are tried. */
export function orderFor(
  addresses: readonly ServerAddress[],
  mode: ConnectionMode,
  preferred: AddressKind | null,
): ServerAddress[] {
  if (mode !== 'auto') return addresses.filter((it) => it.kind === mode);
  if (!preferred) return [...addresses];
  return [
    ...addresses.filter((it) => it.kind === preferred),
    ...addresses.filter((it) => it.kind !== preferred),
  ];
}

export type PickOptions = { timeoutMs?: number; onResult?: (result: ProbeResult) => void };
export type Pick = { address: ServerAddress | null; results: ProbeResult[] };

/** The first address of the list that answers: all are asked at once, but the order wins over speed. */
export function pickAddress(
  addresses: readonly ServerAddress[],
  serverId: string,
  fetch: ProbeFetch,
  { timeoutMs = PROBE_TIMEOUT_MS, onResult }: PickOptions = {},
): Promise<Pick> {
  return new Promise((resolve) => {
    const results: (ProbeResult | undefined)[] = addresses.map(() => undefined);
    const settle = () => {
      const first = results.findIndex((it) => !it || it.ok);
      if (first >= 0 && !results[first]) return;
      resolve({ address: addresses[first] ?? null, results: results.filter((it) => it !== undefined) });
    };
    if (!addresses.length) settle();
    addresses.forEach(async ({ url }, index) => {
      const result = await probeOne(url, serverId, fetch, timeoutMs);
      results[index] = result;
      onResult?.(result);
      settle();
    });
  });
}

/** For addresses that were silent for longer than their order is worth waiting for. */
export function firstToAnswer(
  addresses: readonly ServerAddress[],
  serverId: string,
  fetch: ProbeFetch,
  options: PickOptions,
): Promise<Pick> {
  return new Promise((resolve) => {
    const picks = addresses.map(async (address) => {
      const pick = await pickAddress([address], serverId, fetch, options);
      if (pick.address) resolve(pick);
      return pick;
    });
    void Promise.all(picks).then((all) =>
      resolve({ address: null, results: all.flatMap(({ results }) => results) }),
    );
  });
}

const FAILURE_TEXT: Record<string, string | undefined> = {
  timeout: 'No answer',
  unreachable: 'Cannot connect',
  'wrong-server': 'A different server answers here',
  'not-jellyfin': 'Not a Jellyfin server',
} satisfies Record<ProbeFailure, string>;

export const failureText = (reason: string): string | undefined => FAILURE_TEXT[reason];

// What the account book learns from probes

/** A clock that was ahead then may have stamped it with a time that is yet to come. */
const isFresh = ({ lastOkAt }: ServerAddress, now: number) =>
  lastOkAt !== undefined && Math.abs(now - lastOkAt) < REACHED_EVERY_MS;

const stamp = (book: AccountBook, server: SavedServer, reached: ServerAddress, now: number) =>
  updateServer(book, server.id, {
    addresses: server.addresses.map((it) => (it === reached ? { ...it, lastOkAt: now } : it)),
  });

export type FoundServer = { serverId: string; url: string };

export function learnAddresses(book: AccountBook, found: readonly FoundServer[], now: number): AccountBook {
  return found.reduce((learned, { serverId, url }) => {
    const server = findServer(learned, serverId);
    if (!server) return learned;
    if (server.addresses.some((it) => sameUrl(it.url, url))) return markReached(learned, serverId, url, now);
    const entry: ServerAddress = { url, kind: guessKind(url), found: true, lastOkAt: now };
    return updateServer(learned, server.id, { addresses: [...server.addresses, entry] });
  }, book);
}

export function markReached(book: AccountBook, serverId: string, url: string, now: number): AccountBook {
  const server = findServer(book, serverId);
  const address = server?.addresses.find((it) => sameUrl(it.url, url));
  return server && address && !isFresh(address, now) ? stamp(book, server, address, now) : book;
}

/** Since when the address has not been reached, when that is long ago. */
export const staleSince = ({ lastOkAt }: ServerAddress, now: number): number | null =>
  lastOkAt !== undefined && now - lastOkAt > STALE_AFTER_MS ? lastOkAt : null;

/** The saved server that an unknown one may be after a new installation: same address, or else same name. */
export function reinstallCandidate(
  book: AccountBook,
  server: { id: string; name: string; url: string },
): SavedServer | null {
  if (findServer(book, server.id)) return null;
  const name = server.name.trim().toLowerCase();
  return (
    book.servers.find((it) => it.addresses.some((address) => sameUrl(address.url, server.url))) ??
    book.servers.find((it) => name && it.name.trim().toLowerCase() === name) ??
    null
  );
}

/** Moves the addresses and network rules of a reinstalled server to its new id. */
export function adoptServer(book: AccountBook, oldId: string, newId: string, keepOld: boolean): AccountBook {
  const old = findServer(book, oldId);
  const fresh = findServer(book, newId);
  if (!old || !fresh || old === fresh) return book;
  const addresses = [...fresh.addresses];
  for (const address of old.addresses)
    if (!addresses.some((it) => sameUrl(it.url, address.url))) addresses.push({ ...address });
  const moved = updateServer(book, fresh.id, { addresses, mode: old.mode, wifi: old.wifi });
  if (!keepOld) return removeServer(moved, old.id);
  const emptied = updateServer(moved, old.id, { users: [] });
  return sameServerId(book.active?.serverId, old.id) ? { ...emptied, active: null } : emptied;
}
