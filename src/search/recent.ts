import { create } from 'zustand';
import { keep, kept } from '@/settings/keep';
import { pushRecentSearch } from './rules';

const KEY = 'search.recent';

const readTerms = (stored: unknown): readonly string[] =>
  Array.isArray(stored) ? stored.filter((term) => typeof term === 'string') : [];

const useTerms = create<{ terms: readonly string[] }>()(() => ({ terms: kept(KEY, readTerms) }));

function save(terms: readonly string[]): void {
  useTerms.setState({ terms });
  keep(KEY, terms);
}

/** What was searched for lately, the newest first. */
export const useRecentSearches = (): readonly string[] => useTerms(({ terms }) => terms);
export const noteSearch = (text: string): void => save(pushRecentSearch(useTerms.getState().terms, text));
export const clearRecentSearches = (): void => save([]);
