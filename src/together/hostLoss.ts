import { type Anchor, positionAt } from './timeline';
import type { Member } from './wire';

// What a guest does whose host has gone: first it tries to reach him, then one of those who have the film takes over.

const RECONNECT_WINDOW = 120_000;
const ELECTION_GRACE = 6000;
/** So long each waits for the one before him to take over: a torn network may have put him on its other side. */
const TURN = 10_000;
export const REJOIN_WINDOW = 600_000;
const FIRST_RETRY = 500;
const SLOWEST_RETRY = 10_000;

export const retryDelay = (attempt: number): number => Math.min(SLOWEST_RETRY, FIRST_RETRY * 2 ** attempt);
export const shouldRetry = (since: number, now: number): boolean => now - since < RECONNECT_WINDOW;

type Candidate = Pick<Member, 'id' | 'joinedAt' | 'canHost' | 'away' | 'noMedia'>;

/** Those who can, in the order in which they came. */
function successors(members: readonly Candidate[]): string[] {
  const joined = ({ joinedAt = Number.MAX_SAFE_INTEGER }: Candidate) => joinedAt;
  return members
    .filter(({ canHost, away, noMedia }) => canHost && !away && !noMedia)
    .sort((a, b) => joined(a) - joined(b) || (a.id < b.id ? -1 : 1))
    .map(({ id }) => id);
}

type Loss = {
  selfId: string;
  oldHostId: string | null;
  /** All that are known, this device too. */
  members: readonly Candidate[];
  elapsed: number;
};
export type AfterLoss = 'retry' | 'wait-for-host' | 'become-host' | 'follow';

export function afterHostLoss({ selfId, oldHostId, members, elapsed }: Loss): AfterLoss {
  if (elapsed < ELECTION_GRACE) return 'retry';
  const order = successors(members.filter(({ id }) => id !== oldHostId));
  if (!order.length) return 'wait-for-host';
  const turn = order.indexOf(selfId);
  return turn >= 0 && elapsed >= ELECTION_GRACE + turn * TURN ? 'become-host' : 'follow';
}

/** The group goes on from where this device is. `offset`: the old host's clock minus this one. */
export function handoverAnchor(group: Anchor, offset: number, now: number, position: number) {
  const { playing, rate } = group;
  const anchor: Anchor = { playing, rate, hostTime: now, position };
  return { anchor, jumpSeconds: position - positionAt(group, now + offset) };
}
