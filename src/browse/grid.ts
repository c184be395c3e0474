import { useState } from 'react';
import type { LayoutChangeEvent, ViewStyle } from 'react-native';
import { gridLayout, type TileShape, useLayout } from '@/theme/layout';

/** The columns of a grid as wide as it turns out to be. */
export function useGrid(shape: TileShape) {
  const { contentWidth, tv, width } = useLayout();
  const [measured, setMeasured] = useState(0);
  const grid = gridLayout(shape, measured || contentWidth, tv, width);
  return {
    ...grid,
    onLayout(event: LayoutChangeEvent) {
      const own = Math.round(event.nativeEvent.layout.width);
      if (own > 0) setMeasured(own);
    },
  };
}

/** All cells of a row are equally wide: with this, their tiles fill the row and stand one gap apart. */
export function cellInset(index: number, columns: number, gap: number): ViewStyle {
  const column = index % columns;
  return { paddingLeft: (column * gap) / columns, paddingRight: ((columns - 1 - column) * gap) / columns };
}

/** A reused cell is cheap, but a flung list would keep hundreds of them. */
export const GRID_POOL = 60;
