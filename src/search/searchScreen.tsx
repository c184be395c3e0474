import { Stack, useFocusEffect } from 'expo-router';
import { useEffect, useRef, useState } from 'react';
import { StyleSheet } from 'react-native';
import { useTabBottomPadding } from '@/browse/tabBar';
import { OfflineBanner } from '@/navigation/offlineBanner';
import { useRootScreenOptions } from '@/navigation/screenOptions';
import { useTabRootPlace } from '@/navigation/tabRoots';
import { searchResults, useEntries } from '@/registry/faces';
import { isTV } from '@/theme/flags';
import { sizes } from '@/theme/tokens';
import { TvFocusGuide } from '@/tvfocus/page';
import { LoadingPart } from '@/tvfocus/place';
import { TvScrollView } from '@/tvfocus/scroll';
import { useSearchText } from '@/ui/searchInput';
import { LoadingState } from '@/ui/skeletons';
import { EmptyState, ErrorState } from '@/ui/states';
import { browseKindOf } from './browseRules';
import { FilterChips } from './filterChips';
import { type Found, SHORTEST, useFound } from './found';
import { Idle } from './idle';
import { noteSearch } from './recent';
import { Results } from './results';
import { GENRE_SEARCH_FILTERS, type SearchFilter } from './rules';
import { SearchField } from './searchField';

/** The Search tab: answers while the user types, from the server or else from the device. */
export function SearchScreen() {
  const isPushed = useTabRootPlace('(search)', 'search');
  const rootOptions = useRootScreenOptions();
  const text = useSearchText(sizes.searchDebounce);
  const [filter, setFilter] = useState<SearchFilter>('all');
  const [genre, setGenre] = useState<string | null>(null);
  const { query } = text;
  const found = useFound(query, genre, filter);
  const { active, localOnly, hasResults } = found;
  const others = useEntries(searchResults);

  // A search counts once it is left or made use of, and only when it found something.
  const save = () => {
    if (query.length >= SHORTEST && hasResults) noteSearch(query);
  };
  const latest = useRef(save);
  useEffect(() => {
    latest.current = save;
  });
  const [saveOnLeaving] = useState(() => () => () => latest.current());
  useFocusEffect(saveOnLeaving);

  const chooseGenre = (next: string | null) => {
    setGenre(next);
    if (next && !GENRE_SEARCH_FILTERS.some(({ value }) => value === filter)) setFilter('all');
  };
  const submit = () => {
    text.now();
    save();
  };
  const field = <SearchField text={text} onSubmit={submit} />;
  return (
    <>
      <Stack.Screen
        options={{
          ...(isPushed ? { headerShown: !isTV, headerLargeTitleEnabled: false } : rootOptions),
          title: 'Search',
        }}
      />
      {!isTV && field}
      <TvScrollView
        style={styles.fill}
        keyboardDismissMode="on-drag"
        keyboardShouldPersistTaps="handled"
        showsVerticalScrollIndicator={!isTV}
        contentContainerStyle={{ paddingBottom: useTabBottomPadding() }}
      >
        {isTV && field}
        <OfflineBanner />
        <FilterChips
          filter={filter}
          genre={genre}
          active={active}
          localOnly={localOnly}
          onFilter={setFilter}
          onGenre={chooseGenre}
        />
        {/* At the end of a short row the field, far above and out of sight, would be next to the right. */}
        <TvFocusGuide trapRight>
          <LoadingPart isLoading={found.body === 'loading'}>
            <Body found={found} query={query} filter={filter} genre={genre} onUse={save} onPick={text.set} />
          </LoadingPart>
          {others.map(({ id, component: Others }) => (
            <Others key={id} text={query} filter={filter} genre={genre} offline={localOnly} />
          ))}
        </TvFocusGuide>
      </TvScrollView>
    </>
  );
}

type BodyProps = {
  found: Found;
  query: string;
  filter: SearchFilter;
  genre: string | null;
  onUse(): void;
  onPick(term: string): void;
};

function Body({ found, query, filter, genre, onUse, onPick }: BodyProps) {
  const hasText = query.length >= SHORTEST;
  switch (found.body) {
    case 'idle':
      return <Idle kind={browseKindOf(filter)} localOnly={found.localOnly} onPick={onPick} />;
    case 'loading':
      return <LoadingState />;
    case 'error':
      return <ErrorState error={found.error} onRetry={found.retry} />;
    case 'results': {
      const top = filter === 'all' && hasText ? found.sections[0]?.items[0] : undefined;
      return <Results found={found} top={top} onUse={onUse} />;
    }
    case 'empty':
      return (
        <EmptyState
          icon="magnifyingglass"
          title={
            hasText ? `No results for “${query}”${genre ? ` in ${genre}` : ''}` : `Nothing in ${genre ?? ''}`
          }
          message={emptyMessage(found.localOnly, genre, filter)}
        />
      );
  }
}

function emptyMessage(localOnly: boolean, genre: string | null, filter: SearchFilter): string {
  if (localOnly) return 'The server cannot be reached, so only downloads are searched.';
  if (genre) return 'Check the spelling or choose All genres.';
  return filter === 'all'
    ? 'Check the spelling or try fewer words.'
    : 'Check the spelling or choose another filter.';
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
