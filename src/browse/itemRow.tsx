import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { type ReactNode, use, useEffect, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import Animated from 'react-native-reanimated';
import { openItemMenu } from '@/actions/itemMenu';
import { usePrefetchItem } from '@/api/hooks';
import { useOpenItem } from '@/navigation/openItem';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { tvFocusBleed, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { FocusCell, type FocusPlace, useFocusPlace } from '@/tvfocus/place';
import { TvRowScroll } from '@/tvfocus/scroll';
import { TvShelf, useRowFade } from '@/tvfocus/shelf';
import { FlashList } from '@/ui/flashList';
import { Delayed, SkeletonTile } from '@/ui/skeletons';
import { ErrorState } from '@/ui/states';
import { BillboardRows, noteHomeMove, showOnBillboard, tvFocusRest } from './billboard';
import { Tile, type TileShape, tileHeight } from './mediaTile';
import { MODERN_HEADER_GAP, RowHeader } from './rowHeader';

export { RowHeader };

export type ItemRowProps = {
  title: string;
  items?: readonly BaseItemDto[];
  shape: TileShape;
  isLoading?: boolean;
  error?: unknown;
  onRetry?(): void;
  onSeeAll?(): void;
  hideWhenEmpty?: boolean;
  tileTitle?(item: BaseItemDto): string | null | undefined;
  /** Null hides the second line; undefined leaves the tile its own. */
  tileSubtitle?(item: BaseItemDto): string | null | undefined;
  /** Only on phones and tablets. */
  titleOnArt?: boolean;
  /** On a TV the screen's focus begins on the first tile. */
  preferredFocus?: boolean;
  /** Opens the item, when missing. */
  onPress?(item: BaseItemDto): void;
  /** Opens the item's menu, when missing; on a TV nothing. */
  onLongPress?(item: BaseItemDto): void;
};

const NONE: readonly BaseItemDto[] = [];

/** A row of items under its title. */
export function ItemRow(row: ItemRowProps) {
  const { title, items, isLoading = false, error, onRetry, hideWhenEmpty = true } = row;
  const { gutter } = useLayout();
  const keyOf = (item: BaseItemDto, index: number) => keyIn(items, item, index);
  const place = useFocusPlace(items ?? NONE, keyOf);
  const isEmpty = !items?.length;
  const [lastError, setLastError] = useState<unknown>(null);
  if (error && error !== lastError) setLastError(error);
  // On a TV the button keeps the focus until the answer is there.
  const problem = error ?? (isTV && isLoading && lastError);
  if (problem && isEmpty)
    return (
      <RowFrame>
        <RowHeader title={title} />
        <FocusCell place={place} id="retry" index={0}>
          <ErrorState
            compact
            error={problem}
            onRetry={() => onRetry?.()}
            style={{ marginHorizontal: gutter }}
          />
        </FocusCell>
      </RowFrame>
    );
  if (isEmpty && !isLoading && hideWhenEmpty) return null;
  return isTV ? <TvRow {...row} place={place} keyOf={keyOf} /> : <TouchRow {...row} />;
}

/** The room above a row of a TV's Home, partly inside the row, so that a focused tile's glow isn't cut. */
export function homeRowGap(sectionGap: number): { marginTop: number; paddingTop: number } {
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

/** A row without a shelf: on a TV the page shows it too when the focus is in it. */
function RowFrame({ children }: { children: ReactNode }) {
  const { top, style } = useRowPlace();
  const page = use(TvRowScroll);
  const row = useRef<View>(null);
  useEffect(() => page?.track(row, top), [page, top]);
  const show = () => {
    if (row.current) page?.scrollTo(row.current);
  };
  return (
    <Animated.View ref={row} style={style} onFocus={show}>
      {children}
    </Animated.View>
  );
}

/** What the remote's focus does on a tile, besides what the tile and the shelf do by themselves. */
function useTileFocus() {
  const onHome = use(BillboardRows);
  const prefetch = usePrefetchItem();
  return (item: BaseItemDto) => {
    if (onHome) noteHomeMove();
    tvFocusRest.push(() => {
      if (onHome) showOnBillboard(item);
      prefetch(item);
    }, item.Id ?? item);
  };
}

/** A cast may hold the same person twice. */
function keyIn(items: readonly BaseItemDto[] = NONE, { Id = '' }: BaseItemDto, index: number): string {
  return items.findIndex((item) => item.Id === Id) === index ? Id : `${Id}-${index}`;
}

function TvRow({
  place,
  keyOf,
  title,
  items,
  shape,
  onSeeAll,
  tileTitle,
  tileSubtitle,
  preferredFocus = false,
  onPress,
  onLongPress,
}: ItemRowProps & { place: FocusPlace; keyOf(item: BaseItemDto, index: number): string }) {
  const openItem = useOpenItem();
  const focusTile = useTileFocus();
  const { gap, gutter, rowTile } = useLayout();
  const { top, style } = useRowPlace();
  const anchor = useRef<View>(null);
  const width = rowTile[shape];
  const padV = tvFocusBleed(tileHeight(shape, width));
  const press = onPress ?? openItem;
  return (
    <Animated.View ref={anchor} style={style}>
      <RowHeader title={title} onSeeAll={onSeeAll} gapBelow={Math.max(0, MODERN_HEADER_GAP - padV)} />
      {items ? (
        <TvShelf
          place={place}
          items={items}
          keyOf={keyOf}
          tileWidth={width}
          gap={gap}
          gutter={gutter}
          bleed={tvFocusBleed(width)}
          padV={padV}
          anchor={anchor}
          top={top}
          onFocusItem={focusTile}
          renderTile={(item, index, onFocus) => (
            <Tile
              item={item}
              width={width}
              shape={shape}
              title={tileTitle?.(item)}
              subtitle={tileSubtitle?.(item)}
              preferredFocus={preferredFocus && index === 0}
              onPress={press}
              onLongPress={onLongPress}
              index={index}
              onFocusItem={onFocus}
            />
          )}
        />
      ) : (
        <Placeholders shape={shape} padV={padV} />
      )}
    </Animated.View>
  );
}

/** Above and below the tiles; the list itself reaches further, so that a tile's growth and ring aren't cut. */
const PAD_V = 4;
const GROWTH = 6;

function TouchRow({
  title,
  items,
  shape,
  onSeeAll,
  tileTitle,
  tileSubtitle,
  titleOnArt = false,
  onPress,
  onLongPress = openItemMenu,
}: ItemRowProps) {
  const openItem = useOpenItem();
  const { gap, gutter, rowTile, sectionGap } = useLayout();
  const width = rowTile[shape];
  const press = onPress ?? openItem;
  return (
    <View style={{ marginTop: sectionGap }}>
      <RowHeader title={title} onSeeAll={onSeeAll} />
      {items ? (
        <FlashList
          horizontal
          data={items}
          keyExtractor={(item, index) => item.Id ?? String(index)}
          showsHorizontalScrollIndicator={false}
          decelerationRate="fast"
          style={styles.list}
          contentContainerStyle={{
            paddingLeft: gutter,
            paddingRight: gutter - gap,
            paddingVertical: PAD_V + GROWTH,
          }}
          renderItem={({ item }) => (
            <View style={{ marginRight: gap }}>
              <Tile
                item={item}
                width={width}
                shape={shape}
                title={tileTitle?.(item)}
                subtitle={tileSubtitle?.(item)}
                titleOnArt={titleOnArt}
                onPress={press}
                onLongPress={onLongPress}
              />
            </View>
          )}
        />
      ) : (
        <Placeholders shape={shape} padV={PAD_V} titleOnArt={titleOnArt} />
      )}
    </View>
  );
}

/** Keeps the row's height from the start, so that nothing jumps when the tiles come. */
function Placeholders({
  shape,
  padV,
  titleOnArt = false,
}: {
  shape: TileShape;
  padV: number;
  titleOnArt?: boolean;
}) {
  const { gap, gutter, rowTile } = useLayout();
  const width = rowTile[shape];
  const height = tileHeight(shape, width, !titleOnArt) + 2 * padV;
  return (
    <View style={[styles.placeholders, { height, gap, paddingHorizontal: gutter, paddingVertical: padV }]}>
      <Delayed>
        {[1, 2, 3, 4, 5].map((tile) => (
          <SkeletonTile key={tile} shape={shape} width={width} caption={!titleOnArt} />
        ))}
      </Delayed>
    </View>
  );
}

const styles = StyleSheet.create({
  list: { marginVertical: -GROWTH },
  placeholders: { flexDirection: 'row', overflow: 'hidden' },
});
