import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { type ReactNode, use, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import Animated from 'react-native-reanimated';
import { openItemMenu } from '@/actions/itemMenu';
import { usePrefetchItem } from '@/api/hooks';
import { useOpenItem } from '@/navigation/openItem';
import { isTV } from '@/theme/flags';
import { type TileShape, useLayout } from '@/theme/layout';
import { FocusCell, type FocusPlace, useFocusPlace } from '@/tvfocus/place';
import { usePageRow } from '@/tvfocus/scroll';
import { LoadingFocus } from '@/ui/loadingFocus';
import { Delayed, SkeletonTile, tilePlace } from '@/ui/skeletons';
import { ErrorState } from '@/ui/states';
import { BillboardRows, noteHomeMove, showOnBillboard, tvFocusRest } from './billboard';
import { Tile, tileHeight } from './mediaTile';
import { RowHeader } from './rowHeader';
import { TileRow, useRowPlace } from './tileRow';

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
  /** The row begins at this item. */
  startAt?: number;
  /** Only on phones and tablets. */
  titleOnArt?: boolean;
  /** On a TV the screen's focus begins on the first tile, or on "Retry". */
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
  const place = useFocusPlace(items ?? NONE, keyOf, row.startAt);
  const isEmpty = !items?.length;
  // Without the server, a list that was empty stays as it was.
  const isKnown = !!items && hideWhenEmpty;
  const [lastError, setLastError] = useState<unknown>(null);
  if (error && error !== lastError) setLastError(error);
  // On a TV the button keeps the focus until the answer is there.
  const problem = error ?? (isTV && isLoading && lastError);
  if (problem && isEmpty && !isKnown)
    return (
      <RowFrame>
        <RowHeader title={title} />
        <FocusCell place={place} id="retry" index={0}>
          <ErrorState
            compact
            error={problem}
            firstFocus={row.preferredFocus}
            onRetry={() => onRetry?.()}
            style={{ marginHorizontal: gutter }}
          />
        </FocusCell>
      </RowFrame>
    );
  if (isEmpty && !isLoading && hideWhenEmpty) return null;
  return <Row {...row} items={isEmpty && isLoading ? undefined : items} place={place} keyOf={keyOf} />;
}

/** A row without a shelf: on a TV the page shows it too when the focus is in it. */
function RowFrame({ children }: { children: ReactNode }) {
  const { top, style } = useRowPlace();
  const row = useRef<View>(null);
  return (
    <Animated.View ref={row} style={style} onFocus={usePageRow(row, top)}>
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

type RowProps = ItemRowProps & { place: FocusPlace; keyOf(item: BaseItemDto, index: number): string };

function Row({
  place,
  keyOf,
  title,
  items,
  shape,
  onSeeAll,
  tileTitle,
  tileSubtitle,
  startAt,
  titleOnArt = false,
  preferredFocus = false,
  onPress,
  onLongPress = isTV ? undefined : openItemMenu,
}: RowProps) {
  const openItem = useOpenItem();
  const focusTile = useTileFocus();
  const width = useLayout().rowTile[shape];
  const isOnArt = titleOnArt && !isTV;
  const press = onPress ?? openItem;
  return (
    <TileRow
      title={title}
      onSeeAll={onSeeAll}
      items={items}
      keyOf={keyOf}
      place={place}
      startAt={startAt}
      width={width}
      height={tileHeight(shape, width)}
      onFocusItem={focusTile}
      renderTile={(item, index, onFocus) => (
        <Tile
          item={item}
          width={width}
          shape={shape}
          title={tileTitle?.(item)}
          subtitle={tileSubtitle?.(item)}
          titleOnArt={isOnArt}
          preferredFocus={preferredFocus && index === 0}
          onPress={press}
          onLongPress={onLongPress}
          index={index}
          onFocusItem={onFocus}
        />
      )}
      placeholder={(padV) => <TilePlaceholders shape={shape} padV={padV} titleOnArt={isOnArt} />}
    />
  );
}

/** Keeps the row's height from the start, so that nothing jumps when the tiles come. */
export function TilePlaceholders({
  shape,
  padV,
  titleOnArt = false,
  firstFocus,
}: {
  shape: TileShape;
  padV: number;
  titleOnArt?: boolean;
  /** On a TV the screen's focus begins here. */
  firstFocus?: boolean;
}) {
  const { gap, gutter, rowTile } = useLayout();
  const width = rowTile[shape];
  const height = tileHeight(shape, width, !titleOnArt) + 2 * padV;
  return (
    <LoadingFocus {...tilePlace(shape, width)} firstFocus={firstFocus} style={{ top: padV, left: gutter }}>
      <View style={[styles.placeholders, { height, gap, paddingHorizontal: gutter, paddingVertical: padV }]}>
        <Delayed>
          {[1, 2, 3, 4, 5].map((tile) => (
            <SkeletonTile key={tile} shape={shape} width={width} caption={!titleOnArt} />
          ))}
        </Delayed>
      </View>
    </LoadingFocus>
  );
}

const styles = StyleSheet.create({
  placeholders: { flexDirection: 'row', overflow: 'hidden' },
});
