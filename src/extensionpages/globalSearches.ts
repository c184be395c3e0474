import { normalizeQuery } from '@/extensions/feeds';
import type { ExtensionPage, PageSearch, PageSection, Shape } from '@/extensions/format/pages';
import { pagesOf } from '@/extensions/manifest';
import type { InstalledExtension } from '@/extensions/records';
import type { SearchWish } from '@/registry/faces';

// Which searches of extensions answer on the Search page, beside the server.

const MAX_GLOBAL_SEARCHES = 4;
const MIN_GLOBAL_QUERY = 2;
const GLOBAL_SEARCH_FILTERS = ['all', 'movies', 'shows'];

export type GlobalSearch = {
  key: string;
  extId: string;
  extensionName: string;
  feed: string;
  title: string;
  shape: Shape;
};

/** With the sections that each stands above, whose tiles its findings take after. */
function searchesOfPage({ search, sections, tabs = [] }: ExtensionPage) {
  const plain = tabs.find((tab) => !tab.search)?.sections ?? sections;
  const all: { search?: PageSearch; sections: PageSection[] }[] = [{ search, sections: plain }, ...tabs];
  return all.flatMap((one) => (one.search?.global ? { ...one.search, sections: one.sections } : []));
}

export function globalSearches(installed: readonly InstalledExtension[]): GlobalSearch[] {
  const found = new Map<string, GlobalSearch>();
  for (const { enabled, manifest } of installed)
    for (const page of enabled ? pagesOf(manifest) : [])
      for (const { feed, title, sections } of searchesOfPage(page)) {
        const key = `${manifest.id}:${feed}`;
        if (found.has(key)) continue;
        found.set(key, {
          key,
          extId: manifest.id,
          extensionName: manifest.name,
          feed,
          title: title?.trim() || page.title,
          shape: sections.find(({ layout }) => layout === 'grid')?.shape ?? 'thumb',
        });
      }
  return [...found.values()].slice(0, MAX_GLOBAL_SEARCHES);
}

/** What the extensions are asked; empty when they aren't. */
export function globalSearchQuery({ text, filter, genre, offline }: SearchWish): string {
  if (offline || genre || !GLOBAL_SEARCH_FILTERS.includes(filter)) return '';
  const query = normalizeQuery(text);
  return query.length < MIN_GLOBAL_QUERY ? '' : query;
}
