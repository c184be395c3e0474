import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useLatest } from '@/api/homeHooks';
import { orderByIds } from '@/api/lists';
import type { MusicShelf, PlayedOrder } from '@/api/music';
import { useMusicItemsByIds, useMusicShelf, useOnDemandHome, usePlayedSongs } from '@/api/musicHooks';
import type { OnDemandSection } from '@/api/onDemand';
import { ItemRow } from '@/browse/itemRow';
import { useDay } from '@/home/dailyPicks';
import { useOpenInTab, useTabGroup } from '@/navigation/groups';
import { musicGenreHref, useOpenItem } from '@/navigation/openItem';
import { useOffline } from '@/net/reachability';
import { player } from '@/playback/player';
import { type MusicHomeSectionEntry, musicHomeSections } from '@/registry/musicHomeSections';
import { mixSeeds, PLAY_POOL_SIZE, rediscoverAlbumIds, topMusicGenres } from './homePicks';
import { useMusicHomeRow } from './homeRow';
import {
  albumSubtitle,
  catalogShape,
  catalogSubtitle,
  genreSongs,
  mixSubtitle,
  songSubtitle,
} from './homeTexts';
import { usePlayAmong } from './playAmong';

type SectionProps = { libraryId: string };

const nothing = () => null;

function PlayedSongs({ libraryId, order, title }: SectionProps & { order: PlayedOrder; title: string }) {
  const { data, isPending, isLoading } = usePlayedSongs(libraryId, order);
  const play = usePlayAmong(data ?? []);
  const row = useMusicHomeRow(!!data?.length || isLoading);
  return (
    <ItemRow
      {...row}
      title={title}
      items={data}
      shape="square"
      isLoading={isPending}
      tileSubtitle={songSubtitle}
      onPress={play}
    />
  );
}

const RecentlyPlayed = (section: SectionProps) => (
  <PlayedSongs {...section} order="recent" title="Recently played" />
);
const TopSongs = (section: SectionProps) => <PlayedSongs {...section} order="most" title="Your top songs" />;

function RecentlyAdded({ libraryId }: SectionProps) {
  const { data, isPending, isLoading, error, refetch } = useLatest(libraryId);
  const row = useMusicHomeRow(!!data?.length || isLoading);
  return (
    <ItemRow
      {...row}
      title="Recently added"
      items={data}
      shape="square"
      isLoading={isPending}
      error={error}
      onRetry={() => void refetch()}
      tileSubtitle={albumSubtitle}
    />
  );
}

// The others need the server: offline they neither ask nor show.

function Mixes({ libraryId }: SectionProps) {
  const online = !useOffline();
  const pool = useMusicShelf(libraryId, 'playPool', PLAY_POOL_SIZE, online);
  const ids = mixSeeds(pool.data).map(({ id }) => id);
  const seeds = useMusicItemsByIds(libraryId, 'mixes', ids, online);
  const items = online ? orderByIds(seeds.data ?? [], ids) : [];
  const row = useMusicHomeRow(items.length > 0 || pool.isLoading || seeds.isLoading);
  return (
    <ItemRow
      {...row}
      title="Mixes for you"
      items={items}
      shape="square"
      tileSubtitle={mixSubtitle}
      onPress={player.instantMix}
    />
  );
}

function Rediscover({ libraryId }: SectionProps) {
  const online = !useOffline();
  const today = Date.parse(useDay());
  const pool = useMusicShelf(libraryId, 'playPool', PLAY_POOL_SIZE, online);
  const ids = rediscoverAlbumIds(pool.data, today);
  const albums = useMusicItemsByIds(libraryId, 'rediscover', ids, online);
  const items = online ? orderByIds(albums.data ?? [], ids) : [];
  const row = useMusicHomeRow(items.length > 0);
  return <ItemRow {...row} title="Rediscover" items={items} shape="square" tileSubtitle={albumSubtitle} />;
}

type ShelfRowProps = SectionProps & {
  shelf: MusicShelf;
  title: string;
  subtitle?(item: BaseItemDto): string | null;
};

