import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { FlashList } from '@shopify/flash-list';
import type { ReactElement } from 'react';
import { View } from 'react-native';
import { useOpenItem } from '@/navigation/openItem';
import { gridLayout, useLayout } from '@/theme/layout';
import { Tile, type TileShape } from './mediaTile';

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
  onEndReached,
  ListHeaderComponent,
  ListEmptyComponent,
  artOnly,
}: ItemGridProps) {
  const openItem = useOpenItem();
  const layout = useLayout();
  const { columns, tileWidth, gap, gutter } = gridLayout(shape, layout.contentWidth, layout.tv, layout.width);
  return (
    <FlashList
      key={columns}
      data={items}
      numColumns={columns}
      keyExtractor={(item, index) => item.Id ?? String(index)}
      onEndReached={onEndReached}
      onEndReachedThreshold={0.8}
      ListHeaderComponent={ListHeaderComponent}
      ListEmptyComponent={ListEmptyComponent}
      contentContainerStyle={{ paddingHorizontal: gutter }}
      renderItem={({ item }) => (
        <View style={{ marginBottom: gap + 8 }}>
          {renderTile?.(item, { width: tileWidth, preferredFocus: false }) ?? (
            <Tile
              item={item}
              width={tileWidth}
              shape={shape}
              artOnly={artOnly}
              onPress={onPress ?? openItem}
            />
          )}
        </View>
      )}
    />
  );
}
