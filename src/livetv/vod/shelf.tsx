import { tileHeight } from '@/browse/mediaTile';
import { PlainTile, type PlainTileData } from '@/browse/plainTile';
import { TileRow } from '@/browse/tileRow';
import { isTV } from '@/theme/flags';
import { gridLayout, useLayout } from '@/theme/layout';
import { useFocusPlace } from '@/tvfocus/place';

type PlainShelfProps = {
  title: string;
  items: readonly PlainTileData[];
  onPress(tile: PlainTileData): void;
  /** Never on a TV. */
  onLongPress?(tile: PlainTileData): void;
  /** On a TV the screen's focus begins on the first tile. */
  firstFocus?: boolean;
};

const keyOf = ({ key }: PlainTileData) => key;

/** A row of posters; nothing without any. */
export function PlainShelf({ title, items, onPress, onLongPress, firstFocus = false }: PlainShelfProps) {
  const { contentWidth, width: screenWidth } = useLayout();
  const place = useFocusPlace(items, keyOf);
  const grid = gridLayout('poster', contentWidth, isTV, screenWidth);
  const width = Math.round(grid.tileWidth * (isTV ? 0.85 : 0.9));
  if (!items.length) return null;
  return (
    <TileRow
      title={title}
      items={items}
      keyOf={keyOf}
      place={place}
      width={width}
      height={tileHeight('poster', width)}
      renderTile={(tile, index, onFocus) => (
        <PlainTile
          data={tile}
          width={width}
          index={index}
          firstFocus={firstFocus && index === 0}
          onPress={onPress}
          onLongPress={isTV ? undefined : onLongPress}
          onFocus={onFocus}
        />
      )}
    />
  );
}
