import { normalizeId } from './addresses';
import { isFromElsewhere } from './answers';
import { type RejectedKey, reportLost } from './client';
import { describeError } from './errors';
import { noteProbe } from './gatekeeper';
import type { Key } from './keys';
import { type ProbeFetch, probeOne } from './probing';
import { probeSystemInfo } from './publicInfo';
import { type Session, useSessionStore } from './session';
import { askWhoIAm } from './traffic';

const TIMEOUT_MS = 10_000;

/** At one server, until all are over: a sign-in may begin while the code of another is still being withdrawn. */
type TokenChanges = {
  underWay: Set<Promise<void>>;
  endGuards: (() => void)[];
  /** Whether nobody knows how one of the sign-ins ended. Each account may have lost its token to that one. */
  isOneLost: boolean;
};
const byServer = new Map<string, TokenChanges>();

function changesAt(serverId: string): TokenChanges {
  const id = normalizeId(serverId);
  const changes = byServer.get(id) ?? { underWay: new Set(), endGuards: [], isOneLost: false };
  byServer.set(id, changes);
  return changes;
}

/**
 * For sign-ins and sign-outs: the server ends the old token before the session here knows. No refusal by that
 * server ends the session until the returned function is called.
 */
export function beginTokenChange(serverId: string): () => void {
  let end = () => {};
  const over = new Promise<void>((resolve) => {
    end = resolve;
  });
  const changes = changesAt(serverId);
  changes.underWay.add(over);
  return () => {
    changes.underWay.delete(over);
    if (!changes.underWay.size) {
      byServer.delete(normalizeId(serverId));
      if (!changes.isOneLost) for (const endGuard of changes.endGuards) endGuard();
    }
    end();
  };
}

/**
 * For sign-ins, which end the token of an account that is saved already. If the app is closed or the line lost before it gets
 * the new one, that account stays, and needs a new sign-in. The returned function takes what the sign-in failed with.
 */
export function beginSignIn(serverId: string): (failure?: unknown) => void {
  const endTokenChange = beginTokenChange(serverId);
  const changes = changesAt(serverId);
  const guard = () => changes.endGuards.push(useSessionStore.getState().guardAccounts(serverId));
  guard();
  return (failure) => {
    if (failure && (describeError(failure).status ?? 500) >= 500) changes.isOneLost = true;
    // The token that this one brought may be ended by another one, too.
    if (changes.isOneLost || changes.underWay.size > 1) guard();
    endTokenChange();
  };
}

/** For a sign-in that is a single call. */
export async function whileSigningIn<T>(serverId: string, work: () => Promise<T>): Promise<T> {
  const end = beginSignIn(serverId);
  try {
    const result = await work();
    end();
    return result;
  } catch (failure) {
    end(failure);
    throw failure;
  }
}

async function tokenChangesOver(serverId: string): Promise<void> {
  const changes = byServer.get(normalizeId(serverId));
  if (!changes) return;
  await Promise.all(changes.underWay);
  await tokenChangesOver(serverId);
}

let checking = false;

/**
 * Signs the session out when its token is dead, and gives that session back. A 401 alone does not say so: another
 * home's server may have answered, and servers answer 401 to a good token too, for an item its user may not see.
 */
export async function endDeadSession(
  { key, baseUrl }: RejectedKey,
  probe: ProbeFetch = probeSystemInfo,
): Promise<Session | null> {
  const current = () => {
    const { session } = useSessionStore.getState();
    return session?.key === key ? session : null;
  };
  const session = current();
  if (!session || checking) return null;
  checking = true;
  try {
    const found = await probeOne(baseUrl, session.serverId, probe, TIMEOUT_MS);
    noteProbe(session.serverId, found);
    if (!found.ok) reportLost();
    if (!found.ok || !(await isRefused(baseUrl, key))) return null;
  } finally {
    checking = false;
  }
  await tokenChangesOver(session.serverId);
  const ended = current();
  if (ended) useSessionStore.getState().endSession();
  return ended;
}

async function isRefused(baseUrl: string, key: Key): Promise<boolean> {
  try {
    const answer = await askWhoIAm(baseUrl, key);
    return answer.status === 401 && !isFromElsewhere(answer, baseUrl);
  } catch {
    return false;
  }
}
