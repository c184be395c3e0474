import type { ItemSortBy } from '@jellyfin/sdk/lib/generated-client/models';
import { create } from 'zustand';
import type { LibraryQuery } from '@/api/browse';
import { isObject, own } from '@/basics/guards';
import { keep, kept } from '@/settings/keep';
import type { ChoiceOption } from '@/ui/optionSheet';

/** How the user wants a library sorted and which of its titles to see. */
export type LibraryFilters = Omit<LibraryQuery, 'parentId' | 'includeItemTypes'>;

export const DEFAULT_FILTERS: LibraryFilters = {
  sortBy: 'SortName',
  sortOrder: 'Ascending',
  played: 'all',
  favorites: false,
  genres: [],
  years: [],
};

export const SORT_OPTIONS: readonly ChoiceOption<ItemSortBy>[] = [
  { value: 'SortName', label: 'Name' },
  { value: 'DateCreated', label: 'Date added' },
  { value: 'PremiereDate', label: 'Release date' },
  { value: 'CommunityRating', label: 'Rating' },
  { value: 'Runtime', label: 'Runtime' },
  { value: 'DatePlayed', label: 'Last played' },
  { value: 'Random', label: 'Random' },
];

/** A sort hides nothing, so it doesn't count. */
export const hasActiveFilters = ({ played, favorites, genres, years }: LibraryFilters): boolean =>
  played !== 'all' || favorites || genres.length > 0 || years.length > 0;

export const toggle = <T>(list: readonly T[], value: T): T[] =>
  list.includes(value) ? list.filter((it) => it !== value) : [...list, value];

const KEY = 'library.filters';

type Stored = Readonly<Record<string, Partial<LibraryFilters>>>;

type FilterStore = {
  byLibrary: Stored;
  get(libraryId: string): LibraryFilters;
  update(libraryId: string, patch: Partial<LibraryFilters>): void;
  /** Back to the defaults, the sort included. */
  reset(libraryId: string): void;
};

const readFilters = (stored: unknown): Stored => (isObject(stored) ? (stored as Stored) : {});

const FIELDS = Object.keys(DEFAULT_FILTERS) as (keyof LibraryFilters)[];
const kindOf = (value: unknown) => (Array.isArray(value) ? 'list' : typeof value);

/** The fields of a record, each as stored when it has the right type. */
function whole(stored: Record<string, unknown>): LibraryFilters {
  const fields = FIELDS.map((field) => {
    const usual = DEFAULT_FILTERS[field];
    return [field, kindOf(stored[field]) === kindOf(usual) ? stored[field] : usual];
  });
  return Object.fromEntries(fields);
}

const known = new WeakMap<object, LibraryFilters>();

/** The same record as long as the stored one is the same. */
function filtersIn(stored: Stored, libraryId: string): LibraryFilters {
  const chosen = own(stored, libraryId);
  if (!isObject(chosen)) return DEFAULT_FILTERS;
  const filters = known.get(chosen) ?? whole(chosen);
  known.set(chosen, filters);
  return filters;
}

export const useLibraryFilters = create<FilterStore>()((set, get) => {
  function save(byLibrary: Stored): void {
    set({ byLibrary });
    keep(KEY, byLibrary);
  }
  return {
    byLibrary: kept(KEY, readFilters),
    get: (libraryId) => filtersIn(get().byLibrary, libraryId),
    update(libraryId, patch) {
      save({ ...get().byLibrary, [libraryId]: { ...get().get(libraryId), ...patch } });
    },
    reset(libraryId) {
      const { [libraryId]: _gone, ...others } = get().byLibrary;
      save(others);
    },
  };
});

export const useFiltersFor = (libraryId: string): LibraryFilters =>
  useLibraryFilters(({ byLibrary }) => filtersIn(byLibrary, libraryId));
