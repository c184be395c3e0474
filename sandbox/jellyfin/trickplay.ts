import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { type Item, TICKS } from './model';

export const SHEET = { width: 320, height: 180, columns: 10, rows: 10, interval: 10_000 };

export const thumbnailCount = (item: Item) =>
  Math.ceil((item.runTicks ?? 0) / TICKS / (SHEET.interval / 1000));

export const trickplayOf = (item: Item): NonNullable<BaseItemDto['Trickplay']> =>
  item.trickplay
    ? {
        [item.id]: {
          [SHEET.width]: {
            Width: SHEET.width,
            Height: SHEET.height,
            TileWidth: SHEET.columns,
            TileHeight: SHEET.rows,
            ThumbnailCount: thumbnailCount(item),
            Interval: SHEET.interval,
            Bandwidth: 9120,
          },
        },
      }
    : {};
