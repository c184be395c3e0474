import { type ReactElement, useEffect, useEffectEvent, useRef, useState } from 'react';
import { ScrollView, View } from 'react-native';
import { useGlide } from '@/tvfocus/glide';
import { TvFocusGuide } from '@/tvfocus/page';
import { FocusCell, type FocusPlace, useFocusPlace } from '@/tvfocus/place';
import { tvDrivenScroll } from '@/tvfocus/scroll';
import { afterPaint } from '@/tvfocus/shelf';
import type { GridListProps } from './gridList';
import { mountedRows, rowOffset } from './tvGridRules';

/**
 * A grid that follows the focus. It mounts the rows around the focused one, with room in place of the others:
 * a list that reuses its cells could hand the one with the focus to another item.
 */
export function TvGrid<Item>({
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
  driven = true,
  hasMore = false,
}: GridListProps<Item>) {
  // A row that is still to be filled would draw the focus to its few tiles.
  const rows = hasMore ? Math.floor(items.length / columns) : Math.ceil(items.length / columns);
  const scrollView = useRef<ScrollView>(null);
  const glide = useGlide('y');
  const focusPlace = useFocusPlace(items, keyOf);
  /** Where the grid is, or is on its way to. */
  const place = useRef({ row: null as number | null, offset: 0, content: 0 });
  const [focused, setFocused] = useState(0);
  const [viewport, setViewport] = useState(0);
  const [headerHeight, setHeaderHeight] = useState(0);
  /** All rows are as high as the highest one. */
  const [rowHeight, setRowHeight] = useState(tileHeight + rowGap);
  const { start, end } = mountedRows(focused, rows, viewport / rowHeight);

  const moveTo = (row: number | null) => {
    const { offset, content } = place.current;
    const to = rowOffset({ row: row ?? 0, rowsTop: top + headerHeight, rowHeight, viewport, content });
    if (scrollView.current && to !== offset) glide(scrollView.current, offset, to);
    place.current = { row, offset: to, content };
  };
  const focusRow = (row: number | null) => {
    if (row !== null && row === place.current.row) return;
    moveTo(row);
    afterPaint(() => setFocused(row ?? 0));
  };

  const askForMore = useEffectEvent(() => onEndReached?.());
  const left = (rows - focused) * rowHeight - (viewport + rowHeight) / 2;
  const isNearEnd = viewport > 0 && left < endDistance * viewport;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new page has an end of its own
  useEffect(() => {
    if (isNearEnd) askForMore();
  }, [isNearEnd, items.length]);

  return (
    <ScrollView
      ref={scrollView}
      {...(driven && tvDrivenScroll)}
      showsVerticalScrollIndicator={false}
      onLayout={(event) => {
        setViewport(event.nativeEvent.layout.height);
        onLayout(event);
      }}
      onContentSizeChange={(_width, height) => {
        place.current.content = height;
        // What was the last row, and stood at the bottom, has others below it now.
        moveTo(place.current.row);
      }}
      contentContainerStyle={{ paddingHorizontal: gutter, paddingTop: top, paddingBottom: bottom }}
    >
      {header && (
        <View
          onFocus={() => focusRow(null)}
          onLayout={(event) => setHeaderHeight(event.nativeEvent.layout.height)}
        >
          {header}
        </View>
      )}
      {rows === 0 && empty}
      <TvFocusGuide
        // At the end of what is mounted the focus waits, rather than leave the grid.
        trapUp={start > 0}
        trapDown={focused < rows - 1}
        style={{ paddingTop: start * rowHeight, paddingBottom: (rows - end) * rowHeight }}
      >
        {Array.from({ length: end - start }, (_, at) => (
          <Row
            key={start + at}
            row={start + at}
            items={items}
            columns={columns}
            gap={gap}
            height={rowHeight}
            rowGap={rowGap}
            keyOf={keyOf}
            renderTile={renderTile}
            place={focusPlace}
            onFocus={focusRow}
            onHeight={(height) => setRowHeight((old) => Math.max(old, height))}
          />
        ))}
      </TvFocusGuide>
      {footer}
    </ScrollView>
  );
}

type RowProps<Item> = {
  row: number;
  items: readonly Item[];
  columns: number;
  gap: number;
  height: number;
  rowGap: number;
  keyOf(item: Item, index: number): string;
  renderTile(item: Item, index: number): ReactElement;
  place: FocusPlace;
  onFocus(row: number): void;
  onHeight(height: number): void;
};

function Row<Item>({
  row,
  items,
  columns,
  gap,
  height,
  rowGap,
  keyOf,
  renderTile,
  place,
  onFocus,
  onHeight,
}: RowProps<Item>) {
  const first = row * columns;
  return (
    <View
      onFocus={() => onFocus(row)}
      onLayout={(event) => onHeight(event.nativeEvent.layout.height)}
      style={{ flexDirection: 'row', gap, minHeight: height, paddingBottom: rowGap }}
    >
      {items.slice(first, first + columns).map((item, at) => (
        <FocusCell
          key={keyOf(item, first + at)}
          id={keyOf(item, first + at)}
          index={first + at}
          place={place}
        >
          {renderTile(item, first + at)}
        </FocusCell>
      ))}
    </View>
  );
}
