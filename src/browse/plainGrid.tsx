import type { ReactElement } from 'react';
import { View } from 'react-native';
import { RefreshControl } from '@/platform/refreshControl';
import { isTV } from '@/theme/flags';
import type { TileShape } from '@/theme/layout';
import { useTheme } from '@/theme/theme';
import { tvFocusBleed } from '@/theme/tv';
import { usePullRefresh } from '@/ui/refresh';
import { GridList, useGrid } from './gridList';
import { tileAspect, tileHeight } from './mediaTile';
import { PlainTile, type PlainTileData } from './plainTile';
import { useTabBottomPadding } from './tabBar';

export type PlainGridProps<Data extends PlainTileData> = {
  items: readonly Data[];
  onPress?(data: PlainTileData): void;
  onLongPress?(data: PlainTileData): void;
  ListHeaderComponent?: ReactElement;
  ListEmptyComponent?: ReactElement;
  ListFooterComponent?: ReactElement;
  /** On a TV the screen's focus begins on the first tile. */
  focusFirstTile?: boolean;
  shape?: TileShape;
  onEndReached?(): void;
  onRefresh?(): unknown;
  /** In place of the usual tile. */
  renderTile?(item: Data, width: number, firstFocus: boolean): ReactElement;
  /** The header reaches to the screen's edges. */
  headerFullWidth?: boolean;
};

/** A page full of entries that no Jellyfin server has. */
export function PlainGrid<Data extends PlainTileData>({
  items,
  onPress,
  onLongPress,
  ListHeaderComponent: header,
  ListEmptyComponent,
  ListFooterComponent,
  focusFirstTile = true,
  shape = 'poster',
  onEndReached,
  onRefresh,
  renderTile,
  headerFullWidth = false,
}: PlainGridProps<Data>) {
  const { c } = useTheme();
  const refresh = usePullRefresh(onRefresh);
  const grid = useGrid(shape);
  const { tileWidth, gap, gutter } = grid;
  const bottom = useTabBottomPadding();
  const height = tileHeight(shape, tileWidth);
  const room = isTV ? tvFocusBleed(height) + 16 : 0;
  return (
    <GridList
      grid={grid}
      items={items}
      keyOf={(item) => item.key}
      tileHeight={height}
      rowGap={gap + 8}
      top={isTV && !header ? room : 8}
      bottom={bottom}
      header={
        header && (
          <View style={{ marginBottom: room, marginHorizontal: headerFullWidth ? -gutter : 0 }}>
            {header}
          </View>
        )
      }
      empty={ListEmptyComponent}
      footer={ListFooterComponent}
      onEndReached={onEndReached}
      endDistance={0.6}
      refreshControl={
        refresh.onRefresh && (
          <RefreshControl refreshing={refresh.refreshing} onRefresh={refresh.onRefresh} tint={c.text2} />
        )
      }
      renderTile={(item, index) => {
        const isFirst = isTV && focusFirstTile && index === 0;
        return (
          renderTile?.(item, tileWidth, isFirst) ?? (
            <PlainTile
              data={item}
              width={tileWidth}
              aspectRatio={tileAspect(shape)}
              onPress={onPress}
              onLongPress={onLongPress}
              firstFocus={isFirst}
            />
          )
        );
      }}
    />
  );
}
