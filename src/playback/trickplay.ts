import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { pathId } from '@/accounts/client';
import { queryOf, type StreamServer, streamAddress } from './streamAddress';

/** Thumbnails of a title, laid out in sheets. `interval`: milliseconds of media between two of them. */
export type TrickplayInfo = {
  width: number;
  height: number;
  /** Thumbnails in a row and in a column of a sheet. */
  tileWidth: number;
  tileHeight: number;
  count: number;
  interval: number;
  /** The addresses of the sheets, where they are on this device. */
  sheets?: readonly string[];
};

/** The size nearest to the wanted width; of two equally near ones the narrower. */
export function pickTrickplay(
  trickplay: BaseItemDto['Trickplay'],
  mediaSourceId: string,
  wantedWidth = 320,
): TrickplayInfo | null {
  const sizes = trickplay?.[mediaSourceId] ?? Object.values(trickplay ?? {})[0] ?? {};
  return Object.values(sizes)
    .flatMap(({ Width, Height, TileWidth, TileHeight, ThumbnailCount, Interval }) =>
      Width && Height && TileWidth && TileHeight && ThumbnailCount && Interval
        ? [
            {
              width: Width,
              height: Height,
              tileWidth: TileWidth,
              tileHeight: TileHeight,
              count: ThumbnailCount,
              interval: Interval,
            },
          ]
        : [],
    )
    .sort((a, b) => a.width - b.width)
    .reduce<TrickplayInfo | null>(
      (best, it) =>
        best && Math.abs(best.width - wantedWidth) <= Math.abs(it.width - wantedWidth) ? best : it,
      null,
    );
}

/** The sheet that holds the thumbnail for a time, and where on it the thumbnail lies in pixels. */
export function trickplayTile(
  { width, height, tileWidth, tileHeight, count, interval }: TrickplayInfo,
  seconds: number,
): { sheet: number; x: number; y: number } {
  const index = Math.min(count - 1, Math.max(0, Math.floor((seconds * 1000) / interval)));
  const perSheet = tileWidth * tileHeight;
  const onSheet = index % perSheet;
  return {
    sheet: Math.floor(index / perSheet),
    x: (onSheet % tileWidth) * width,
    y: Math.floor(onSheet / tileWidth) * height,
  };
}

export const trickplaySheetUrl = (
  server: Pick<StreamServer, 'baseUrl' | 'key'>,
  itemId: string,
  mediaSourceId: string,
  { width }: TrickplayInfo,
  sheet: number,
): string =>
  streamAddress(
    server,
    `/Videos/${pathId(itemId)}/Trickplay/${width}/${sheet}.jpg?${queryOf({ MediaSourceId: mediaSourceId })}`,
  );
