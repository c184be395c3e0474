import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useSearch } from '@/api/searchHooks';
import { useCollections, useFinishedDownloads } from '@/downloads/hooks';
import type { DownloadRecords } from '@/downloads/records';
import { searchDownloads } from '@/downloads/searching';
import { inGenre } from '@/home/genres';
import { useServerNames } from '@/home/serverNames';
import { isNetworkError, useOffline } from '@/net/reachability';
import { filterSections, groupSearchResults, kindsOf, type SearchFilter, searchBody } from './rules';

/** From this many letters on, a text is looked for. */
export const SHORTEST = 2;

const NONE: DownloadRecords = {};
const NO_HITS: readonly BaseItemDto[] = [];

const isOnSeveralServers = (records: DownloadRecords) =>
  new Set(Object.values(records).map(({ serverId }) => serverId)).size > 1;

/**
 * The server's hits by their kinds, or without any what the downloads hold. In a hook of its own, so that they are
 * searched and grouped only when something of this changes.
 */
function useSections(
  hits: readonly BaseItemDto[] | null,
  query: string,
  genre: string | null,
  filter: SearchFilter,
) {
  const downloads = useFinishedDownloads();
  const collections = useCollections();
  const local = hits ? NONE : downloads;
  const found = hits ?? inGenre(searchDownloads(local, query, collections), genre ?? '');
  return { local, sections: filterSections(groupSearchResults(found), filter) };
}

/** What the server has, or only this device while the server can't be reached. */
export function useFound(query: string, genre: string | null, filter: SearchFilter) {
  const offline = useOffline();
  const answer = useSearch(query, genre ?? undefined, kindsOf(filter));
  const { data, error, isPending, isPlaceholderData, isFetching, refetch } = answer;
  const localOnly = offline || (!!error && !data && isNetworkError(error));
  const { sections, local } = useSections(localOnly ? null : (data ?? NO_HITS), query, genre, filter);
  const nameOf = useServerNames();
  const active = query.length >= SHORTEST || genre !== null;
  return {
    active,
    localOnly,
    sections,
    error,
    retry: () => void refetch(),
    isLate: isFetching && !localOnly,
    hasResults: !localOnly && !!data?.length,
    body: searchBody({
      active,
      localOnly,
      pending: isPending,
      placeholder: isPlaceholderData,
      failed: !!error,
      hasData: data !== undefined,
      sections: sections.length,
    }),
    /** Tells the servers of downloads apart, where there are several. */
    serverOf: isOnSeveralServers(local)
      ? ({ Id }: BaseItemDto) => {
          const record = local[Id ?? ''];
          return record ? nameOf(record.serverId) : undefined;
        }
      : undefined,
  };
}

export type Found = ReturnType<typeof useFound>;
