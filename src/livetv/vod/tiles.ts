import type { PlainTileData } from '@/browse/plainTile';
import { episodeCode } from '@/iptv/vod/lists';
import type { VodFavourite, VodKind, VodPosition, VodTitle } from '@/iptv/vod/records';
import { joined } from '@/ui/format';
import { minutesOf, ratingText } from './texts';

export const tileOfItem = (
  kind: VodKind,
  { id, name, year, rating, poster }: VodTitle,
  progress: number | null = null,
): PlainTileData => ({
  key: `${kind}:${id}`,
  id,
  kind,
  title: name,
  subtitle: joined(year, ratingText(rating)) || null,
  poster,
  progress,
});

export const tileOfFavourite = ({ kind, id, name, poster }: VodFavourite): PlainTileData => ({
  key: `fav:${kind}:${id}`,
  id,
  kind,
  title: name,
  poster,
});

/** What was begun. An episode goes by its show. */
export function tileOfPosition(saved: VodPosition): PlainTileData {
  const { kind, id, title, seriesName, season, episode, position, duration, poster } = saved;
  const left = duration > 0 ? minutesOf(duration - position) : 0;
  const code =
    kind === 'episode' && season !== undefined && episode !== undefined
      ? episodeCode({ season, number: episode })
      : null;
  return {
    key: `pos:${kind}:${id}`,
    id,
    kind,
    title: (kind === 'episode' && seriesName) || title,
    subtitle: joined(code, left > 0 && `${left} min left`) || null,
    poster,
    progress: duration > 0 ? Math.min(1, position / duration) : null,
  };
}
