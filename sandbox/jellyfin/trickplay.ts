import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { createCanvas } from '@napi-rs/canvas';
import { stillOf } from '../art/still';
import { encoded } from '../art/store';
import { clock, shotAt } from '../media/film';
import { type Item, TICKS } from './model';

const SHEET = { width: 320, height: 180, columns: 10, rows: 10, interval: 10_000 };

const thumbnailCount = (item: Item) => Math.ceil((item.runTicks ?? 0) / TICKS / (SHEET.interval / 1000));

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

/** A sheet of thumbnails, each with its time; null beyond the last one and for other widths. */
export const sheet = async (item: Item, width: number, number: number): Promise<Buffer | null> => {
  const each = SHEET.columns * SHEET.rows;
  const count = Math.min(each, thumbnailCount(item) - number * each);
  if (!item.trickplay || width !== SHEET.width || count <= 0) return null;
  return encoded(`trickplay ${item.id} ${number}`, 'jpeg', 80, () => {
    const canvas = createCanvas(SHEET.width * SHEET.columns, SHEET.height * Math.ceil(count / SHEET.columns));
    const draw = canvas.getContext('2d');
    draw.font = '600 20px sans-serif';
    const shots = new Map<number, ReturnType<typeof stillOf>>();
    for (let at = 0; at < count; at++) {
      const second = ((number * each + at) * SHEET.interval) / 1000;
      const shot = shotAt(second);
      const picture = shots.get(shot) ?? stillOf(item.art, item.name, shot, SHEET);
      shots.set(shot, picture);
      const x = (at % SHEET.columns) * SHEET.width;
      const y = Math.floor(at / SHEET.columns) * SHEET.height;
      draw.drawImage(picture, x, y);
      draw.fillStyle = 'rgba(0,0,0,0.55)';
      draw.fillRect(x + 10, y + 10, 96, 28);
      draw.fillStyle = '#fff';
      draw.fillText(clock(second), x + 16, y + 31);
    }
    return canvas;
  });
};
