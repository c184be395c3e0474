import { type Href, router } from 'expo-router';
import type { PlainTileData } from '@/browse/plainTile';
import type { VodKind } from '@/iptv/vod/records';
import { type LiveGroup, liveTvHref } from '../links';

/** `name`: what the category is called. */
export const vodCategoryHref = (
  group: LiveGroup,
  kind: VodKind,
  providerId: string,
  category: string,
  name: string,
): Href => ({
  pathname: `${liveTvHref(group)}/${kind === 'film' ? 'films' : 'series'}/[category]`,
  params: { category, p: providerId, name },
});

const vodDetailHref = (group: LiveGroup, kind: VodKind, providerId: string, id: string): Href => ({
  pathname: `${liveTvHref(group)}/${kind === 'film' ? 'film' : 'show'}/[id]`,
  params: { id, p: providerId },
});

/** An episode opens its series, if that is known. */
export function openTile(
  group: LiveGroup,
  providerId: string,
  { kind, id }: Pick<PlainTileData, 'kind' | 'id'>,
  seriesOf?: (episodeId: string) => string | undefined,
): void {
  if (kind === 'film' || kind === 'series') router.push(vodDetailHref(group, kind, providerId, id));
  const seriesId = kind === 'episode' && seriesOf?.(id);
  if (seriesId) router.push(vodDetailHref(group, 'series', providerId, seriesId));
}
