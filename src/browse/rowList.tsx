import { type ReactElement, useState } from 'react';
import { ActivityIndicator, type ScrollViewProps, View } from 'react-native';
import { RefreshControl } from '@/platform/refreshControl';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { scaled } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { sizes } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { usePullRefresh } from '@/ui/refresh';
import { GridList } from './gridList';
import { useTabBottomPadding } from './tabBar';

export type RowListProps<Item> = {
  items: readonly Item[];
  keyOf(item: Item, index: number): string;
  /** Rows reach from edge to edge of the page. */
  renderRow(item: Item, index: number): ReactElement;
  /** Stands within the page's margins. */
  header?: ReactElement | null;
  empty?: ReactElement;
  onRefresh?(): unknown;
  onEndReached?(): void;
  isFetchingMore?: boolean;
  /** Below the last row, once nothing more is fetched. */
  footer?: ReactElement | null;
};

/** Above the first row on a TV, where controls grow. */
const TV_TOP = u(24);

/** A page of rows below each other, of which only those near the screen are mounted. */
export function RowList<Item>({
  items,
  keyOf,
  renderRow,
  header,
  empty,
  onRefresh,
  onEndReached,
  isFetchingMore = false,
  footer = null,
}: RowListProps<Item>) {
  const { c } = useTheme();
  const { gutter, contentWidth } = useLayout();
  const [width, setWidth] = useState(contentWidth);
  const refresh = usePullRefresh(onRefresh);
  const refreshControl: ScrollViewProps['refreshControl'] = refresh.onRefresh && (
    <RefreshControl refreshing={refresh.refreshing} onRefresh={refresh.onRefresh} tint={c.text2} />
  );
  return (
    <GridList
      grid={{
        columns: 1,
        tileWidth: width,
        gap: 0,
        gutter: 0,
        onLayout: ({ nativeEvent }) => setWidth(nativeEvent.layout.width),
      }}
      items={items}
      keyOf={keyOf}
      renderTile={(item, index) => <View style={{ width }}>{renderRow(item, index)}</View>}
      tileHeight={scaled(sizes.rowMedia)}
      rowGap={0}
      top={isTV ? TV_TOP : 4}
      bottom={useTabBottomPadding()}
      header={header && <View style={{ paddingHorizontal: gutter }}>{header}</View>}
      empty={empty}
      footer={isFetchingMore ? <ActivityIndicator color={c.text2} style={{ marginVertical: 20 }} /> : footer}
      onEndReached={onEndReached}
      endDistance={0.8}
      refreshControl={refreshControl}
    />
  );
}
