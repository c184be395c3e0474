import { FlashList, type FlashListRef } from '@shopify/flash-list';
import { type ReactElement, useRef } from 'react';
import { type ScrollView, type ScrollViewProps, View } from 'react-native';
import { useTabBottomPadding } from '@/navigation/tabBar';
import { isTV } from '@/theme/flags';
import type { TileShape } from '@/theme/layout';
import { tvFocusBleed } from '@/theme/tv';
import { useTvPageScroll } from '@/tvfocus/scroll';
import { cellInset, GRID_POOL, useGrid } from './grid';
import { tileAspect, tileHeight } from './mediaTile';
import { PlainTile, type PlainTileData } from './plainTile';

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
  refreshControl?: ScrollViewProps['refreshControl'];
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
  refreshControl,
  renderTile,
  headerFullWidth = false,
}: PlainGridProps<Data>) {
  const list = useRef<FlashListRef<Data>>(null);
  const { columns, tileWidth, gap, gutter, onLayout } = useGrid(shape);
  const { props: scrolling, page } = useTvPageScroll(
    () => list.current?.getNativeScrollRef() as unknown as ScrollView | undefined,
    { onLayout },
  );
  const bottom = useTabBottomPadding();
  const room = isTV ? tvFocusBleed(tileHeight(shape, tileWidth)) + 16 : 0;
  return (
    <FlashList
      key={columns}
      ref={list}
      data={items}
      numColumns={columns}
      keyExtractor={(item) => item.key}
      maxItemsInRecyclePool={GRID_POOL}
      keyboardDismissMode="on-drag"
      keyboardShouldPersistTaps="handled"
      onEndReached={onEndReached}
      onEndReachedThreshold={0.6}
      refreshControl={refreshControl}
      onLayout={onLayout}
      {...(page && scrolling)}
      ListHeaderComponent={
        header && (
          <View style={{ marginBottom: room, marginHorizontal: headerFullWidth ? -gutter : 0 }}>
            {header}
          </View>
        )
      }
      ListEmptyComponent={ListEmptyComponent}
      ListFooterComponent={ListFooterComponent}
      contentContainerStyle={{
        paddingHorizontal: gutter,
        paddingTop: isTV && !header ? room : 8,
        paddingBottom: bottom,
      }}
      renderItem={({ item, index }) => {
        const isFirst = isTV && focusFirstTile && index === 0;
        return (
          <View style={[cellInset(index, columns, gap), { marginBottom: gap + 8 }]}>
            {renderTile?.(item, tileWidth, isFirst) ?? (
              <PlainTile
                data={item}
                width={tileWidth}
                aspectRatio={tileAspect(shape)}
                onPress={onPress}
                onLongPress={onLongPress}
                firstFocus={isFirst}
              />
            )}
          </View>
        );
      }}
    />
  );
}
