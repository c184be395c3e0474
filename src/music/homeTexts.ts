import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { OnDemandSection } from '@/api/onDemand';
import type { TileShape } from '@/theme/layout';
import { counted, joined } from '@/ui/format';
import { shapeFor, shapeForList } from '@/ui/imageRules';

// What stands under the tiles of a music home, and how the rows of the server's catalogue look.

export const songSubtitle = ({ Artists, Album }: BaseItemDto): string | null => Artists?.[0] || Album || null;

export const albumSubtitle = ({ AlbumArtist, ProductionYear }: BaseItemDto): string | null =>
  joined(AlbumArtist, ProductionYear) || null;

export const mixSubtitle = ({ Type }: BaseItemDto): string =>
  Type === 'MusicArtist' ? 'Artist mix' : 'Genre mix';

export const genreSongs = ({ SongCount }: BaseItemDto): string | null =>
  SongCount ? counted(SongCount, 'song') : null;

export function catalogSubtitle(item: BaseItemDto): string | null {
  if (item.Type === 'MusicAlbum') return albumSubtitle(item);
  return item.Type === 'Audio' ? item.Artists?.[0] || item.AlbumArtist || item.Album || null : null;
}

const ONE_SHAPE: readonly string[] = ['Audio', 'MusicAlbum', 'Playlist', 'MusicArtist', 'MusicGenre'];

/** One shape for the whole row: its type's, else the one that most of its items have. */
export function catalogShape({ itemType, items }: OnDemandSection): TileShape {
  if (itemType && ONE_SHAPE.includes(itemType)) return shapeFor({ Type: itemType } as BaseItemDto);
  const counts = new Map<TileShape, number>();
  let most: { shape: TileShape; count: number } = { shape: 'square', count: 0 };
  for (const shape of items.map(shapeFor)) {
    const count = (counts.get(shape) ?? 0) + 1;
    counts.set(shape, count);
    if (count > most.count) most = { shape, count };
  }
  return shapeForList(items, most.shape);
}
