import { expect, test } from 'vitest';
import { readJson } from '@/accounts/stores';
import { DEFAULT_FILTERS, hasActiveFilters, toggle, useLibraryFilters } from './filters';

const saved = () => readJson<unknown>('library.filters', null);

test("a library's filters are kept whole, and another library's stay the same object", () => {
  const { get, update, reset } = useLibraryFilters.getState();
  update('films', { favorites: true });
  expect(saved()).toEqual({ films: { ...DEFAULT_FILTERS, favorites: true } });
  const films = get('films');
  update('shows', { sortBy: 'Random' });
  expect(get('films')).toBe(films);
  reset('films');
  expect(saved()).toEqual({ shows: { ...DEFAULT_FILTERS, sortBy: 'Random' } });
  expect(get('films')).toEqual(DEFAULT_FILTERS);
});

test('what is missing or damaged in a stored record takes its default', () => {
  const byLibrary = { films: { genres: ['War'], years: 7, played: null }, shows: 'x' } as never;
  useLibraryFilters.setState({ byLibrary });
  const { get } = useLibraryFilters.getState();
  expect(get('films')).toEqual({ ...DEFAULT_FILTERS, genres: ['War'] });
  expect(get('shows')).toEqual(DEFAULT_FILTERS);
});

test('a sort is no filter', () => {
  expect(hasActiveFilters({ ...DEFAULT_FILTERS, sortBy: 'Random', sortOrder: 'Descending' })).toBe(false);
  expect(hasActiveFilters({ ...DEFAULT_FILTERS, years: [1999] })).toBe(true);
  expect(toggle(toggle(['War'], 'Drama'), 'War')).toEqual(['Drama']);
});
