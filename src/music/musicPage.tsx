import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { ReactElement } from 'react';
import { View } from 'react-native';
import { useApi } from '@/accounts/session';
import { openItemMenu } from '@/actions/itemMenu';
import { wholeBooks } from '@/api/books';
import { queryKeys } from '@/api/cache';
import type { MusicOptions, MusicTabKind } from '@/api/music';
import { shuffleMusic, useMusicTab } from '@/api/musicHooks';
import { loadRest } from '@/api/pages';
import { ArtistRow } from '@/browse/artistRow';
import { ItemGrid } from '@/browse/itemGrid';
import { RowList } from '@/browse/rowList';
import { useOpenInTab, useTabGroup } from '@/navigation/groups';
import { musicGenreHref, useOpenItem } from '@/navigation/openItem';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { GridSkeleton, LoadingState } from '@/ui/skeletons';
import { EmptyState, ErrorState } from '@/ui/states';
import { useMusicOptions } from './options';
import { SongList } from './songList';
import { SongsHeader } from './songsHeader';
import { SortBar } from './sortBar';
import { EMPTY_TITLES } from './tabs';

/** So many further pages are loaded to play a whole list. */
const PLAY_ALL_MAX_PAGES = 100;
const LIKED_SONGS: BaseItemDto = { Name: 'Liked Songs' };

type PageProps = { libraryId: string; tab: MusicTabKind };

/** One list of a music library: its albums, artists, songs and so on. */
export function MusicPage({ libraryId, tab }: PageProps) {
  const { scope } = useApi();
  const [options, setOptions] = useMusicOptions(libraryId, tab);
  const query = useMusicTab(libraryId, tab, options);
  const { data, error, isPending, hasNextPage, isFetchingNextPage, fetchNextPage, refetch } = query;
  if (error && !data) return <ErrorState error={error} onRetry={() => void refetch()} />;
  const change = (patch: Partial<MusicOptions>) => {
    if (patch.sortBy === 'Random') shuffleMusic(scope, libraryId, tab);
    setOptions(patch);
  };
  const list = {
    libraryId,
    tab,
    items: data?.pages.flatMap(({ items }) => items) ?? [],
    // The bar stays where it is while another order loads, and so does a TV's focus.
    bar: <SortBar tab={tab} options={options} onChange={change} />,
    empty: isPending ? <Loading tab={tab} /> : <Nothing tab={tab} options={options} />,
    isFetchingMore: isFetchingNextPage,
    onRefresh: refetch,
    onEndReached: () => {
      if (hasNextPage && !isFetchingNextPage) void fetchNextPage();
    },
  };
  switch (tab) {
    case 'liked':
      return <LikedSongs {...list} query={query} options={options} />;
    case 'songs':
      return <SongList {...list} header={list.bar} />;
    case 'artists':
    case 'authors':
      return <Artists {...list} />;
    default:
      return <Tiles {...list} />;
  }
}

type ListProps = PageProps & {
  items: BaseItemDto[];
  bar: ReactElement;
  empty: ReactElement;
  isFetchingMore: boolean;
  onRefresh(): Promise<unknown>;
  onEndReached(): void;
};

const keyOf = ({ Id }: BaseItemDto, index: number) => Id ?? String(index);

type LikedSongsProps = ListProps & { query: ReturnType<typeof useMusicTab>; options: MusicOptions };

function LikedSongs({ query, options, ...list }: LikedSongsProps) {
  const { scope } = useApi();
  const { libraryId, tab, items, bar } = list;
  const queryKey = queryKeys.music(scope, libraryId, tab, options);
  return (
    <SongList
      {...list}
      context={LIKED_SONGS}
      header={
        <>
          {items.length > 0 && (
            <SongsHeader
              count={query.data?.pages[0]?.total ?? items.length}
              songs={() => loadRest(queryKey, query, PLAY_ALL_MAX_PAGES)}
              context={LIKED_SONGS}
            />
          )}
          {bar}
        </>
      }
    />
  );
}

function Artists({ items, bar, ...list }: ListProps) {
  const openItem = useOpenItem();
  return (
    <RowList
      {...list}
      items={items}
      keyOf={keyOf}
      header={bar}
      renderRow={(artist, index) => (
        <ArtistRow
          item={artist}
          last={index === items.length - 1}
          onPress={openItem}
          onLongPress={isTV ? undefined : openItemMenu}
        />
      )}
    />
  );
}

function Tiles({ tab, libraryId, items, bar, empty, ...list }: ListProps) {
  const group = useTabGroup();
  const open = useOpenInTab();
  const isGenres = tab === 'genres';
  return (
    <ItemGrid
      {...list}
      items={tab === 'audiobooks' ? wholeBooks(items) : items}
      shape="square"
      itemMenu={!isGenres}
      onPress={isGenres ? (genre) => open(group, musicGenreHref(group, genre, libraryId)) : undefined}
      ListHeaderComponent={bar}
      ListEmptyComponent={empty}
    />
  );
}

const ROWS: readonly MusicTabKind[] = ['songs', 'liked', 'artists', 'authors'];

function Loading({ tab }: { tab: MusicTabKind }) {
  const { gutter } = useLayout();
  if (ROWS.includes(tab)) return <LoadingState rows={10} />;
  return (
    <View style={{ marginHorizontal: -gutter }}>
      <GridSkeleton shape="square" />
    </View>
  );
}

function Nothing({ tab, options }: { tab: MusicTabKind; options: MusicOptions }) {
  const { height } = useLayout();
  const isLiked = tab === 'liked';
  return (
    <EmptyState
      icon={isLiked ? 'heart' : 'music.note'}
      title={EMPTY_TITLES[tab]}
      message={
        isLiked
          ? 'Tap the heart on a song to see it here.'
          : options.favorites
            ? 'Nothing liked here yet.'
            : undefined
      }
      style={{ minHeight: height * 0.5 }}
    />
  );
}
