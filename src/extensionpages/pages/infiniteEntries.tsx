import type { ReactElement } from 'react';
import { ActivityIndicator, Text, View } from 'react-native';
import { PlainGrid } from '@/browse/plainGrid';
import { RowList } from '@/browse/rowList';
import type { Shape } from '@/extensions/format/pages';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { sizes, spacing, type } from '@/theme/tokens';
import { isTvModern } from '@/theme/tvLook';
import { Button } from '@/ui/button';
import { Icon } from '@/ui/icon';
import { GridSkeleton, LoadingState } from '@/ui/skeletons';
import { tvModernState } from '@/ui/states';
import { EntryListRow } from '../entryListRow';
import { EntryTile } from '../entryRow';
import { tileOfEntry } from '../entryTaps';
import type { FeedState } from '../feeds';
import { EndNote, PanelButton } from './notes';
import { failedText, sectionBody } from './rules';

export type InfiniteEntriesProps = {
  extId: string;
  extensionName: string;
  /** Page after page. */
  feed: FeedState;
  layout: 'grid' | 'list';
  shape: Shape;
  /** Reaches from edge to edge. */
  header?: ReactElement;
  /** What is said of an empty list that says nothing for itself. */
  empty: string;
  /** On a TV the page's focus begins on the first entry. */
  focusFirst?: boolean;
  onRefresh?(): unknown;
};

const bodyOfFeed = ({ status, rows }: FeedState) =>
  sectionBody({ status, count: rows.length }, 'infinite', 'page');

/** What stands below the entries that are there. */
export function FeedEnd({ feed, extensionName }: Pick<InfiniteEntriesProps, 'feed' | 'extensionName'>) {
  const { c } = useTheme();
  const { rows, loadingMore, capped, error } = feed;
  if (loadingMore) return <ActivityIndicator color={c.text2} style={{ marginVertical: spacing.xl }} />;
  if (capped) return <EndNote text={`Showing the first ${rows.length} entries.`} />;
  return error && rows.length ? <EndNote text={failedText(extensionName)} /> : null;
}

/** All entries of a section or a search, as far as the user scrolls. */
export function InfiniteEntries(props: InfiniteEntriesProps) {
  const { extId, extensionName, feed, layout, shape, header, focusFirst = false, onRefresh } = props;
  const { gutter } = useLayout();
  const { rows, loadMore } = feed;
  const footer = <FeedEnd feed={feed} extensionName={extensionName} />;
  const standIn = <NoEntries {...props} />;
  if (layout === 'list')
    return (
      <RowList
        items={rows}
        keyOf={({ entry }) => entry.key}
        renderRow={(row, at) => <EntryListRow extId={extId} row={row} firstFocus={focusFirst && at === 0} />}
        header={header && <View style={{ marginHorizontal: -gutter }}>{header}</View>}
        empty={standIn}
        footer={footer}
        onEndReached={loadMore}
        onRefresh={onRefresh}
      />
    );
  return (
    <PlainGrid
      items={rows.map((row) => ({ ...tileOfEntry(row.entry), row }))}
      shape={shape}
      focusFirstTile={focusFirst}
      headerFullWidth
      ListHeaderComponent={header}
      ListEmptyComponent={standIn}
      ListFooterComponent={footer}
      onEndReached={loadMore}
      onRefresh={onRefresh}
      renderTile={({ row }, width, firstFocus) => (
        <EntryTile extId={extId} row={row} width={width} shape={shape} firstFocus={firstFocus} />
      )}
    />
  );
}

/** In place of the entries: on their way, failed, or none. */
export function NoEntries({
  extId,
  extensionName,
  feed,
  layout,
  shape,
  empty,
  focusFirst,
}: InfiniteEntriesProps) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const { gutter } = useLayout();
  const body = bodyOfFeed(feed);
  if (body === 'placeholder')
    return layout === 'grid' ? (
      // It brings margins of its own.
      <View style={{ marginHorizontal: -gutter }}>
        <GridSkeleton shape={shape} focusFirstTile={!!focusFirst} />
      </View>
    ) : isTV ? (
      <LoadingState />
    ) : (
      <ActivityIndicator accessibilityLabel="Loading" color={c.text2} style={{ margin: spacing.xxl }} />
    );
  if (body === 'failed')
    return (
      <View accessibilityRole="alert" style={styles.state}>
        <Icon name="exclamationmark.triangle" size={scaled(sizes.stateIcon)} color={c.text3} />
        <Text style={styles.text}>{failedText(extensionName)}</Text>
        <Button
          title="Try again"
          icon="arrow.clockwise"
          containerStyle={{ alignSelf: 'center' }}
          preferredFocus={isTV && focusFirst}
          onPress={() => void feed.refresh()}
        />
      </View>
    );
  return (
    <View style={styles.state}>
      <Text style={styles.text}>{feed.message ?? empty}</Text>
      <PanelButton extId={extId} action={feed.action} />
      {/* Without a focus the remote would seem dead. */}
      {isTV && (
        <Button
          title="Reload"
          icon="arrow.clockwise"
          containerStyle={{ alignSelf: 'center' }}
          preferredFocus={focusFirst}
          onPress={() => void feed.refresh()}
        />
      )}
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  state: { alignItems: 'center', gap: spacing.lg, padding: spacing.xxl },
  text: isTvModern
    ? tvModernState.message
    : {
        ...font(type.subheadline),
        color: c.text2,
        textAlign: 'center',
        maxWidth: scaled(sizes.stateMessageMaxWidth),
      },
}));
