import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { FlashList, type FlashListRef } from '@shopify/flash-list';
import { type ReactElement, useRef } from 'react';
import { ActivityIndicator, type ScrollView, View } from 'react-native';
import { openItemMenu } from '@/actions/itemMenu';
import { usePrefetchItem } from '@/api/hooks';
import { useOpenItem } from '@/navigation/openItem';
import { useTabBottomPadding } from '@/navigation/tabBar';
import { RefreshControl } from '@/platform/refreshControl';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { useTheme } from '@/theme/theme';
import { tvFocusBleed, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { useGlide } from '@/tvfocus/glide';
import { tvDrivenScroll } from '@/tvfocus/scroll';
import { usePullRefresh } from '@/ui/refresh';
import { TvPageTitle } from '@/ui/tvPageFrame';
import { tvFocusRest } from './billboard';
import { cellInset, GRID_POOL, useGrid } from './grid';
import { Tile, type TileShape, tileHeight } from './mediaTile';

export type ItemGridProps = {
  items: readonly BaseItemDto[];
  shape: TileShape;
  /** Draws an entry itself; null leaves it to the usual tile. */
  renderTile?(item: BaseItemDto, tile: { width: number; preferredFocus: boolean }): ReactElement | null;
  /** Opens the item, when missing. */
  onPress?(item: BaseItemDto): void;
  /** A long press opens the item's menu; never on a TV. */
  itemMenu?: boolean;
  onRefresh?(): Promise<unknown>;
  onEndReached?(): void;
  isFetchingMore?: boolean;
  ListHeaderComponent?: ReactElement;
  ListEmptyComponent?: ReactElement;
  /** Heads the page in the modern TV look. */
  title?: string;
  /** On a TV the screen's focus begins on the first tile. */
  focusFirstTile?: boolean;
  /** Less room above the first row, for pages whose header gives some. */
  autoInset?: boolean;
  artOnly?: boolean;
};

/** A page full of items. */
export function ItemGrid({
  items,
  shape,
  renderTile,
  onPress,
  itemMenu = true,
  onRefresh,
  onEndReached,
  isFetchingMore = false,
  ListHeaderComponent: header,
  ListEmptyComponent,
  title,
  focusFirstTile = true,
  autoInset = true,
  artOnly = false,
}: ItemGridProps) {
  const { c } = useTheme();
  const { height } = useLayout();
  const openItem = useOpenItem();
  const refresh = usePullRefresh(onRefresh);
  const bottom = useTabBottomPadding();
  const { columns, tileWidth, gap, gutter, onLayout } = useGrid(shape);
  const { list, focusTile, focusHeader } = useGridFocus(columns);

  const press = onPress ?? openItem;
  const room = isTV ? tvFocusBleed(tileHeight(shape, tileWidth, !artOnly)) + 16 : 0;
  const heading = isTvModern && title ? title : null;
  const rowGap = isTvModern ? (artOnly ? gap : u(36)) : gap + 8;
  const top = isTV ? (heading ? 0 : room) : autoInset ? 4 : 16;
  const head = !!(heading || header) && (
    <View onFocus={isTV ? focusHeader : undefined}>
      {heading && <TvPageTitle title={heading} />}
      {header}
    </View>
  );
  return (
    <FlashList
      key={columns}
      ref={list}
      data={items}
      numColumns={columns}
      keyExtractor={(item, index) => item.Id ?? String(index)}
      drawDistance={(isTV ? 3 : 2) * height}
      maxItemsInRecyclePool={GRID_POOL}
      onLayout={onLayout}
      onEndReached={onEndReached}
      onEndReachedThreshold={0.8}
      refreshControl={
        refresh.onRefresh && (
          <RefreshControl refreshing={refresh.refreshing} onRefresh={refresh.onRefresh} tint={c.text2} />
        )
      }
      ListHeaderComponent={head || null}
      ListEmptyComponent={ListEmptyComponent}
      ListFooterComponent={
        isFetchingMore ? <ActivityIndicator color={c.text2} style={{ marginVertical: 20 }} /> : null
      }
      contentContainerStyle={{
        paddingHorizontal: gutter,
        paddingTop: top,
        paddingBottom: isTV ? room : bottom,
      }}
      {...(focusFirstTile && tvDrivenScroll)}
      renderItem={({ item, index }) => {
        const preferredFocus = isTV && focusFirstTile && index === 0;
        return (
          <View style={[cellInset(index, columns, gap), { marginBottom: rowGap }]}>
            {renderTile?.(item, { width: tileWidth, preferredFocus }) ?? (
              <Tile
                item={item}
                width={tileWidth}
                shape={shape}
                artOnly={artOnly}
                preferredFocus={preferredFocus}
                onPress={press}
                onLongPress={itemMenu && !isTV ? openItemMenu : undefined}
                index={index}
                onFocusItem={isTV ? focusTile : undefined}
              />
            )}
          </View>
        );
      }}
    />
  );
}

/** On a TV the row with the focus stands in the middle of the screen. */
function useGridFocus(columns: number) {
  const list = useRef<FlashListRef<BaseItemDto>>(null);
  const focusedRow = useRef<number | null>(null);
  const glide = useGlide('y');
  const prefetch = usePrefetchItem();

  const scrollTo = (offset: number) => {
    const view = list.current?.getNativeScrollRef() as unknown as ScrollView | null | undefined;
    if (view) glide(view, list.current?.getAbsoluteLastScrollOffset() ?? 0, offset);
  };
  const focusTile = (item: BaseItemDto, index: number) => {
    tvFocusRest.push(() => prefetch(item), item.Id ?? item);
    const row = Math.floor(index / columns);
    const grid = list.current;
    const cell = grid?.getLayout(row * columns);
    const visible = grid?.getWindowSize().height;
    if (row === focusedRow.current || !grid || !cell || !visible) return;
    focusedRow.current = row;
    const middle = grid.getFirstItemOffset() + cell.y - (visible - cell.height) / 2;
    scrollTo(row === 0 ? 0 : Math.max(0, middle));
  };
  const focusHeader = () => {
    focusedRow.current = null;
    scrollTo(0);
  };
  return { list, focusTile, focusHeader };
}
