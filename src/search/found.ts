import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useSearch } from '@/api/hooks';
import { useFinishedDownloads } from '@/downloads/hooks';
import { searchDownloads } from '@/downloads/lists';
import type { DownloadRecords } from '@/downloads/records';
import { inGenre } from '@/home/genres';
import { useServerNames } from '@/home/serverNames';
import { isNetworkError, useOffline } from '@/net/reachability';
import { filterSections, groupSearchResults, type SearchFilter, searchBody } from './rules';

/** From this many letters on, a text is looked for. */
export const SHORTEST = 2;

const NONE: DownloadRecords = {};

const isOnSeveralServers = (records: DownloadRecords) =>
  new Set(Object.values(records).map(({ serverId }) => serverId)).size > 1;

/** What the server has, or only this device while the server can't be reached. */
export function useFound(query: string, genre: string | null, filter: SearchFilter) {
  const offline = useOffline();
  const answer = useSearch(query, genre ?? undefined);
  const { data, error, isPending, isPlaceholderData, isFetching, refetch } = answer;
  const downloads = useFinishedDownloads();
  const nameOf = useServerNames();
  // Below the last hook: otherwise the compiler has the downloads searched and the hits grouped at every drawing.
  const localOnly = offline || (!!error && !data && isNetworkError(error));
  const local = localOnly ? downloads : NONE;
  const hits = localOnly ? inGenre(searchDownloads(local, query), genre ?? '') : (data ?? []);
  const sections = filterSections(groupSearchResults(hits), filter);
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
