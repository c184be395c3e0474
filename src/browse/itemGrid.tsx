import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { ReactElement } from 'react';
import { ActivityIndicator, View } from 'react-native';
import { openItemMenu } from '@/actions/itemMenu';
import { usePrefetchItem } from '@/api/hooks';
import { useOpenItem } from '@/navigation/openItem';
import { RefreshControl } from '@/platform/refreshControl';
import { isTV } from '@/theme/flags';
import type { TileShape } from '@/theme/layout';
import { useTheme } from '@/theme/theme';
import { tvFocusBleed, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { usePullRefresh } from '@/ui/refresh';
import { TvPageTitle } from '@/ui/tvPageFrame';
import { tvFocusRest } from './billboard';
import { GridList, useGrid } from './gridList';
import { Tile, tileHeight } from './mediaTile';
import { useTabBottomPadding } from './tabBar';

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
  hasMore?: boolean;
  isFetchingMore?: boolean;
  ListHeaderComponent?: ReactElement;
  ListEmptyComponent?: ReactElement;
  /** Heads the page in the modern TV look. */
  title?: string;
  /** On a TV the screen's focus begins on the first tile. */
  focusFirstTile?: boolean;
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
  hasMore,
  isFetchingMore = false,
  ListHeaderComponent: header,
  ListEmptyComponent,
  title,
  focusFirstTile = true,
  artOnly = false,
}: ItemGridProps) {
  const { c } = useTheme();
  const openItem = useOpenItem();
  const prefetch = usePrefetchItem();
  const refresh = usePullRefresh(onRefresh);
  const bottom = useTabBottomPadding();
  const grid = useGrid(shape);
  const { tileWidth, gap } = grid;

  const press = onPress ?? openItem;
  const focusTile = (item: BaseItemDto) => tvFocusRest.push(() => prefetch(item), item.Id ?? item);
  const height = tileHeight(shape, tileWidth, !artOnly);
  const room = isTV ? tvFocusBleed(height) + 16 : 0;
  const heading = isTvModern && title ? title : null;
  return (
    <GridList
      grid={grid}
      items={items}
      keyOf={(item, index) => item.Id ?? String(index)}
      tileHeight={height}
      rowGap={isTvModern ? (artOnly ? gap : u(36)) : gap + 8}
      top={isTV ? (heading ? 0 : room) : 4}
      bottom={isTV ? room : bottom}
      header={
        heading || header ? (
          <>
            {heading && <TvPageTitle title={heading} top={0} />}
            {header ?? <View style={{ height: tvFocusBleed(height) }} />}
          </>
        ) : null
      }
      empty={ListEmptyComponent}
      footer={isFetchingMore ? <ActivityIndicator color={c.text2} style={{ marginVertical: 20 }} /> : null}
      onEndReached={onEndReached}
      hasMore={hasMore}
      endDistance={2.5}
      driven={focusFirstTile}
      refreshControl={
        refresh.onRefresh && (
          <RefreshControl refreshing={refresh.refreshing} onRefresh={refresh.onRefresh} tint={c.text2} />
        )
      }
      renderTile={(item, index) => {
        const preferredFocus = isTV && focusFirstTile && index === 0;
        return (
          renderTile?.(item, { width: tileWidth, preferredFocus }) ?? (
            <Tile
              item={item}
              width={tileWidth}
              shape={shape}
              artOnly={artOnly}
              preferredFocus={preferredFocus}
              onPress={press}
              onLongPress={itemMenu && !isTV ? openItemMenu : undefined}
              onFocusItem={isTV ? focusTile : undefined}
            />
          )
        );
      }}
    />
  );
}
