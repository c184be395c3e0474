import { type ReactNode, use, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { type FocusGuideMethods, ScrollView, useWindowDimensions, type View } from 'react-native';
import { Extrapolation, interpolate, useAnimatedStyle, useSharedValue } from 'react-native-reanimated';
import { useGlide } from './glide';
import { TvFocusGuide } from './page';
import { FocusCell, type FocusPlace } from './place';
import { TvRowScroll, tvDrivenScroll } from './scroll';
import { restingWindow, rowTraps, shelfWindow } from './shelfRules';
import { followShelves, isActiveShelf, noteShelfFocus, type ShelfToken } from './shelfTurns';

type OnFocus<Item> = (item: Item, index: number) => void;
type RenderTile<Item> = (item: Item, index: number, onFocus: OnFocus<Item>) => ReactNode;

type ShelfProps<Item> = {
  /** Of useFocusPlace for these items. */
  place: FocusPlace;
  items: readonly Item[];
  keyOf(item: Item, index: number): string;
  /** The tile at which the row begins. */
  startAt?: number;
  tileWidth: number;
  gap: number;
  /** The page's side margin. */
  gutter: number;
  /** What a focused tile grows out to the left. */
  bleed: number;
  padV: number;
  /** Brings the row to the top of the page: what `usePageRow` answers. */
  showRow(): void;
  onFocusItem: OnFocus<Item>;
  /** The tile calls onFocus when it gains the focus. */
  renderTile: RenderTile<Item>;
};

/** A press never waits for tiles to be mounted. */
export const afterPaint = (run: () => void) => requestAnimationFrame(() => setTimeout(run, 0));

/** A row of tiles on a TV. Only the tiles near the focus are mounted; paddings stand for the others. */
export function TvShelf<Item>({
  place,
  items,
  keyOf,
  startAt = 0,
  tileWidth,
  gap,
  gutter,
  bleed,
  padV,
  showRow,
  onFocusItem,
  renderTile,
}: ShelfProps<Item>) {
  const count = items.length;
  const step = tileWidth + gap;
  const inset = Math.min(bleed, gutter);
  const perScreen = useWindowDimensions().width / step;

  const [token] = useState<ShelfToken>(() => ({ index: startAt }));
  /** The tile on which the shelf rests; null while it is the active one. */
  const [restsOn, setRestsOn] = useState<number | null>(startAt);
  const [mounted, setMounted] = useState({
    range: shelfWindow(null, startAt, count, perScreen),
    focus: startAt,
  });
  const [trapIndex, setTrapIndex] = useState(-1);
  const shown = shelfWindow(mounted.range, mounted.focus, count, perScreen);
  const { start, end } = restsOn === null ? shown : restingWindow(restsOn, count, perScreen);
  const traps = rowTraps(trapIndex, count);

  const guide = useRef<View & Partial<FocusGuideMethods>>(null);
  const scrollView = useRef<ScrollView>(null);
  const width = useRef(0);
  const glide = useGlide('x');
  useEffect(
    () => followShelves(token, () => afterPaint(() => setRestsOn(isActiveShelf(token) ? null : token.index))),
    [token],
  );

  const offset = (at: number) =>
    Math.min(Math.max(0, inset + count * step - gap + gutter - width.current), at * step);
  // Until one of its tiles has had the focus, that enters where the row begins.
  const isNew = useRef(startAt > 0);
  useLayoutEffect(() => {
    const first = items[startAt];
    const cell = isNew.current && first && place.cell(keyOf(first, startAt));
    if (cell) guide.current?.setDestinations?.([cell]);
  });

  const focusTile: OnFocus<Item> = (item, index) => {
    if (isNew.current) guide.current?.setDestinations?.([]);
    isNew.current = false;
    if (scrollView.current && width.current) glide(scrollView.current, offset(token.index), offset(index));
    noteShelfFocus(token, index);
    const next = rowTraps(index, count);
    if (next.left !== traps.left || next.right !== traps.right) setTrapIndex(index);
    const range = shelfWindow(shown, index, count, perScreen);
    if (range.start !== shown.start || range.end !== shown.end) {
      afterPaint(() => setMounted({ range, focus: index }));
    }
    showRow();
    onFocusItem(item, index);
  };
  // Tiles keep one handler, so that a change of the range draws none of them anew.
  const latest = useRef(focusTile);
  useLayoutEffect(() => {
    latest.current = focusTile;
  });
  const [onFocus] = useState(() => (item: Item, index: number) => latest.current(item, index));
  // A tile that keeps the focus while it moves along the row doesn't gain it: the row must go after it.
  useEffect(() => {
    const index = place.follow(items, keyOf, startAt);
    if (index !== null && index !== token.index) focusTile(items[index] as Item, index);
  });

  if (count === 0) return null;
  return (
    <TvFocusGuide ref={guide} autoFocus trapLeft={traps.left} trapRight={traps.right}>
      <ScrollView
        ref={scrollView}
        horizontal
        {...tvDrivenScroll}
        showsHorizontalScrollIndicator={false}
        onLayout={({ nativeEvent: { layout } }) => {
          const isFirst = width.current === 0;
          width.current = layout.width;
          // The focus may be there before.
          if (isNew.current || (isFirst && token.index > 0))
            scrollView.current?.scrollTo({ x: offset(token.index), animated: false });
        }}
        style={{ marginLeft: gutter - inset }}
        contentContainerStyle={{
          paddingLeft: inset + start * step,
          paddingRight: gutter + (count - end) * step,
          paddingVertical: padV,
          gap,
        }}
      >
        {items.slice(start, end).map((item, i) => (
          <Slot
            key={keyOf(item, start + i)}
            place={place}
            id={keyOf(item, start + i)}
            item={item}
            index={start + i}
            renderTile={renderTile}
            onFocus={onFocus}
          />
        ))}
      </ScrollView>
    </TvFocusGuide>
  );
}

/** Keeps its tile as long as nothing about it changes. */
function Slot<Item>({
  place,
  id,
  item,
  index,
  renderTile,
  onFocus,
}: {
  place: FocusPlace;
  id: string;
  item: Item;
  index: number;
  renderTile: RenderTile<Item>;
  onFocus: OnFocus<Item>;
}) {
  return (
    <FocusCell place={place} id={id} index={index}>
      {renderTile(item, index, onFocus)}
    </FocusCell>
  );
}

/** Lets a row fade as it leaves the top of its page; `top` is -1 until the page has measured the row. */
export function useRowFade(fadeDistance: number) {
  const scrollY = use(TvRowScroll)?.scrollY;
  const top = useSharedValue(-1);
  const style = useAnimatedStyle(() => {
    const at = top.get();
    if (!scrollY || at < 0) return { opacity: 1 };
    return { opacity: interpolate(at - scrollY.get(), [-fadeDistance, 0], [0, 1], Extrapolation.CLAMP) };
  });
  return { top, style };
}
