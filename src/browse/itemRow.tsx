import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { ScrollView, Text, View } from 'react-native';
import { useOpenItem } from '@/navigation/openItem';
import { useLayout } from '@/theme/layout';
import { font } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { sizes, type } from '@/theme/tokens';
import { ErrorState } from '@/ui/states';
import { Tile, type TileShape } from './mediaTile';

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
  /** Null hides the second line. */
  tileSubtitle?(item: BaseItemDto): string | null;
  /** Only on phones and tablets. */
  titleOnArt?: boolean;
  /** On a TV the screen's focus begins on the first tile. */
  preferredFocus?: boolean;
  /** Opens the item, when missing. */
  onPress?(item: BaseItemDto): void;
  /** Opens the item's menu, when missing; on a TV nothing. */
  onLongPress?(item: BaseItemDto): void;
};

/** A row of items under its title. */
export function ItemRow({
  title,
  items,
  shape,
  isLoading = false,
  error,
  onRetry,
  onSeeAll,
  hideWhenEmpty = true,
  tileTitle,
  tileSubtitle,
  preferredFocus = false,
  onPress,
  onLongPress,
}: ItemRowProps) {
  const openItem = useOpenItem();
  const { gap, gutter, rowTile, sectionGap } = useLayout();
  const isEmpty = !items?.length;
  if (error && isEmpty)
    return (
      <View style={{ marginTop: sectionGap }}>
        <RowHeader title={title} />
        <ErrorState compact error={error} onRetry={() => onRetry?.()} />
      </View>
    );
  if (isEmpty && !isLoading && hideWhenEmpty) return null;
  return (
    <View style={{ marginTop: sectionGap }}>
      <RowHeader title={title} onSeeAll={onSeeAll} />
      <ScrollView horizontal contentContainerStyle={{ gap, paddingHorizontal: gutter, paddingVertical: 4 }}>
        {items?.map((item, index) => (
          <Tile
            key={item.Id ?? index}
            item={item}
            width={rowTile[shape]}
            shape={shape}
            title={tileTitle?.(item)}
            subtitle={tileSubtitle?.(item)}
            preferredFocus={preferredFocus && index === 0}
            onPress={onPress ?? openItem}
            onLongPress={onLongPress}
          />
        ))}
      </ScrollView>
    </View>
  );
}

/** The title line of a row. `gapBelow` counts only in the modern TV look. */
export function RowHeader({ title }: { title: string; onSeeAll?: () => void; gapBelow?: number }) {
  const { c } = useTheme();
  const { gutter } = useLayout();
  return (
    <Text
      accessibilityRole="header"
      numberOfLines={1}
      style={[
        font(type.title3),
        { color: c.text, marginHorizontal: gutter, marginBottom: sizes.sectionHeaderGap },
      ]}
    >
      {title}
    </Text>
  );
}
