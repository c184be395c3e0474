import { hydrate, QueryClientProvider } from '@tanstack/react-query';
import {
  type PersistedQueryClientSaveOptions,
  persistQueryClientSave,
} from '@tanstack/react-query-persist-client';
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

/** A played mark, for one, makes all requests old at once: what is to be saved is gathered once for all of them. */
function saveChanges(options: PersistedQueryClientSaveOptions): () => void {
  let isDue = false;
  const save = () => {
    isDue = false;
    void persistQueryClientSave(options);
  };
  return queryClient.getQueryCache().subscribe(({ type }) => {
    if (isDue || type.startsWith('observer')) return;
    isDue = true;
    queueMicrotask(save);
  });
}

/** Holds what the account has loaded, now and before the last start: its first page is drawn with that, and never empty. */
export function DataProvider({ scope, children }: { scope: AccountScope | null; children: ReactNode }) {
  useState(() => restore(scope));
  useEffect(
    () =>
      saveChanges({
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
