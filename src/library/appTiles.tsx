import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { type Href, router } from 'expo-router';
import type { ReactElement } from 'react';
import { useDownloadsBadge } from '@/downloads/port';
import { useLiveTvEntry } from '@/livetv/port';
import { pageHref } from '@/navigation/extensionLinks';
import { useTabGroup } from '@/navigation/groups';
import { type PlacedPage, pageTileId, usePagePlacement } from '@/navigation/placement';
import { tabRootHref } from '@/navigation/tabRoots';
import { type ReplaceableTab, TAB_INFO } from '@/navigation/tabs';
import { isTV } from '@/theme/flags';
import { useTheme } from '@/theme/theme';
import { mediaColors } from '@/theme/tokens';
import { AppTile, type GridTile } from './appTile';

/** An entry of the app's own behind the server's libraries. */
export type AppEntry = { item: BaseItemDto; draw(tile: GridTile): ReactElement };

export const LIVE_TV_TILE_ID = 'quorvane.live-tv';
export const MOVED_TAB_TILE_ID = 'quorvane.tab';

const entry = (Id: string, Name: string, draw: AppEntry['draw']): AppEntry => ({
  item: { Id, Name, Type: 'UserView' },
  draw,
});

/** Live TV, the tab whose place an extension's page has taken, and the extensions' pages. */
export function useAppEntries(): AppEntry[] {
  const liveTv = useLiveTvEntry();
  const { tab, replaces, library } = usePagePlacement();
  const moved = replaces === '(library)' ? null : replaces;
  return [
    liveTv &&
      entry(LIVE_TV_TILE_ID, 'Live TV', (tile) => <LiveTvTile {...tile} subtitle={liveTv.subtitle} />),
    moved &&
      entry(MOVED_TAB_TILE_ID, TAB_INFO[moved].title, (tile) => (
        <MovedTabTile {...tile} tab={moved} by={tab?.title ?? null} />
      )),
    ...library.map((page) =>
      entry(pageTileId(page), page.title, (tile) => <PageTile {...tile} page={page} />),
    ),
  ].filter((it) => !!it);
}

/** Where the pages behind the tiles open: they stand in Home and Library alone. */
const useHostGroup = () => (useTabGroup() === '(home)' ? '(home)' : '(library)');

function LiveTvTile({ subtitle, ...tile }: GridTile & { subtitle: string }) {
  const { c } = useTheme();
  const group = useHostGroup();
  return (
    <AppTile
      {...tile}
      title="Live TV"
      sub={subtitle}
      accessibilityLabel={`Live TV, ${subtitle}`}
      icon="tv"
      iconColor={mediaColors.white}
      fill={[c.accent, c.accentPressed]}
      badge={{ text: 'Live', side: 'left' }}
      onPress={() => router.push(`/(tabs)/${group}/live-tv`)}
    />
  );
}

function movedLabel(title: string, badge: string | null): string {
  if (!badge) return title;
  return badge === '!' ? `${title}, a download failed` : `${title}, ${badge} active`;
}

function MovedTabTile({ tab, by, ...tile }: GridTile & { tab: ReplaceableTab; by: string | null }) {
  const { c } = useTheme();
  const downloads = useDownloadsBadge();
  const badge = tab === '(saved)' && !isTV ? downloads : null;
  const { name, title, icon } = TAB_INFO[tab];
  return (
    <AppTile
      {...tile}
      title={title}
      sub={by && `Tab bar shows ${by}`}
      accessibilityLabel={movedLabel(title, badge)}
      icon={icon}
      iconColor={c.text2}
      fill={c.surface2}
      badge={badge ? { text: badge, side: 'right' } : null}
      onPress={() => router.push(tabRootHref(name, tab) as Href)}
    />
  );
}

function PageTile({ page, ...tile }: GridTile & { page: PlacedPage }) {
  const { c } = useTheme();
  const group = useHostGroup();
  return (
    <AppTile
      {...tile}
      title={page.title}
      sub={page.image ? null : page.extensionName}
      accessibilityLabel={`${page.title}, ${page.extensionName}`}
      icon={page.icon}
      iconColor={c.accent}
      fill={c.accentSoft}
      image={page.image}
      onPress={() => router.push(pageHref(group, page.extId, page.pageId))}
    />
  );
}
