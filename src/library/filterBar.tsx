import type { BaseItemKind } from '@jellyfin/sdk/lib/generated-client/models';
import { useState } from 'react';
import { useApi } from '@/accounts/session';
import { shuffleLibrary, useFilters } from '@/api/hooks';
import { type Control, ControlBar } from '@/browse/controlBar';
import { type ChoiceOption, OptionSheet } from '@/ui/optionSheet';
import { LoadingState } from '@/ui/skeletons';
import { ErrorState } from '@/ui/states';
import { hasActiveFilters, SORT_OPTIONS, toggle, useFiltersFor, useLibraryFilters } from './filters';

const PLAYED_OPTIONS: readonly ChoiceOption<string>[] = [
  { value: 'all', label: 'All' },
  { value: 'unplayed', label: 'Unplayed' },
  { value: 'played', label: 'Played' },
];

const labelIn = (options: readonly ChoiceOption[], value: string) =>
  options.find((option) => option.value === value)?.label ?? options[0]?.label ?? '';

/** "Any", "Drama" or "Drama +2" */
function severalLabel([first, ...others]: readonly (string | number)[]): string {
  if (first === undefined) return 'Any';
  return others.length ? `${first} +${others.length}` : String(first);
}

const { update, reset } = useLibraryFilters.getState();

type OpenSheet = 'sort' | 'played' | 'genre' | 'year' | null;

/** How a library is sorted and filtered, above its grid. */
export function FilterBar({ libraryId, itemTypes }: { libraryId: string; itemTypes: BaseItemKind[] }) {
  const { scope } = useApi();
  const [sheet, setSheet] = useState<OpenSheet>(null);
  const filters = useFiltersFor(libraryId);
  const { sortBy, sortOrder, played, favorites, genres, years } = filters;
  const order = sortOrder === 'Descending' ? 'Descending' : 'Ascending';
  const sort = labelIn(SORT_OPTIONS, sortBy);
  const controls: Control[] = [
    {
      key: 'sort',
      chip: sort,
      icon: 'arrow.up.arrow.down',
      accessibilityLabel: `Sort by ${sort}, ${order.toLowerCase()}`,
      label: 'Sort',
      value: sort,
      onPress: () => setSheet('sort'),
    },
    {
      key: 'order',
      chip: order,
      label: 'Order',
      value: order,
      onPress: () => update(libraryId, { sortOrder: order === 'Ascending' ? 'Descending' : 'Ascending' }),
    },
    {
      key: 'played',
      chip: labelIn(PLAYED_OPTIONS, played),
      selected: played !== 'all',
      label: 'Show',
      value: labelIn(PLAYED_OPTIONS, played),
      onPress: () => setSheet('played'),
    },
    {
      key: 'favourites',
      chip: 'Favourites',
      selected: favorites,
      value: 'Favourites',
      on: favorites,
      onPress: () => update(libraryId, { favorites: !favorites }),
    },
    {
      key: 'genre',
      chip: genres.length ? `Genres · ${genres.length}` : 'Genre',
      selected: genres.length > 0,
      label: 'Genre',
      value: severalLabel(genres),
      onPress: () => setSheet('genre'),
    },
    {
      key: 'year',
      chip: years.length ? `Years · ${years.length}` : 'Year',
      selected: years.length > 0,
      label: 'Year',
      value: severalLabel(years),
      onPress: () => setSheet('year'),
    },
  ];
  if (hasActiveFilters(filters))
    controls.push({
      key: 'clear',
      chip: 'Clear',
      icon: 'xmark',
      accessibilityLabel: 'Clear filters',
      value: 'Clear filters',
      onPress: () => reset(libraryId),
    });
  const close = () => setSheet(null);
  return (
    <>
      <ControlBar controls={controls} />
      <OptionSheet
        visible={sheet === 'sort'}
        title="Sort by"
        options={SORT_OPTIONS}
        selected={[sortBy]}
        onSelect={(value) => {
          if (value === 'Random') shuffleLibrary(scope, libraryId);
          update(libraryId, { sortBy: value });
        }}
        onClose={close}
      />
      <OptionSheet
        visible={sheet === 'played'}
        title="Show"
        options={PLAYED_OPTIONS}
        selected={[played]}
        onSelect={(value) => update(libraryId, { played: value })}
        onClose={close}
      />
      <ManySheets libraryId={libraryId} itemTypes={itemTypes} open={sheet} close={close} />
    </>
  );
}

/** Of genres and years several can be chosen. */
function ManySheets({
  libraryId,
  itemTypes,
  open,
  close,
}: {
  libraryId: string;
  itemTypes: BaseItemKind[];
  open: OpenSheet;
  close(): void;
}) {
  const { data, error, refetch } = useFilters(libraryId, itemTypes, open === 'genre' || open === 'year');
  const { genres, years } = useFiltersFor(libraryId);
  const newestFirst = [...(data?.Years ?? [])].sort((a, b) => b - a);
  const standIn = data ? null : error ? (
    <ErrorState compact error={error} onRetry={() => void refetch()} />
  ) : (
    <LoadingState rows={4} />
  );
  return (
    <>
      <OptionSheet
        multiple
        standIn={standIn}
        visible={open === 'genre'}
        title="Genres"
        options={(data?.Genres ?? []).map((name) => ({ value: name, label: name }))}
        selected={genres}
        onSelect={(name) => update(libraryId, { genres: toggle(genres, name) })}
        onClose={close}
      />
      <OptionSheet
        multiple
        standIn={standIn}
        visible={open === 'year'}
        title="Years"
        options={newestFirst.map((year) => ({ value: year, label: String(year) }))}
        selected={years}
        onSelect={(year) => update(libraryId, { years: toggle(years, year) })}
        onClose={close}
      />
    </>
  );
}
