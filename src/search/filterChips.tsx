import { useRef, useState } from 'react';
import { type ScrollView, View } from 'react-native';
import { useVideoGenres } from '@/api/homeHooks';
import { type Control, ControlBar } from '@/browse/controlBar';
import { browseGenres } from '@/home/genres';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { spacing } from '@/theme/tokens';
import { isTvModern } from '@/theme/tvLook';
import { OptionSheet } from '@/ui/optionSheet';
import { BROWSE_FILTERS, browseKindOf } from './browseRules';
import { GENRE_SEARCH_FILTERS, SEARCH_FILTERS, type SearchFilter } from './rules';

const ALL_GENRES = { value: '', label: 'All genres' };

/** A row, and what brings it back to its start. */
function useRow() {
  const row = useRef<ScrollView>(null);
  return [row, () => row.current?.scrollTo({ x: 0, animated: false })] as const;
}

type FilterChipsProps = {
  filter: SearchFilter;
  genre: string | null;
  /** Something is being looked for. */
  active: boolean;
  localOnly: boolean;
  onFilter(filter: SearchFilter): void;
  onGenre(genre: string | null): void;
};

/** Which kinds of things show, and of which genre. */
export function FilterChips({ filter, genre, active, localOnly, onFilter, onGenre }: FilterChipsProps) {
  const { gutter } = useLayout();
  const [row, toStart] = useRow();
  const [choosing, setChoosing] = useState(false);
  const genres = browseGenres(useVideoGenres(!localOnly).data);
  const filters = active ? (genre ? GENRE_SEARCH_FILTERS : SEARCH_FILTERS) : localOnly ? [] : BROWSE_FILTERS;
  const shown = active ? filter : browseKindOf(filter);

  const ofKinds = filters.map(({ value, label }): Control => {
    const selected = value === shown;
    const firstFocus = value === 'all';
    return {
      key: value,
      chip: label,
      value: label,
      selected,
      on: selected,
      firstFocus,
      onPress: () => onFilter(value),
    };
  });
  const ofGenres: Control[] = [];
  if (genres.length > 0 && !localOnly)
    ofGenres.push({
      key: 'genre',
      chip: genre ?? 'Genre',
      icon: 'chevron.down',
      selected: genre !== null,
      accessibilityLabel: `Genre: ${genre ?? 'all genres'}`,
      label: 'Genre',
      value: genre ?? 'Any',
      onPress: () => setChoosing(true),
    });
  // Also without the server: nothing else would end the search by genre.
  if (genre !== null)
    ofGenres.push({
      key: 'clear genre',
      chip: 'Clear',
      icon: 'xmark',
      accessibilityLabel: 'Clear genre',
      value: 'Clear genre',
      onPress: () => {
        onGenre(null);
        toStart();
      },
    });
  const controls = isTvModern ? [...ofGenres, ...ofKinds] : [...ofKinds, ...ofGenres];
  return (
    <>
      {controls.length > 0 && (
        <View style={{ paddingHorizontal: gutter, marginBottom: isTV ? 0 : -spacing.md }}>
          <ControlBar ref={row} controls={controls} />
        </View>
      )}
      <OptionSheet
        visible={choosing}
        title="Genre"
        options={[ALL_GENRES, ...genres.map(({ Name }) => ({ value: Name ?? '', label: Name ?? '' }))]}
        selected={[genre ?? '']}
        onSelect={(name) => {
          onGenre(name || null);
          toStart();
        }}
        onClose={() => setChoosing(false)}
      />
    </>
  );
}
