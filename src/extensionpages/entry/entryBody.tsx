import { StyleSheet, View } from 'react-native';
import { useGrid } from '@/browse/gridList';
import { PlainDetail } from '@/details/plainDetail';
import type { DetailPage } from '@/extensions/entries';
import type { FeedRow } from '@/extensions/feedRows';
import type { PageSection } from '@/extensions/format/pages';
import type { InstalledExtension } from '@/extensions/records';
import { features, isTV } from '@/theme/flags';
import { EntryListRow } from '../entryListRow';
import { EntryTile } from '../entryRow';
import { canDownload } from '../entryTaps';
import { useFeedSection } from '../feeds';
import { openMedia } from '../media';
import { FeedEnd, type InfiniteEntriesProps, NoEntries } from '../pages/infiniteEntries';
import { SectionTitle } from '../pages/pageBody';
import { EMPTY_TEXT, splitSections } from '../pages/rules';
import { SectionBlock } from '../pages/sectionBlock';
import type { Toggles } from './toggles';
import { type DetailButton, detailButtons, detailFacts, detailPlayable, primaryLabel } from './view';

type EntryBodyProps = {
  ext: InstalledExtension;
  page: DetailPage;
  toggles: Toggles;
  onPress(page: DetailPage, button: DetailButton): void;
};

/** An entry's page, like that of any film. Below it stand lists, of which the last may have no end. */
export function EntryBody({ ext, page, toggles, onPress }: EntryBodyProps) {
  const { id: extId, name: extensionName } = ext.manifest;
  const { blocks, endless } = splitSections(page.sections);
  const may = { canDownload: canDownload(ext, features.downloads), canShare: !isTV };
  const play = primaryLabel(page);
  const about = {
    ...detailFacts(page),
    primary: play && { ...play, onPress: () => openMedia(ext, detailPlayable(page)) },
    actions: detailButtons(page, toggles, may).map((button) => ({
      key: button.key,
      icon: button.icon,
      label: button.label,
      active: button.active,
      onPress: () => onPress(page, button),
    })),
  };
  const above = blocks.map((block) => (
    <SectionBlock
      key={block.section.id}
      {...block}
      extId={extId}
      extensionName={extensionName}
      where="entry"
    />
  ));
  const below = useEndlessRows(extId, extensionName, endless);
  if (!endless) return <PlainDetail {...about} footer={above} />;
  return (
    <PlainDetail
      {...about}
      {...below}
      beforeRows={
        <>
          {above}
          <SectionTitle title={endless.title} />
        </>
      }
    />
  );
}

/** The entries of the last section, as rows of the page itself: all of it scrolls as one. */
function useEndlessRows(extId: string, extensionName: string, section: PageSection | null) {
  const { feed: path = '', refreshSeconds, shape = 'thumb' } = section ?? {};
  const layout = section?.layout === 'list' ? 'list' : 'grid';
  const feed = useFeedSection(section && { extId, feed: path, refreshSeconds }, { paged: true });
  const { columns, gap, gutter, tileWidth, onLayout } = useGrid(shape);
  const perRow = layout === 'list' ? 1 : columns;
  const count = Math.ceil(feed.rows.length / perRow);
  const rows = Array.from({ length: count }, (_, at) => feed.rows.slice(at * perRow, (at + 1) * perRow));
  const list: InfiniteEntriesProps = { extId, extensionName, feed, layout, shape, empty: EMPTY_TEXT };
  return {
    rows,
    rowKey: (row: FeedRow[]) => row[0]?.entry.key ?? '',
    onEndReached: feed.loadMore,
    renderRow: (row: FeedRow[]) =>
      layout === 'list' ? (
        row.map((one) => <EntryListRow key={one.entry.key} extId={extId} row={one} />)
      ) : (
        <View
          onLayout={onLayout}
          style={[styles.row, { gap, paddingHorizontal: gutter, paddingBottom: gap + 8 }]}
        >
          {row.map((one) => (
            <EntryTile key={one.entry.key} extId={extId} row={one} width={tileWidth} shape={shape} />
          ))}
        </View>
      ),
    footer: rows.length ? (
      <FeedEnd feed={feed} extensionName={extensionName} />
    ) : (
      <View style={{ paddingHorizontal: gutter }}>
        <NoEntries {...list} />
      </View>
    ),
  };
}

const styles = StyleSheet.create({ row: { flexDirection: 'row' } });
