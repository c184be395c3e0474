import { create } from 'zustand';
import { addressNetwork, isTrusted, isUnder } from './addresses';
import type { SavedServer } from './book';
import { authHeader, type Key, tokenOf, withKey } from './keys';
import { type ProbeFailure, type ProbeResult, probeOne } from './probing';
import { probeSystemInfo } from './publicInfo';

// Whoever needs an address with an account's key asks here, with one question for each purpose. An address of the home
// network may belong to somebody else's server in another home: what answers there says first who it is.

/** For a request: the header with the key. Waits until the server has said who it is; null for a stranger or nobody. */
export const requestHeader = async (baseUrl: string, key: Key | null): Promise<string | null> =>
  !key || (await isProven(baseUrl, key)) ? authHeader(key) : null;

/**
 * For a picture, which servers show to everybody. It loads again whenever it comes into view, also when the device is in
 * another home: by an address of a home network it never takes the key along.
 */
export const pictureUrl = (url: string, key: Key | null): string =>
  key && !(key.serverId !== null && needsProof(url)) && !isForeign(url, key) ? withKey(url, key) : url;

/** For what a player or an image view loads by itself. Without the key it fails: whoever can wait asks `isProven` first. */
export const streamUrl = (url: string, key: Key | null): string =>
  key && isOwn(url, key) ? withKey(url, key) : url;

/** For a stream that is loaded in part: it must not ask for more. Where nobody answers, that part may still be played. */
export function isAstray(url: string, key: Key): boolean {
  if (key.serverId === null) return false;
  const baseUrl = nearestTo(url, key.serverId) ?? url;
  return isForeign(url, key) || (!isOwn(url, key) && !failures.has(baseUrl));
}

/** For a socket. Null while it isn't sure who is there: worth another try. */
export function socketUrl(baseUrl: string, key: Key | null): string | null {
  const url = `${baseUrl.replace(/^http/, 'ws')}/socket`;
  if (!key) return url;
  return isOwn(baseUrl, key) ? withKey(url, key) : null;
}

/** For a transfer, which holds its address for hours: whether it may go on there. */
export const isStillAt = (url: string, baseUrl: string, key: Key): boolean =>
  isUnder(url, baseUrl) && isOwn(baseUrl, key);

/**
 * For an extension that the user lets act in their name, in its requests and its panel: the token itself, which nothing
 * else in the app gets to see. Null as for a request.
 */
export const lentToken = async (baseUrl: string, key: Key): Promise<string | null> =>
  (await isProven(baseUrl, key)) ? tokenOf(key) : null;

// Where the user has the servers

const originOf = (url: string) => /^https?:\/\/[^/?#]+/i.exec(url)?.[0].toLowerCase();

/** By server id, the places at which the user typed or confirmed an address of it. */
let ownOrigins = new Map<string, Set<string | undefined>>();

/** To be told of each change of the saved servers. */
export function noteServers(servers: readonly SavedServer[]): void {
  ownOrigins = new Map(
    servers.map(({ id, addresses }) => [
      id,
      new Set(addresses.filter(isTrusted).map(({ url }) => originOf(url))),
    ]),
  );
}

/** Without any address the server stays where it was. */
const isElsewhere = (url: string, serverId: string) => {
  const origins = ownOrigins.get(serverId);
  return !!origins?.size && !origins.has(originOf(url));
};

// Who was seen where

const PROOF_TIMEOUT_MS = 20_000;

type Seen = 'own' | 'another';

/** By server id and base URL: whose server was last seen there in this run. */
export const useSeenServers = create<Record<string, Record<string, Seen>>>()(() => ({}));

/** By address: why the server didn't answer there when it was last asked. */
const failures = new Map<string, ProbeFailure>();
export const isSilent = (baseUrl: string): boolean => failures.has(baseUrl);

const placeOf = (serverId: string, baseUrl: string) => `${serverId} ${baseUrl}`;
/** Where somebody has said who they are since the device last may have come into another home. */
const answered = new Set<string>();

/** For each moment at which the device may have left one home for another, as a phone does in a pocket. */
export const doubtHomes = (): void => answered.clear();

/** To be told of every probe of a saved server. A probe without an answer says nothing about who is there. */
export function noteProbe(serverId: string, result: ProbeResult): void {
  if (result.ok) failures.delete(result.url);
  else failures.set(result.url, result.reason);
  if (!result.ok && result.reason !== 'wrong-server') return;
  const place = placeOf(serverId, result.url);
  answered.add(place);
  proofs.get(place)?.end();
  const seen = result.ok ? 'own' : 'another';
  const known = useSeenServers.getState()[serverId];
  if (known?.[result.url] !== seen) useSeenServers.setState({ [serverId]: { ...known, [result.url]: seen } });
}

/** Anybody's server can have such an address, and nothing proves whose it is but its answer. */
const needsProof = (url: string) => /^http:/i.test(url) && addressNetwork(url) === 'home';

/** One server may answer at a host, and another below a path of it. */
const nearestTo = (url: string, serverId: string): string | undefined =>
  Object.keys(useSeenServers.getState()[serverId] ?? {})
    .filter((baseUrl) => isUnder(url, baseUrl))
    .sort((a, b) => b.length - a.length)[0];

const isInDoubt = (serverId: string, baseUrl: string) =>
  needsProof(baseUrl) && !answered.has(placeOf(serverId, baseUrl));

/** Whether the address isn't known to lead to the key's own server. It goes by whoever was last seen there. */
function isForeign(url: string, { serverId }: Key): boolean {
  if (serverId === null) return false;
  if (isElsewhere(url, serverId)) return true;
  const baseUrl = nearestTo(url, serverId);
  if (!baseUrl) return needsProof(url);
  const isOthers = useSeenServers.getState()[serverId]?.[baseUrl] === 'another';
  return isOthers || (isInDoubt(serverId, baseUrl) && failures.get(baseUrl) === 'not-jellyfin');
}

/** Whether the key may go there at once. What was seen before a doubt doesn't count. */
export function isOwn(url: string, key: Key): boolean {
  const { serverId } = key;
  if (serverId === null) return true;
  return !isForeign(url, key) && !isInDoubt(serverId, nearestTo(url, serverId) ?? url);
}

/** What requests wait for, by place. Any probe that hears who is there ends it: a single one may wait in vain. */
const proofs = new Map<string, { over: Promise<void>; end(): void }>();

function beginProof(serverId: string, baseUrl: string) {
  const place = placeOf(serverId, baseUrl);
  let end = () => {};
  const over = new Promise<void>((resolve) => {
    end = () => {
      proofs.delete(place);
      resolve();
    };
  });
  const proof = { over, end };
  proofs.set(place, proof);
  void probeOne(baseUrl, serverId, probeSystemInfo, PROOF_TIMEOUT_MS).then((result) => {
    if (proofs.get(place) !== proof) return;
    noteProbe(serverId, result);
    end();
  });
  return proof;
}

/** For whoever can wait until the server at a home network's address has said who it is. */
export async function isProven(baseUrl: string, key: Key): Promise<boolean> {
  const { serverId } = key;
  if (serverId !== null && isInDoubt(serverId, baseUrl))
    await (proofs.get(placeOf(serverId, baseUrl)) ?? beginProof(serverId, baseUrl)).over;
  return isOwn(baseUrl, key);
}
