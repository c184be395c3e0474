import { useProviders } from '@/iptv/hooks';
import { useMergedLists } from '@/iptv/mergedHooks';
import type { TilePlace } from '@/registry/faces';
import { counted } from '@/ui/format';
import { LiveTvTile } from './libraryTile';

export function libraryTileSubtitle(providers: readonly string[], favourites: number): string {
  if (favourites > 0) return counted(favourites, 'favourite');
  const [first = 'Add an IPTV provider', ...others] = providers;
  return others.length ? `${providers.length} providers` : first;
}

/** The tile with what it leads to. */
export function ToldLiveTvTile(place: TilePlace) {
  const names = useProviders().map(({ name }) => name);
  const { favourites } = useMergedLists(true);
  return <LiveTvTile {...place} subtitle={libraryTileSubtitle(names, favourites.length)} />;
}
