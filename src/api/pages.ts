import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { hashKey, type InfiniteData, type QueryFunctionContext, type QueryKey } from '@tanstack/react-query';
import type { LibraryQuery } from './browse';
import type { ItemPage } from './lists';

export const LIBRARY_PAGE_SIZE = 60;

type Pages = InfiniteData<ItemPage, number>;

/** Where the next page starts, while there is one. */
export function nextPage({ items, startIndex, total }: ItemPage): number | undefined {
  const next = startIndex + items.length;
  return items.length && next < total ? next : undefined;
}

const BULK_SIZE = 600;
/** Lists of which the rest is being loaded. */
const hurried = new Set<string>();
/** What a big request brought beyond the page that was asked for. */
const ahead = new Map<string, ItemPage>();

/**
 * Loads one page of a list. When a long list is loaded anew, a request brings many of its pages: one by one, the
 * server would be asked hundreds of times.
 */
export async function loadPage(
  { client, queryKey, pageParam: startIndex }: QueryFunctionContext<QueryKey, number>,
  fetch: (startIndex: number, limit: number) => Promise<ItemPage>,
): Promise<ItemPage> {
  const hash = hashKey(queryKey);
  const brought = ahead.get(hash);
  ahead.delete(hash);
  if (startIndex > 0 && brought?.startIndex === startIndex) return takePage(hash, brought);
  const pages = client.getQueryData<Pages>(queryKey)?.pages ?? [];
  const last = pages.at(-1);
  const end = last ? last.startIndex + last.items.length : 0;
  const known = pages.length > 1 ? end - startIndex : 0;
  const wanted = hurried.has(hash) ? BULK_SIZE : Math.max(known, LIBRARY_PAGE_SIZE);
  const limit = Math.min(wanted, BULK_SIZE);
  let page = await fetch(startIndex, limit);
  // The list got shorter since the page before: as many titles have moved up past this one's start.
  const gone = last && startIndex === end ? last.total - page.total : 0;
  if (gone > 0) page = await fetch(Math.max(0, startIndex - gone), limit);
  return limit > LIBRARY_PAGE_SIZE ? takePage(hash, page) : page;
}

function takePage(hash: string, { items, total, startIndex }: ItemPage): ItemPage {
  const rest = items.slice(LIBRARY_PAGE_SIZE);
  if (rest.length) ahead.set(hash, { items: rest, total, startIndex: startIndex + LIBRARY_PAGE_SIZE });
  return { items: items.slice(0, LIBRARY_PAGE_SIZE), total, startIndex };
}

type LoadedList = {
  data?: Pages;
  hasNextPage: boolean;
  isError: boolean;
  fetchNextPage(): Promise<LoadedList>;
};

/** All items of a list, after loading at most so many further pages of it; of one that fails, those so far. */
export async function loadRest(
  queryKey: QueryKey,
  list: LoadedList,
  maxPages: number,
): Promise<BaseItemDto[]> {
  const hash = hashKey(queryKey);
  hurried.add(hash);
  let loaded = list;
  for (let page = 0; page < maxPages && loaded.hasNextPage; page++) {
    const next = await loaded.fetchNextPage();
    if (next.isError) break;
    loaded = next;
  }
  hurried.delete(hash);
  return loaded.data?.pages.flatMap(({ items }) => items) ?? [];
}

function keepItems({ pages, pageParams }: Pages, keep: (item: BaseItemDto) => boolean): Pages {
  const kept = pages.map((page) => {
    const items = page.items.filter(keep);
    return items.length === page.items.length ? page : { ...page, items };
  });
  return { pages: kept, pageParams };
}

const firstOfEach = () => {
  const seen = new Set<string>();
  return ({ Id }: BaseItemDto) => !Id || (!seen.has(Id) && !!seen.add(Id));
};

/** Each item once: the server shuffles a random list anew for every page. */
export const distinctPages = (data: Pages): Pages => keepItems(data, firstOfEach());

/** The server looks at the episodes of a show only where it lists nothing but shows. */
export const hidesFinished = ({ played, includeItemTypes }: LibraryQuery): boolean =>
  played === 'unplayed' && (includeItemTypes.length > 1 || includeItemTypes.includes('BoxSet'));

export function unfinishedPages(data: Pages): Pages {
  const isFirst = firstOfEach();
  return keepItems(data, (item) => {
    const finished = (item.Type === 'Series' || item.Type === 'BoxSet') && item.UserData?.Played;
    return !finished && isFirst(item);
  });
}
