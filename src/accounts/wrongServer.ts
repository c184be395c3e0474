import { isUnder } from './addresses';
import type { ProbeResult } from './probing';

// An address of the home network may belong to somebody else's server in another home.

const serverOfToken = new Map<string, string>();
/** By server id: the base URLs at which another server was last seen. */
const foreign = new Map<string, Set<string>>();

export const noteToken = (token: string, serverId: string): void => {
  serverOfToken.set(token, serverId);
};

/** To be told of every probe of a saved server. A probe without an answer says nothing about who is there. */
export function noteProbe(serverId: string, result: ProbeResult): void {
  const urls = foreign.get(serverId) ?? new Set();
  if (result.ok) urls.delete(result.url);
  else if (result.reason === 'wrong-server') urls.add(result.url);
  foreign.set(serverId, urls);
}

/** Whether another server than the token's own was last seen where the address leads. */
export function isForeign(url: string, token: string): boolean {
  const urls = foreign.get(serverOfToken.get(token) ?? '');
  return !!urls?.size && [...urls].some((baseUrl) => isUnder(url, baseUrl));
}
