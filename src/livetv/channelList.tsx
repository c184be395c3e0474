import { Text, View } from 'react-native';
import { SEARCH_LIMIT, useFavouriteKeys } from '@/iptv/hooks';
import { FAVOURITES_GROUP, RECENTS_GROUP } from '@/iptv/lists';
import { isTV } from '@/theme/flags';
import { titleLines } from '@/theme/layout';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { spacing, type } from '@/theme/tokens';
import { TvFocusGuide } from '@/tvfocus/page';
import { EmptyState, type EmptyStateProps } from '@/ui/states';
import { ChannelRow, channelRowHeight } from './channelRow';
import { RecentSearches } from './chipRows';
import { ProgrammeRow } from './programmeRow';
import { RowList } from './rowList';
import { SearchField } from './searchField';
import type { Searching } from './searching';
import { type Browsing, itemKey, type ListItem } from './useBrowsing';

type ChannelListProps = {
  browsing: Browsing;
  search: Searching;
  /** The time, to the minute. */
  now: number;
  /** The column beside it leaves no other place for what belongs to the search. */
  wide: boolean;
  bottom: number;
};

export function ChannelList({ browsing, search, now, wide, bottom }: ChannelListProps) {
  const styles = useStyles(makeStyles);
  const favourites = useFavouriteKeys();
  const { view, isMerged, group, items, programmes, isNumbered, playingKey, rowOf, nameOf } = browsing;
  const { play, toggleFavourite, focusRow } = browsing;
  const renderRow = (item: ListItem) => {
    const row = rowOf(item);
    return (
      <ChannelRow
        row={row}
        favourite={favourites.has(row.key)}
        playing={row.key === playingKey}
        now={now}
        showNext={!isTV}
        // On a phone with large letters the name needs the room.
        numbered={isNumbered && (wide || titleLines() === 1)}
        providerLabel={isMerged ? nameOf(row.providerId) : undefined}
        onPlay={play}
        onToggleFavourite={toggleFavourite}
        onFocusRow={focusRow}
      />
    );
  };
  return (
    <TvFocusGuide autoFocus trapDown style={styles.fill}>
      <RowList
        items={items}
        keyOf={itemKey}
        rowHeight={channelRowHeight()}
        renderRow={renderRow}
        place={[view, group, search.isOn, search.query].join()}
        bottom={bottom}
        onSeen={browsing.noteSeen}
        minute={now}
        empty={programmes.length > 0 ? null : <EmptyState {...emptyText(browsing, search)} />}
        header={
          search.isOn && (
            <View style={styles.header}>
              {isTV && search.isOpen && <SearchField inList opens search={search} />}
              {wide && <RecentSearches view={view} search={search} />}
              {search.query !== '' && programmes.length > 0 && <Programmes browsing={browsing} now={now} />}
              <Count browsing={browsing} query={search.query} />
            </View>
          )
        }
      />
    </TvFocusGuide>
  );
}

function Programmes({ browsing, now }: { browsing: Browsing; now: number }) {
  const styles = useStyles(makeStyles);
  const { programmes, isMerged, nameOf, playProgramme } = browsing;
  return (
    <View>
      <Text accessibilityRole="header" style={styles.heading}>
        ON NOW
      </Text>
      {programmes.map((hit) => (
        <ProgrammeRow
          key={hit.key}
          hit={hit}
          providerName={isMerged ? nameOf(hit.providerId) : undefined}
          now={now}
          onPlay={playProgramme}
        />
      ))}
    </View>
  );
}

function Count({ browsing, query }: { browsing: Browsing; query: string }) {
  const styles = useStyles(makeStyles);
  const { items, isMerged, isSearchLoading, providers } = browsing;
  const count = items.length;
  const isWaited = isMerged && isSearchLoading;
  if (!query || (!count && !isWaited)) return null;
  const found =
    count >= SEARCH_LIMIT
      ? `More than ${SEARCH_LIMIT} channels match`
      : count === 1
        ? '1 channel matches'
        : `${count} channels match`;
  const where = isWaited
    ? ' · loading the channel lists of every provider'
    : ` in ${providers.length} providers`;
  return <Text style={styles.count}>{found + (isMerged ? where : '')}</Text>;
}

const FIRST_FAVOURITE = isTV
  ? 'Press the menu key on a channel, or move Right to its heart, to add it here.'
  : 'Tap the heart on a channel, or press and hold it, to add it here.';

function emptyText(
  { isMerged, group, isSearchLoading }: Browsing,
  { isOn, query }: Searching,
): EmptyStateProps {
  if (isOn && !query)
    return {
      icon: 'magnifyingglass',
      title: 'Search channels',
      message: 'Type part of a channel name, or its number. The results show as you type.',
    };
  if (isOn)
    return !isMerged && isSearchLoading
      ? {
          icon: 'magnifyingglass',
          title: 'Getting search ready',
          message: 'The channel list is almost ready. The results show in a moment.',
        }
      : {
          icon: 'magnifyingglass',
          title: `No channels match "${query}"`,
          message: 'Check the spelling, or search for the channel number.',
        };
  if (group === FAVOURITES_GROUP)
    return {
      icon: 'heart',
      title: 'No favourites yet',
      message: FIRST_FAVOURITE + (isMerged ? ' Favourites of every provider show here.' : ''),
    };
  if (isMerged && group === RECENTS_GROUP)
    return {
      icon: 'clock.arrow.circlepath',
      title: 'Nothing watched yet',
      message: 'Channels you play from any provider show here, newest first.',
    };
  return {
    icon: 'tv',
    title: 'No channels here',
    message: 'This group is empty. Load the channel list again to update it.',
  };
}

const makeStyles = createStyles(({ c }) => ({
  fill: { flex: 1 },
  header: { gap: scaled(spacing.sm), paddingBottom: scaled(spacing.sm) },
  heading: {
    ...font(type.caption1),
    fontWeight: '600',
    letterSpacing: 0.4,
    color: c.text3,
    marginVertical: scaled(spacing.xs),
    marginLeft: scaled(spacing.sm),
  },
  count: { ...font(type.footnote), color: c.text2, marginLeft: scaled(spacing.sm) },
}));
