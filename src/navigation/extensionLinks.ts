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

/** The same page as the current path tells it. */
export const pagePathname = (ext: string, page: string): string => `/ext/${ext}/${page}`;
