import { create } from 'zustand';
import { addressNetwork, isUnder } from './addresses';
import { type ProbeFailure, type ProbeResult, probeOne } from './probing';
import { probeSystemInfo } from './publicInfo';

// An address of the home network may belong to somebody else's server in another home.

const PROOF_TIMEOUT_MS = 20_000;

type Seen = 'own' | 'another';

const serverOfToken = new Map<string, string>();
/** By server id and base URL: whose server was last seen there in this run. */
export const useSeenServers = create<Record<string, Record<string, Seen>>>()(() => ({}));

export const noteToken = (token: string, serverId: string): void => {
  serverOfToken.set(token, serverId);
};

/** The saved server that the token is for. */
export const serverIdOf = (token: string): string | undefined => serverOfToken.get(token);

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

/** Whether the address leads somewhere else in each home. */
export const isOfHome = (url: string, token: string): boolean => serverOfToken.has(token) && needsProof(url);

/** One server may answer at a host, and another below a path of it. */
const nearestTo = (url: string, serverId: string): string | undefined =>
  Object.keys(useSeenServers.getState()[serverId] ?? {})
    .filter((baseUrl) => isUnder(url, baseUrl))
    .sort((a, b) => b.length - a.length)[0];

const isInDoubt = (serverId: string, baseUrl: string) =>
  needsProof(baseUrl) && !answered.has(placeOf(serverId, baseUrl));

/** Whether the address isn't known to lead to the token's own server, so that the token must not go there. */
export function isForeign(url: string, token: string): boolean {
  const serverId = serverOfToken.get(token);
  if (serverId === undefined) return false;
  const baseUrl = nearestTo(url, serverId);
  if (!baseUrl) return needsProof(url);
  const isOthers = useSeenServers.getState()[serverId]?.[baseUrl] === 'another';
  return isOthers || (isInDoubt(serverId, baseUrl) && failures.get(baseUrl) === 'not-jellyfin');
}

/** While `isForeign` goes by whoever was last seen there, this one doesn't count what was seen before a doubt. */
export function isOwnServer(url: string, token: string): boolean {
  const serverId = serverOfToken.get(token);
  if (serverId === undefined) return true;
  return !isForeign(url, token) && !isInDoubt(serverId, nearestTo(url, serverId) ?? url);
}

/** For a stream that is loaded in part: it must not ask for more. Where nobody answers, that part may still be played. */
export function mayBeAnothers(url: string, token: string): boolean {
  const baseUrl = nearestTo(url, serverOfToken.get(token) ?? '') ?? url;
  return isForeign(url, token) || (!isOwnServer(url, token) && !failures.has(baseUrl));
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

/** `isOwnServer` for whoever can wait until the server at a home network's address has said who it is. */
export async function provenServer(baseUrl: string, token: string): Promise<boolean> {
  const serverId = serverOfToken.get(token);
  if (serverId !== undefined && isInDoubt(serverId, baseUrl))
    await (proofs.get(placeOf(serverId, baseUrl)) ?? beginProof(serverId, baseUrl)).over;
  return isOwnServer(baseUrl, token);
}
