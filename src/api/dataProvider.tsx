import { type DehydratedState, dehydrate, hydrate, QueryClientProvider } from '@tanstack/react-query';
import { type ReactNode, useEffect, useState } from 'react';
import type { AccountScope } from '@/accounts/book';
import {
  CACHE_BUSTER,
  CACHE_MAX_AGE,
  dropOtherScopes,
  inScope,
  persisterFor,
  queryClient,
  shouldPersistQuery,
} from './cache';

/** Brings back what was saved for the account. What can't be used is loaded anew. */
function restore(scope: AccountScope | null): void {
  const persister = persisterFor(scope);
  try {
    const saved = persister.restoreClient();
    const isOfUse = saved?.buster === CACHE_BUSTER && Date.now() - saved.timestamp <= CACHE_MAX_AGE;
    if (isOfUse) hydrate(queryClient, saved.clientState);
    else if (saved) persister.removeClient();
  } catch {
    persister.removeClient();
  }
  dropOtherScopes(scope);
}

/** All is gathered when a save begins, and not at each answer that a page waits for: there may be thousands of requests. */
function saveChanges(scope: AccountScope | null): () => void {
  const persister = persisterFor(scope);
  const gather = () =>
    dehydrate(queryClient, {
      shouldDehydrateQuery: (query) =>
        query.state.data !== undefined && inScope(query.queryKey, scope) && shouldPersistQuery(query),
    });
  let last: DehydratedState | undefined;
  const client = {
    buster: CACHE_BUSTER,
    get timestamp() {
      return Date.now();
    },
    get clientState() {
      return last ?? gather();
    },
  };
  const stop = queryClient.getQueryCache().subscribe(({ type }) => {
    if (!type.startsWith('observer')) persister.persistClient(client);
  });
  return () => {
    stop();
    // The next account leaves nothing of this one in memory.
    last = gather();
  };
}

/** Holds what the account has loaded, now and before the last start: its first page is drawn with that, and never empty. */
export function DataProvider({ scope, children }: { scope: AccountScope | null; children: ReactNode }) {
  useState(() => restore(scope));
  useEffect(() => saveChanges(scope), [scope]);
  return <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>;
}
