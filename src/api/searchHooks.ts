import type { BaseItemDto, BaseItemKind } from '@jellyfin/sdk/lib/generated-client/models';
import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { type ApiAccess, useApi } from '@/accounts/session';
import { queryKeys } from './cache';
import { type BrowseQuery, browseItems, keepItems, search } from './search';

const MINUTE = 60_000;

const asItIs = (items: BaseItemDto[]) => items;

export function useSearch(text: string, genre?: string, kinds?: readonly BaseItemKind[]) {
  const { api, userId, scope } = useApi();
  const term = text.trim();
  const isAsked = term.length >= 2 || !!genre;
  return useQuery({
    queryKey: queryKeys.search(scope, term, genre, kinds),
    queryFn: ({ signal }) => search(api, userId, term, signal, genre, kinds),
    staleTime: 5 * MINUTE,
    placeholderData: keepPreviousData,
    // Else the answer to a text that was taken away would come back with the next one.
    ...(!isAsked && { initialData: [] }),
    // With a select, what is shared is found also between the answers to two texts.
    select: asItIs,
    structuralSharing: keepItems,
    enabled: isAsked,
  });
}

export type BrowseRow = { key: string; title: string; query: BrowseQuery };
export type BrowsedRow = { key: string; title: string; items: BaseItemDto[] };

async function loadRows(
  { api, userId }: ApiAccess,
  rows: readonly BrowseRow[],
  signal: AbortSignal,
): Promise<BrowsedRow[]> {
  const answers = await Promise.allSettled(rows.map(({ query }) => browseItems(api, userId, query, signal)));
  const [first] = answers;
  if (first?.status === 'rejected' && answers.every(({ status }) => status === 'rejected'))
    throw first.reason;
  return rows.flatMap(({ key, title }, i) => {
    const answer = answers[i];
    return answer?.status === 'fulfilled' && answer.value.length ? { key, title, items: answer.value } : [];
  });
}

export function useBrowseRows(key: string, rows: readonly BrowseRow[], enabled = true) {
  const access = useApi();
  return useQuery({
    queryKey: queryKeys.searchBrowse(access.scope, key),
    queryFn: ({ signal }) => loadRows(access, rows, signal),
    staleTime: 10 * MINUTE,
    enabled,
  });
}
