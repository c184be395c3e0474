import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { Text } from 'react-native';
import { font, scaled } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { radius, sizes, type } from '@/theme/tokens';
import { subtitleFor } from '@/ui/format';
import { SHAPES, shapeFor, shapeForList, type TileShape } from '@/ui/imageRules';
import { ItemImage } from '@/ui/itemImage';
import { Touchable } from '@/ui/touchable';

export { shapeFor, shapeForList, type TileShape };

export const tileAspect = (shape: TileShape): number => SHAPES[shape].aspect;

/** How high a tile will be, for lists that leave room for it. */
export function tileHeight(shape: TileShape, width: number, withCaption = true): number {
  const art = width / tileAspect(shape);
  return withCaption ? art + sizes.tileTitleGap + scaled(18) + sizes.tileMetaGap + scaled(16) : art;
}

export type TileProps = {
  item: BaseItemDto;
  width: number;
  shape?: TileShape;
  onPress(item: BaseItemDto): void;
  onLongPress?(item: BaseItemDto): void;
  /** In place of the item's own title. */
  title?: string | null;
  /** In place of the item's own second line; null hides it. */
  subtitle?: string | null;
  showProgress?: boolean;
  titleOnArt?: boolean;
  artOnly?: boolean;
  /** On a TV the screen's focus begins here. */
  preferredFocus?: boolean;
  onFocusItem?(item: BaseItemDto, index: number): void;
  /** Its place in the row, for onFocusItem. */
  index?: number;
};

/** The card of a server item. */
export function Tile({
  item,
  width,
  shape = shapeFor(item),
  onPress,
  onLongPress,
  title,
  subtitle,
  artOnly = false,
  preferredFocus,
  onFocusItem,
  index = 0,
}: TileProps) {
  const { c } = useTheme();
  const name = title ?? ((item.Type === 'Episode' && item.SeriesName) || item.Name || '');
  const meta = subtitle !== undefined ? subtitle : item.Type === 'Episode' ? item.Name : subtitleFor(item);
  return (
    <Touchable
      kind="tile"
      radius={radius.md}
      accessibilityRole="button"
      accessibilityLabel={[name, meta].filter(Boolean).join(', ')}
      firstFocus={preferredFocus}
      onPress={() => onPress(item)}
      onLongPress={onLongPress && (() => onLongPress(item))}
      onFocus={onFocusItem && (() => onFocusItem(item, index))}
      style={{ width }}
    >
      <ItemImage
        item={item}
        variant={SHAPES[shape].variant}
        width={width}
        aspectRatio={tileAspect(shape)}
        circle={shape === 'circle'}
      />
      {!artOnly && (
        <Text numberOfLines={1} style={[font(type.tileTitle), { color: c.text, marginTop: 6 }]}>
          {name}
        </Text>
      )}
      {!artOnly && !!meta && (
        <Text numberOfLines={1} style={[font(type.caption1), { color: c.text2, marginTop: 2 }]}>
          {meta}
        </Text>
      )}
    </Touchable>
  );
}
