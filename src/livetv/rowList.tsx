import { type ReactElement, type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import { type ScrollView, View } from 'react-native';
import { FocusCell, useFocusPlace } from '@/tvfocus/place';
import { TvScrollView } from '@/tvfocus/scroll';
import { type ListPlace, mountedRows, rowsInSight } from './rowWindow';

const START: ListPlace = { top: 0, offset: 0, height: 0 };
/** A row that is in sight for this long is told of. */
const SEEN_MS = 250;

type RowListProps<Item> = {
  items: readonly Item[];
  keyOf(item: Item): string;
  rowHeight: number;
  renderRow(item: Item): ReactElement;
  /** With another one the list begins at its top again. */
  place: string;
  header?: ReactNode;
  /** In the rows' place when there are none. */
  empty?: ReactElement | null;
  bottom: number;
  onSeen(items: Item[]): void;
  /** With another one what is in sight is told of again. */
  minute: number;
};

/**
 * A list of any length whose rows are equally high. Only those near the screen are there; nothing is measured, and
 * no row is handed on to another item, which on a TV would take the focus with it.
 */
export function RowList<Item>({
  items,
  keyOf,
  rowHeight,
  renderRow,
  place,
  header,
  empty,
  bottom,
  onSeen,
  minute,
}: RowListProps<Item>) {
  const list = useRef<ScrollView>(null);
  const at = useRef<ListPlace>({ ...START });
  const [{ from, to }, setMounted] = useState(() => mountedRows(START, rowHeight, items.length));
  const end = Math.min(to, items.length);
  const focusPlace = useFocusPlace(items, keyOf);

  /** A list that got shorter may not tell that it was pushed back. */
  const placeNow = (): ListPlace => {
    const { top, offset, height } = at.current;
    const last = top + items.length * rowHeight + bottom - height;
    return { top, offset: Math.max(0, Math.min(offset, last)), height };
  };
  const tellSeen = useEffectEvent((before: { from: number; to: number }) => {
    const now = rowsInSight(placeNow(), rowHeight, items.length);
    const seen = items.slice(Math.max(before.from, now.from), Math.min(before.to, now.to));
    if (seen.length) onSeen(seen);
  });
  const timers = useRef(new Set<ReturnType<typeof setTimeout>>());
  const shown = useRef('');
  const look = () => {
    const { length } = items;
    const next = mountedRows(placeNow(), rowHeight, length);
    setMounted((old) => (old.from === next.from && old.to === next.to ? old : next));
    const inSight = rowsInSight(placeNow(), rowHeight, length);
    const key = `${inSight.from} ${inSight.to}`;
    if (key === shown.current) return;
    shown.current = key;
    const timer = setTimeout(() => {
      timers.current.delete(timer);
      tellSeen(inSight);
    }, SEEN_MS);
    timers.current.add(timer);
  };
  const lookAnew = useEffectEvent(() => {
    shown.current = '';
    look();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: other items are other rows, and after hours other programmes are on
  useEffect(lookAnew, [items, minute]);
  useEffect(() => {
    const running = timers.current;
    return () => running.forEach(clearTimeout);
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: see `place`
  useEffect(() => list.current?.scrollTo({ y: 0, animated: false }), [place]);

  return (
    <TvScrollView
      ref={list}
      keyboardDismissMode="on-drag"
      keyboardShouldPersistTaps="handled"
      scrollEventThrottle={16}
      onLayout={({ nativeEvent }) => {
        at.current.height = nativeEvent.layout.height;
        look();
      }}
      onScroll={({ nativeEvent }) => {
        at.current.offset = nativeEvent.contentOffset.y;
        look();
      }}
      contentContainerStyle={{ flexGrow: 1, paddingBottom: bottom }}
    >
      <View
        onLayout={({ nativeEvent }) => {
          at.current.top = nativeEvent.layout.height;
          look();
        }}
      >
        {header}
      </View>
      {items.length === 0 && empty}
      <View style={{ paddingTop: from * rowHeight, height: items.length * rowHeight }}>
        {items.slice(from, end).map((item, index) => (
          <FocusCell key={keyOf(item)} id={keyOf(item)} index={from + index} place={focusPlace}>
            {renderRow(item)}
          </FocusCell>
        ))}
      </View>
    </TvScrollView>
  );
}
