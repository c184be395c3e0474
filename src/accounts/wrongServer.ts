import type { ProbeResult } from './probing';

// An address of the home network may belong to somebody else's server in another home.

const serverOfToken = new Map<string, string>();
const foreign = new Set<string>();
const place = (serverId: string, url: string) => `${serverId}|${url}`;

export const noteToken = (token: string, serverId: string): void => {
  serverOfToken.set(token, serverId);
};

/** To be told of every probe of a saved server. A probe without an answer says nothing about who is there. */
export function noteProbe(serverId: string, result: ProbeResult): void {
  if (result.ok) foreign.delete(place(serverId, result.url));
  else if (result.reason === 'wrong-server') foreign.add(place(serverId, result.url));
}

/** Whether another server than the token's own was last seen at the address. */
export function isForeign(url: string, token: string): boolean {
  const serverId = serverOfToken.get(token);
  return serverId !== undefined && foreign.has(place(serverId, url));
}
