import type { Href } from 'expo-router';
import type { TabGroup } from './tabs';

/** The page of an extension inside a tab, at one of its sections when given. */
export const pageHref = (
  group: Extract<TabGroup, '(home)' | '(library)' | '(search)' | '(ext)'>,
  ext: string,
  page: string,
  section?: string,
): Href => ({
  pathname: `/(tabs)/${group}/ext/[ext]/[page]`,
  params: { ext, page, ...(section && { section }) },
});

/** What the extension tells about one of its entries. */
export const entryHref = (
  group: Extract<TabGroup, '(home)' | '(library)' | '(search)' | '(ext)'>,
  ext: string,
  entry: { key: string; detail: string; title?: string },
): Href => ({
  pathname: `/(tabs)/${group}/ext/[ext]/entry/[entry]`,
  params: { ext, entry: entry.key, detail: entry.detail, ...(entry.title && { title: entry.title }) },
});

/** The same page as the current path tells it. */
export const pagePathname = (ext: string, page: string): string => `/ext/${ext}/${page}`;
