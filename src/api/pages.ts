import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { InfiniteData } from '@tanstack/react-query';
import type { ItemPage, LibraryQuery } from './browse';

type Pages = InfiniteData<ItemPage, number>;

/** Where the next page starts, while there is one. */
export function nextPage({ items, startIndex, total }: ItemPage): number | undefined {
  const next = startIndex + items.length;
  return items.length && next < total ? next : undefined;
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
