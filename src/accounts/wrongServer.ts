import { create } from 'zustand';
import { addressNetwork, isUnder } from './addresses';
import { type ProbeResult, probeOne } from './probing';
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

const silent = new Set<string>();
/** Whether nobody answered at the address when it was last asked. */
export const isSilent = (baseUrl: string): boolean => silent.has(baseUrl);

/** To be told of every probe of a saved server. A probe without an answer says nothing about who is there. */
export function noteProbe(serverId: string, result: ProbeResult): void {
  if (result.ok) silent.delete(result.url);
  else silent.add(result.url);
  if (!result.ok && result.reason !== 'wrong-server') return;
  const seen = result.ok ? 'own' : 'another';
  const known = useSeenServers.getState()[serverId];
  if (known?.[result.url] !== seen) useSeenServers.setState({ [serverId]: { ...known, [result.url]: seen } });
}

/** Anybody's server can have such an address, and nothing proves whose it is but its answer. */
const needsProof = (url: string) => /^http:/i.test(url) && addressNetwork(url) === 'home';

/** Whether the address isn't known to lead to the token's own server, so that the token must not go there. */
export function isForeign(url: string, token: string): boolean {
  const serverId = serverOfToken.get(token);
  if (serverId === undefined) return false;
  const addresses = Object.entries(useSeenServers.getState()[serverId] ?? {});
  const seen = addresses.find(([baseUrl]) => isUnder(url, baseUrl))?.[1];
  return seen ? seen === 'another' : needsProof(url);
}

const proofs = new Map<string, Promise<void>>();

/** Lets the first request of a run wait until the server at a home network's address has said who it is. */
export async function provenServer(baseUrl: string, token: string): Promise<void> {
  const serverId = serverOfToken.get(token);
  if (serverId === undefined || useSeenServers.getState()[serverId]?.[baseUrl] || !needsProof(baseUrl))
    return;
  const key = `${serverId} ${baseUrl}`;
  const proof =
    proofs.get(key) ??
    probeOne(baseUrl, serverId, probeSystemInfo, PROOF_TIMEOUT_MS).then((result) => {
      proofs.delete(key);
      noteProbe(serverId, result);
    });
  proofs.set(key, proof);
  await proof;
}
