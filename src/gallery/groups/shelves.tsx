/*
 * Fills a page with 20 shelves of 100 numbered tiles, enough to try focus and scrolling over long
 * distances without a server. Each shelf reports its row number when one of its tiles gets focus,
 * and the page uses that number to decide whether focus may leave upwards. Within a shelf, TvShelf
 * gets the remembered place, the sizes and the function that scrolls the page to the row.
 */
import { useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { useLayout } from '@/theme/layout';
import { font } from '@/theme/text';
import { dark, type } from '@/theme/tokens';
import { tvFocusBleed, tvm, u } from '@/theme/tv';
import { TvFocusGuide } from '@/tvfocus/page';
import { useFocusPlace } from '@/tvfocus/place';
import { usePageRow } from '@/tvfocus/scroll';
import { TvShelf } from '@/tvfocus/shelf';
import { SHAPES } from '@/ui/imageRules';
import { Touchable } from '@/ui/touchable';

const ROWS = Array.from({ length: 20 }, (_, row) => row + 1);
/**
 * Built once for all shelves, so the array stays the same between renders. The number is the
 * tile's identity, and `String` turns it into a key both for the focus place and for the shelf.
 */
const TILES = Array.from({ length: 100 }, (_, tile) => tile + 1);

export function Shelves() {
  // Row numbers start at 1, so the trap is off at first. Moving along one shelf sets the same
  // number again, which changes nothing.
  const [focused, setFocused] = useState(1);
  // As on a real page only the first shelf leads up to the buttons.
  return (
    <TvFocusGuide trapUp={focused > 1}>
      {ROWS.map((row) => (
        <Shelf key={row} row={row} onFocus={setFocused} />
      ))}
    </TvFocusGuide>
  );
}

/**
 * Inside `renderTile`, `onFocus` is the callback that TvShelf hands over, not this prop; the prop
 * is reached through `onFocusItem`.
 */
function Shelf({ row, onFocus }: { row: number; onFocus(row: number): void }) {
  const anchor = useRef<View>(null);
  const showRow = usePageRow(anchor);
  const place = useFocusPlace(TILES, String);
  const { gutter, gap, rowTile } = useLayout();
  // The aspect is width over height, hence the division.
  const height = rowTile.poster / SHAPES.poster.aspect;
  const bleed = tvFocusBleed(height);
  const tile = {
    width: rowTile.poster,
    height,
    borderRadius: u(tvm.size.tileRadius),
    alignItems: 'center',
    justifyContent: 'center',
  } as const;
  return (
    <View ref={anchor} style={{ marginHorizontal: -gutter }}>
      <Text style={[font(type.title3), { color: dark.text, marginLeft: gutter }]}>Shelf {row}</Text>
      <TvShelf
        place={place}
        items={TILES}
        keyOf={String}
        tileWidth={rowTile.poster}
        gap={gap}
        gutter={gutter}
        bleed={bleed}
        padV={bleed}
        showRow={showRow}
        onFocusItem={() => onFocus(row)}
        renderTile={(number, index, onFocus) => (
          <Touchable
            kind="tile"
            radius={tile.borderRadius}
            accessibilityLabel={`Shelf ${row}, tile ${number}`}
            onPress={() => {}}
            onFocus={() => onFocus(number, index)}
            style={[tile, { backgroundColor: `hsl(${(row * 47 + number * 9) % 360}, 35%, 32%)` }]}
          >
            <Text style={[font(type.title1), { color: dark.text }]}>{number}</Text>
          </Touchable>
        )}
      />
    </View>
  );
}
