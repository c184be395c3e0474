import { type ReactElement, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { ScrollView, View } from 'react-native';
import { useGlide } from '@/tvfocus/glide';
import { TvFocusGuide } from '@/tvfocus/page';
import { PageScroller } from '@/tvfocus/pageScroller';
import { FocusCell, type FocusPlace, useFocusPlace } from '@/tvfocus/place';
import { TvRowScroll, tvDrivenScroll } from '@/tvfocus/scroll';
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

  const moveTo = (row: number) => {
    const { offset, content } = place.current;
    const to = rowOffset({ row, rowsTop: top + headerHeight, rowHeight, viewport, content });
    if (scrollView.current && to !== offset) glide(scrollView.current, offset, to);
    scroller.movedTo(to);
    place.current = { row, offset: to, content };
  };
  const focusRow = (row: number) => {
    if (row === place.current.row) return;
    moveTo(row);
    afterPaint(() => setFocused(row));
  };

  // What stands above the grid may be higher than the screen: there the page follows each control.
  const [scroller] = useState(() => new PageScroller());
  const [headerRows] = useState(() => ({
    scrollTo: (row: View) => scroller.request({ row }),
    track: scroller.track,
  }));
  useLayoutEffect(() =>
    scroller.drive(
      () => scrollView.current,
      (view, from, to) => {
        place.current.offset = to;
        glide(view, from, to);
      },
    ),
  );
  const focusHeader = (target: View) => {
    scroller.request({ target });
    if (place.current.row === null) return;
    place.current.row = null;
    afterPaint(() => setFocused(0));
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
        scroller.laidOut(event.nativeEvent.layout.height);
        onLayout(event);
      }}
      onContentSizeChange={(_width, height) => {
        place.current.content = height;
        scroller.contentChanged(height);
        // What was the last row, and stood at the bottom, has others below it now.
        if (place.current.row !== null) moveTo(place.current.row);
      }}
      contentContainerStyle={{ paddingHorizontal: gutter, paddingTop: top, paddingBottom: bottom }}
    >
      {header && (
        <View
          onFocus={(event) => focusHeader(event.target as unknown as View)}
          onLayout={(event) => setHeaderHeight(event.nativeEvent.layout.height)}
        >
          <TvRowScroll value={headerRows}>{header}</TvRowScroll>
        </View>
      )}
      {rows === 0 && empty && (
        <FocusCell place={focusPlace} id="empty" index={0}>
          {empty}
        </FocusCell>
      )}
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
