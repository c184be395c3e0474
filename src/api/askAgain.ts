import { hashKey, type Query, type QueryKey } from '@tanstack/react-query';
import { describeError } from '@/accounts/errors';
import { checkServer } from '@/net/reachability';
import { isFinal, queryClient } from './cache';

// What failed on the screen comes back by itself.

/** By their hashes: answers that are less than the server's, such as the device's own copy. */
const makeshift = new Set<string>();

/** For a request that makes do with such an answer: once the server can give its own, that takes its place. */
export const noteMakeshift = (queryKey: QueryKey): void => {
  makeshift.add(hashKey(queryKey));
};

/**
 * For a change that failed: the server may have it all the same. Without the server a page would give way to the little that the
 * device has of it, so it asks once the server is back.
 */
export async function askAfterFailure(queryKey: QueryKey, ask: () => Promise<void>): Promise<void> {
  if (await checkServer()) await ask();
  else noteMakeshift(queryKey);
}

export const isMakeshift = (queryKey: QueryKey): boolean => makeshift.has(hashKey(queryKey));

/** A failure stays on the screen until the answer is there: nothing flickers, and no button loses the focus. */
function ask(query: Query): void {
  makeshift.delete(query.queryHash);
  if (!query.isActive()) {
    query.invalidate();
    return;
  }
  const { status, error, fetchMeta } = query.state;
  // Of a long list, what failed may be its next page only.
  void query.fetch(undefined, { meta: fetchMeta ?? undefined }).catch(() => {});
  query.setState({ status, error });
}

const missing = (): Query[] =>
  queryClient
    .getQueryCache()
    .getAll()
    .filter(
      ({ state, queryHash }) =>
        state.fetchStatus === 'idle' && (state.status === 'error' || makeshift.has(queryHash)),
    );

const sinceAnswer = ({ state }: Query) => Date.now() - Math.max(state.errorUpdatedAt, state.dataUpdatedAt);

const PATIENCE_MS = 120_000;

/** Whether somebody may sit and wait for what the screen lacks. A film's page under the film lacks it for hours. */
export const isSomethingAwaited = (): boolean =>
  missing().some((query) => query.isActive() && sinceAnswer(query) < PATIENCE_MS);

/** For the moment when a server is back. */
export const refetchFailed = (): void => missing().forEach(ask);

const WAIT_MS = 5000;
const LONGEST_WAIT_MS = 300_000;

/** A new sign-in may have replaced the key that was refused. */
const isNo = (error: unknown) => isFinal(error) && describeError(error).kind !== 'auth';

/** With each failure the wait doubles: what a weak server never manages must not keep it busy. */
function isDue(query: Query): boolean {
  const { error, errorUpdateCount, dataUpdateCount } = query.state;
  const waits = error ? 2 ** (errorUpdateCount - 1) : dataUpdateCount;
  return sinceAnswer(query) >= Math.min(WAIT_MS * waits, LONGEST_WAIT_MS) && !(error && isNo(error));
}

/** For now and then: the server is there, and yet something failed. */
export const refetchFailedInTime = (): void => missing().filter(isDue).forEach(ask);
