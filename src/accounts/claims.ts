import { isTrusted, sameUrl } from './addresses';
import { isFromElsewhere } from './answers';
import type { SavedServer } from './book';
import { keyOf } from './keys';
import { PROBE_TIMEOUT_MS, probeOne } from './probing';
import { probeSystemInfo } from './publicInfo';
import { askWhoIAm } from './traffic';

// Any server can give the id of another one. With that it would get the keys and whatever else is meant for the other.

/** `open`: none of the saved server's own addresses answers. */
export type Claim = 'true' | 'false' | 'open';

/** Whether the server that has just let somebody in is the saved one whose id it gives: that one then knows the token, too. */
export async function checkClaim(known: SavedServer, url: string, token: string): Promise<Claim> {
  const own = known.addresses.filter(isTrusted);
  if (own.some((it) => sameUrl(it.url, url))) return 'true';
  const answers = await Promise.all(own.map((it) => knowsToken(it.url, known.id, token)));
  if (answers.includes(true)) return 'true';
  return answers.includes(false) ? 'false' : 'open';
}

/** Null when the server doesn't answer there. */
export async function knowsToken(url: string, serverId: string, token: string): Promise<boolean | null> {
  const found = await probeOne(url, serverId, probeSystemInfo, PROBE_TIMEOUT_MS);
  if (!found.ok) return null;
  const baseUrl = found.movedTo ?? url;
  const answer = await askWhoIAm(baseUrl, keyOf(token)).catch(() => null);
  if (!answer || isFromElsewhere(answer, baseUrl)) return null;
  // Somebody who may not watch at this hour is known all the same.
  if (answer.status === 200 || answer.status === 403) return true;
  return answer.status === 401 ? false : null;
}
