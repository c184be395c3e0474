import { hydrate, QueryClientProvider } from '@tanstack/react-query';
import { persistQueryClientSubscribe } from '@tanstack/react-query-persist-client';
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

/** Holds what the account has loaded, now and before the last start: its first page is drawn with that, and never empty. */
export function DataProvider({ scope, children }: { scope: AccountScope | null; children: ReactNode }) {
  useState(() => restore(scope));
  useEffect(
    () =>
      persistQueryClientSubscribe({
        queryClient,
        persister: persisterFor(scope),
        buster: CACHE_BUSTER,
        dehydrateOptions: {
          shouldDehydrateQuery: (query) =>
            query.state.data !== undefined && inScope(query.queryKey, scope) && shouldPersistQuery(query),
        },
      }),
    [scope],
  );
  return <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>;
}
