import { type ReactElement, type ReactNode, use, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import Animated from 'react-native-reanimated';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { tvFocusBleed, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvFocusGuide } from '@/tvfocus/page';
import { type FocusPlace, LoadingList } from '@/tvfocus/place';
import { usePageRow } from '@/tvfocus/scroll';
import { TvShelf, useRowFade } from '@/tvfocus/shelf';
import { FlashList, type FlashListRef } from '@/ui/flashList';
import { BillboardRows } from './billboard';
import { MODERN_HEADER_GAP, RowHeader } from './rowHeader';

export type TileRowProps<Item> = {
  title: string;
  onSeeAll?(): void;
  /** Undefined while they are loading. */
  items: readonly Item[] | undefined;
  keyOf(item: Item, index: number): string;
  /** Of useFocusPlace for these items. */
  place: FocusPlace;
  /** The row begins at this tile. */
  startAt?: number;
  width: number;
  /** Of a tile with what stands under it. */
  height: number;
  /** On a TV the tile calls onFocus when it gains the focus. */
  renderTile(item: Item, index: number, onFocus?: (item: Item, index: number) => void): ReactElement;
  onFocusItem?(item: Item): void;
  /** Stands for the tiles until they are there. */
  placeholder?(padV: number): ReactNode;
};

/** Tiles side by side under a title. */
export const TileRow = isTV ? TvTileRow : TouchTileRow;

/** The room above a row of a TV's Home, partly inside the row, so that a focused tile's glow isn't cut. */
function homeRowGap(sectionGap: number): { marginTop: number; paddingTop: number } {
  const paddingTop = Math.min(u(20), sectionGap);
  return { marginTop: sectionGap - paddingTop, paddingTop };
}

/** How a row stands on its page. On a TV's Home it fades as it leaves at the top; `top` goes to its shelf. */
export function useRowPlace() {
  const onHome = use(BillboardRows) && isTV;
  const { sectionGap, height } = useLayout();
  const { top, style } = useRowFade(Math.round(0.14 * height));
  const gap = onHome && isTvModern ? homeRowGap(sectionGap) : { marginTop: sectionGap };
  return { top: onHome ? top : undefined, style: onHome ? [gap, style] : gap };
}

const noFocus = () => {};

function TvTileRow<Item>({
  title,
  onSeeAll,
  items,
  keyOf,
  place,
  startAt,
  width,
  height,
  renderTile,
  onFocusItem = noFocus,
  placeholder,
}: TileRowProps<Item>) {
  const { gap, gutter } = useLayout();
  const { top, style } = useRowPlace();
  const anchor = useRef<View>(null);
  const padV = tvFocusBleed(height);
  // A guide without anything in it would hold up the remote.
  const isEmpty = items ? items.length === 0 : !placeholder;
  const showRow = usePageRow(anchor, top, !isEmpty);
  return (
    <Animated.View ref={anchor} style={style}>
      <RowHeader title={title} onSeeAll={onSeeAll} gapBelow={Math.max(0, MODERN_HEADER_GAP - padV)} />
      {!isEmpty && (
        // Around both: the platform looks here for what takes over from a view that goes with the focus.
        <TvFocusGuide autoFocus trapRight={!items}>
          {items ? (
            <TvShelf
              place={place}
              items={items}
              keyOf={keyOf}
              startAt={startAt}
              tileWidth={width}
              gap={gap}
              gutter={gutter}
              bleed={tvFocusBleed(width)}
              padV={padV}
              showRow={showRow}
              onFocusItem={onFocusItem}
              renderTile={renderTile}
            />
          ) : (
            <LoadingList value={place}>
              <View onFocus={showRow}>{placeholder?.(padV)}</View>
            </LoadingList>
          )}
        </TvFocusGuide>
      )}
    </Animated.View>
  );
}

/** Above and below the tiles; the list itself reaches further, so that a tile's growth and ring aren't cut. */
const PAD_V = 4;
const GROWTH = 6;

function TouchTileRow<Item>({
  title,
  onSeeAll,
  items,
  keyOf,
  startAt,
  width,
  renderTile,
  placeholder,
}: TileRowProps<Item>) {
  const { gap, gutter, sectionGap } = useLayout();
  const list = useRef<FlashListRef<Item>>(null);
  // The list's own way to begin there takes no margin before the tile.
  const begin = () => {
    if (startAt) list.current?.scrollToOffset({ offset: startAt * (width + gap), animated: false });
  };
  return (
    <View style={{ marginTop: sectionGap }}>
      <RowHeader title={title} onSeeAll={onSeeAll} />
      {items ? (
        <FlashList
          horizontal
          data={items}
          rowSize={width + gap}
          ref={list}
          onLoad={begin}
          keyExtractor={keyOf}
          showsHorizontalScrollIndicator={false}
          decelerationRate="fast"
          style={styles.list}
          contentContainerStyle={{
            paddingLeft: gutter,
            paddingRight: gutter - gap,
            paddingVertical: PAD_V + GROWTH,
          }}
          renderItem={({ item, index }) => (
            <View style={{ marginRight: gap }}>{renderTile(item, index)}</View>
          )}
        />
      ) : (
        placeholder?.(PAD_V)
      )}
    </View>
  );
}

const styles = StyleSheet.create({ list: { marginVertical: -GROWTH } });
