import { type ReactElement, useRef, useState } from 'react';
import { type LayoutChangeEvent, type ScrollViewProps, View, type ViewStyle } from 'react-native';
import { isTV } from '@/theme/flags';
import { gridLayout, type TileShape, useLayout } from '@/theme/layout';
import { useOneByOne } from '@/ui/drawn';
import { FlashList, type FlashListRef } from '@/ui/flashList';
import { TvGrid } from './tvGrid';

/** The columns of a grid as wide as it turns out to be. */
export function useGrid(shape: TileShape) {
  const { contentWidth, tv, width } = useLayout();
  const [measured, setMeasured] = useState(0);
  const grid = gridLayout(shape, measured || contentWidth, tv, width);
  return {
    ...grid,
    onLayout(event: LayoutChangeEvent) {
      const own = Math.round(event.nativeEvent.layout.width);
      if (own > 0) setMeasured(own);
    },
  };
}

export type GridListProps<Item> = {
  grid: ReturnType<typeof useGrid>;
  items: readonly Item[];
  keyOf(item: Item, index: number): string;
  renderTile(item: Item, index: number): ReactElement;
  tileHeight: number;
  rowGap: number;
  /** Room above the first row and below the last one. */
  top: number;
  bottom: number;
  header?: ReactElement | null;
  empty?: ReactElement;
  footer?: ReactElement | null;
  onEndReached?(): void;
  /** Further items are still to come. */
  hasMore?: boolean;
  /** How near the end is to count as reached, in screens. */
  endDistance: number;
  /** On a TV the page scrolls by the focus alone. */
  driven?: boolean;
  refreshControl?: ScrollViewProps['refreshControl'];
};

/** Tiles in columns; only those near the screen are mounted. */
export function GridList<Item>(props: GridListProps<Item>) {
  // By its key the list starts anew when it gets other columns, on a tablet that is turned for instance.
  const { columns } = props.grid;
  const [firstSeen, setFirstSeen] = useState(0);
  return isTV ? (
    <TvGrid key={columns} {...props} />
  ) : (
    <TouchGrid key={columns} firstSeen={firstSeen} onFirstSeen={setFirstSeen} {...props} />
  );
}

/** All cells of a row are equally wide: with this, their tiles fill the row and stand one gap apart. */
function cellInset(index: number, columns: number, gap: number): ViewStyle {
  const column = index % columns;
  return { paddingLeft: (column * gap) / columns, paddingRight: ((columns - 1 - column) * gap) / columns };
}

/** The first item of the topmost row that shows at least its half. */
function firstShown<Item>(list: FlashListRef<Item>, columns: number): number {
  const first = Math.max(0, list.getFirstVisibleIndex());
  const row = list.getLayout(first);
  const hidden = list.getAbsoluteLastScrollOffset() - list.getFirstItemOffset() - (row?.y ?? 0);
  const hasNext = first + columns < (list.props.data?.length ?? 0);
  return hasNext && hidden > (row?.height ?? 0) / 2 ? first + columns : first;
}

/** A flung list would keep hundreds of cells to reuse. */
const POOL = 60;
/** How far beyond the screen tiles are mounted, in half screens. */
const REACH = 4;

function TouchGrid<Item>({
  grid: { columns, gap, gutter, onLayout },
  items,
  keyOf,
  renderTile,
  tileHeight,
  rowGap,
  top,
  bottom,
  header,
  empty,
  footer,
  onEndReached,
  endDistance,
  refreshControl,
  firstSeen,
  onFirstSeen,
}: GridListProps<Item> & { firstSeen: number; onFirstSeen(index: number): void }) {
  const list = useRef<FlashListRef<Item>>(null);
  const [startAt] = useState(firstSeen);
  const { height } = useLayout();
  const reach = useOneByOne(REACH, 1);
  return (
    <FlashList
      ref={list}
      data={items}
      initialScrollIndex={startAt || undefined}
      rowSize={tileHeight + rowGap}
      numColumns={columns}
      keyExtractor={keyOf}
      drawDistance={(reach * height) / 2}
      maxItemsInRecyclePool={POOL}
      // Nothing is ever put in above what is seen.
      maintainVisibleContentPosition={{ disabled: true }}
      keyboardDismissMode="on-drag"
      keyboardShouldPersistTaps="handled"
      onLayout={(event) => {
        const first = list.current ? firstShown(list.current, columns) : 0;
        // Turned to and fro, the grid would else go up by a row each time.
        const isAtStart = first <= startAt && startAt < first + columns;
        onFirstSeen(isAtStart ? startAt : first);
        onLayout(event);
      }}
      onEndReached={onEndReached}
      onEndReachedThreshold={endDistance}
      refreshControl={refreshControl}
      ListHeaderComponent={header}
      ListEmptyComponent={empty}
      ListFooterComponent={footer}
      contentContainerStyle={{ paddingHorizontal: gutter, paddingTop: top, paddingBottom: bottom }}
      renderItem={({ item, index }) => (
        <View style={[cellInset(index, columns, gap), { marginBottom: rowGap }]}>
          {renderTile(item, index)}
        </View>
      )}
    />
  );
}
