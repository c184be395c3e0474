/*
 * Puts rows from the signed-in server next to rows and tiles from fixed data, so that real content
 * and rare states can be compared on one page. The session is checked first, and the components
 * that ask the server mount only once there is one. Each server row goes through the same library
 * query, which differs by item type alone. The cast row builds on that query too: it takes the
 * first film, loads that film by its id and shows its people.
 */
import type { BaseItemDto, BaseItemKind } from '@jellyfin/sdk/lib/generated-client/models';
import { View } from 'react-native';
import { useSession } from '@/accounts/session';
import { useItem, useLibrary } from '@/api/hooks';
import { ItemRow } from '@/browse/itemRow';
import { personToItem } from '@/browse/people';
import { PlainTile, type PlainTileData } from '@/browse/plainTile';
import { isTV } from '@/theme/flags';
import { type TileShape, useLayout } from '@/theme/layout';
import { EmptyState } from '@/ui/states';
import { Line, Section } from '../parts';

/** Items that no server has, in the states that a tile can show. */
const STATES: BaseItemDto[] = [
  { Id: 's1', Type: 'Movie', Name: 'The Lighthouse Keeper of the Outer Banks', ProductionYear: 1998 },
  {
    Id: 's2',
    Type: 'Movie',
    Name: 'Seen to the end',
    ProductionYear: 2004,
    UserData: seen({ Played: true }),
  },
  {
    Id: 's3',
    Type: 'Movie',
    Name: 'Just begun',
    ProductionYear: 2011,
    UserData: seen({ PlayedPercentage: 0.4 }),
  },
  {
    Id: 's4',
    Type: 'Movie',
    Name: 'Half way',
    ProductionYear: 2020,
    UserData: seen({ PlayedPercentage: 55 }),
  },
  {
    Id: 's5',
    Type: 'Series',
    Name: 'New episodes',
    ProductionYear: 2019,
    UserData: seen({ UnplayedItemCount: 7 }),
  },
  {
    Id: 's6',
    Type: 'Series',
    Name: 'Very many',
    ProductionYear: 1989,
    UserData: seen({ UnplayedItemCount: 1284 }),
  },
  { Id: 's7', Type: 'Movie', Name: 'نور في آخر النفق', ProductionYear: 2015 },
  { Id: 's8', Type: 'Movie', Name: 'הבית על הגבעה', ProductionYear: 2009 },
  { Id: 's9', Type: 'Movie', Name: '千と千尋の神隠し', ProductionYear: 2001 },
  { Id: 's10', Type: 'Movie', Name: 'Gypsy jazz, 𝄞 quartets & jumping foxes', ProductionYear: 2023 },
  { Id: 's11', Type: 'Movie' },
];

/**
 * Must stay a function declaration: STATES calls it while the module loads, above this line, and a
 * const arrow would throw there. PlayedPercentage counts up to 100 in Jellyfin, so the 0.4 above
 * means less than half a percent, and 55 a little over half.
 */
function seen(data: Partial<NonNullable<BaseItemDto['UserData']>>): BaseItemDto['UserData'] {
  return { Key: '', ItemId: '', ...data };
}

/**
 * The first entry is also spread into the tile without a press handler at the end of the page, so
 * the list must not become empty. The keys have to stay unique.
 */
const PLAIN: PlainTileData[] = [
  { key: 'a', id: 'a', kind: 'film', title: 'A film', subtitle: 'Provider', duration: 5400 },
  { key: 'b', id: 'b', kind: 'video', title: 'Begun', subtitle: 'Channel', duration: 59.6, progress: 0.4 },
  { key: 'c', id: 'c', kind: 'series', title: 'On air', badge: 'LIVE' },
  {
    key: 'd',
    id: 'd',
    kind: 'episode',
    title: 'Badge',
    badge: 'A badge that has far too many words for a tile',
  },
  { key: 'e', id: 'e', kind: 'audio', title: 'Lost picture', poster: 'http://localhost:1/none.jpg' },
];

/**
 * The type is also the React key of its row, so a type can appear here once. The tuple annotation
 * keeps types and shapes as literals; without it they would widen to string.
 */
const ROWS: [title: string, type: BaseItemKind, shape: TileShape][] = [
  ['Films', 'Movie', 'poster'],
  ['Episodes', 'Episode', 'thumb'],
  ['Albums', 'MusicAlbum', 'square'],
  ['Artists', 'MusicArtist', 'circle'],
];

/** The first items of a kind that the signed-in server has. */
export function useSome(type: BaseItemKind) {
  // Nothing but the type varies, so the Films row and CastRow pass equal arguments.
  const { data, ...query } = useLibrary({
    parentId: '',
    includeItemTypes: [type],
    sortBy: 'SortName',
    sortOrder: 'Ascending',
    played: '',
    favorites: false,
    genres: [],
    years: [],
  });
  // `items` stays undefined until there is data, which callers can tell from the empty array of a
  // server without such items. The pages are joined into one list in the order they came; loading
  // state, error and refetch pass through unchanged.
  return { ...query, items: data?.pages.flatMap((page) => page.items) };
}

/**
 * Only the Movie row asks for the first focus, so that the server rows don't compete for it.
 */
function ServerRow({ title, type, shape }: { title: string; type: BaseItemKind; shape: TileShape }) {
  const { items, isLoading, error, refetch } = useSome(type);
  return (
    <ItemRow
      title={title}
      items={items}
      shape={shape}
      isLoading={isLoading}
      error={error}
      onRetry={refetch}
      onSeeAll={() => {}}
      preferredFocus={type === 'Movie'}
    />
  );
}

function CastRow() {
  // Undefined while the films load, or when there are none. Both hooks still have to run on each
  // render, so the missing id is passed on instead of returning early.
  const film = useSome('Movie').items?.[0];
  const people = useItem(film?.Id).data?.People;
  return (
    <ItemRow
      title="Cast"
      items={people?.map(personToItem)}
      shape="circle"
      tileSubtitle={(person) => person.Overview ?? null}
    />
  );
}

/**
 * The rows are a component of their own so that their hooks, and with them the server queries,
 * don't run without a session. The fixed rows wait behind the same check.
 */
export function Rows() {
  return useSession() ? (
    <SignedRows />
  ) : (
    <EmptyState icon="person" title="Sign in to see your library here" />
  );
}

/**
 * The loading and failed rows get no items, just the flag or the error. The error has the type and
 * message that React Native's fetch gives when a request can't reach the network.
 */
function SignedRows() {
  const { gutter, rowTile } = useLayout();
  return (
    <>
      <View style={{ marginHorizontal: -gutter }}>
        {ROWS.map(([title, type, shape]) => (
          <ServerRow key={type} title={title} type={type} shape={shape} />
        ))}
        <CastRow />
        <ItemRow title="States" items={STATES} shape="poster" />
        {!isTV && <ItemRow title="Titles on the picture" items={STATES} shape="thumb" titleOnArt />}
        <ItemRow title="Still loading" shape="poster" isLoading />
        <ItemRow title="Failed" shape="poster" error={new TypeError('Network request failed')} />
      </View>
      <Section title="Entries of no server">
        <Line>
          {PLAIN.map((data) => (
            <PlainTile key={data.key} data={data} width={rowTile.poster} onPress={() => {}} />
          ))}
          <PlainTile data={{ ...PLAIN[0], title: 'No press' } as PlainTileData} width={rowTile.poster} />
        </Line>
      </Section>
    </>
  );
}