function ShelfRow({ libraryId, shelf, title, subtitle = nothing }: ShelfRowProps) {
  const online = !useOffline();
  const { data } = useMusicShelf(libraryId, shelf, undefined, online);
  const items = online ? (data ?? []) : [];
  const row = useMusicHomeRow(items.length > 0);
  return <ItemRow {...row} title={title} items={items} shape="square" tileSubtitle={subtitle} />;
}

const NewReleases = (section: SectionProps) => (
  <ShelfRow {...section} shelf="newReleases" title="New releases" subtitle={albumSubtitle} />
);
const Playlists = (section: SectionProps) => <ShelfRow {...section} shelf="playlists" title="Playlists" />;

function Favourites({ libraryId }: SectionProps) {
  const online = !useOffline();
  const albums = useMusicShelf(libraryId, 'favouriteAlbums', undefined, online).data ?? [];
  const artists = useMusicShelf(libraryId, 'favouriteArtists', undefined, online).data ?? [];
  const { preferredFocus } = useMusicHomeRow(online && albums.length + artists.length > 0);
  if (!online) return null;
  return (
    <>
      <ItemRow
        title="Liked albums"
        items={albums}
        shape="square"
        tileSubtitle={albumSubtitle}
        preferredFocus={preferredFocus}
      />
      <ItemRow
        title="Liked artists"
        items={artists}
        shape="circle"
        tileSubtitle={nothing}
        preferredFocus={preferredFocus && !albums.length}
      />
    </>
  );
}

function Genres({ libraryId }: SectionProps) {
  const online = !useOffline();
  const group = useTabGroup();
  const open = useOpenInTab();
  const { data } = useMusicShelf(libraryId, 'genres', 500, online);
  const genres = online ? topMusicGenres(data) : [];
  const row = useMusicHomeRow(genres.length > 0);
  return (
    <ItemRow
      {...row}
      title="Genres"
      items={genres}
      shape="square"
      tileSubtitle={genreSongs}
      onPress={(genre) => open(group, musicGenreHref(group, genre, libraryId))}
    />
  );
}

/** What a plugin of the server offers besides the library. */
function Catalog() {
  const online = !useOffline();
  const { data } = useOnDemandHome(online);
  const sections = online ? (data?.sections ?? []) : [];
  const { preferredFocus } = useMusicHomeRow(sections.length > 0);
  return sections.map((section, at) => (
    <CatalogRow key={section.id} section={section} preferredFocus={preferredFocus && at === 0} />
  ));
}

function CatalogRow({ section, preferredFocus }: { section: OnDemandSection; preferredFocus: boolean }) {
  const openItem = useOpenItem();
  const play = usePlayAmong(section.items.filter(({ Type }) => Type === 'Audio'));
  return (
    <ItemRow
      title={section.title}
      items={section.items}
      shape={catalogShape(section)}
      tileSubtitle={catalogSubtitle}
      preferredFocus={preferredFocus}
      onPress={(item) => (item.Type === 'Audio' ? play(item) : openItem(item))}
    />
  );
}

const BUILT_IN: readonly MusicHomeSectionEntry[] = [
  { order: 10, id: 'builtin.recentlyPlayed', component: RecentlyPlayed },
  { order: 20, id: 'builtin.mixes', component: Mixes },
  { order: 30, id: 'builtin.recentlyAdded', component: RecentlyAdded },
  { order: 40, id: 'builtin.topSongs', component: TopSongs },
  { order: 45, id: 'builtin.catalog', component: Catalog },
  { order: 50, id: 'builtin.newReleases', component: NewReleases },
  { order: 60, id: 'builtin.favourites', component: Favourites },
  { order: 70, id: 'builtin.playlists', component: Playlists },
  { order: 80, id: 'builtin.rediscover', component: Rediscover },
  { order: 90, id: 'builtin.genres', component: Genres },
];

export function registerBuiltinMusicHomeSections(): void {
  for (const section of BUILT_IN) musicHomeSections.register(section);
}
