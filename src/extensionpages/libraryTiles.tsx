import { router } from 'expo-router';
import { useDownloadsBadge } from '@/downloads/hooks';
import type { ReplaceableTab } from '@/extensions/records';
import { AppTile } from '@/library/appTile';
import { pageHref } from '@/navigation/extensionLinks';
import { useTabGroup } from '@/navigation/groups';
import { type PlacedPage, pageTileId, usePagePlacement } from '@/navigation/placement';
import { tabRootHref } from '@/navigation/tabRoots';
import { TAB_INFO } from '@/navigation/tabs';
import type { LibraryTile, TilePlace } from '@/registry/faces';
import { isTV } from '@/theme/flags';
import { useTheme } from '@/theme/theme';

/** The tab whose place a page has taken, then the pages that have no tab. */
export function usePageTiles(): LibraryTile[] {
  const { tab, replaces, library } = usePagePlacement();
  const pages = library.map((page) => ({
    id: pageTileId(page),
    name: page.title,
    draw: (place: TilePlace) => <PageTile {...place} page={page} />,
  }));
  if (!replaces || replaces === '(library)') return pages;
  const by = tab?.title ?? null;
  return [
    {
      id: 'quorvane.tab',
      name: TAB_INFO[replaces].title,
      draw: (place) => <MovedTabTile {...place} tab={replaces} by={by} />,
    },
    ...pages,
  ];
}

function movedLabel(title: string, badge: string | null): string {
  if (!badge) return title;
  return badge === '!' ? `${title}, a download failed` : `${title}, ${badge} active`;
}

function MovedTabTile({ tab, by, ...place }: TilePlace & { tab: ReplaceableTab; by: string | null }) {
  const { c } = useTheme();
  const downloads = useDownloadsBadge();
  const badge = tab === '(saved)' && !isTV ? downloads : null;
  const { name, title, icon } = TAB_INFO[tab];
  return (
    <AppTile
      {...place}
      title={title}
      sub={by && `Tab bar shows ${by}`}
      accessibilityLabel={movedLabel(title, badge)}
      icon={icon}
      iconColor={c.text2}
      fill={c.surface2}
      badge={badge ? { text: badge, side: 'right' } : null}
      onPress={() => router.push(tabRootHref(name, tab))}
    />
  );
}

function PageTile({ page, ...place }: TilePlace & { page: PlacedPage }) {
  const { c } = useTheme();
  const group = useTabGroup() === '(home)' ? '(home)' : '(library)';
  return (
    <AppTile
      {...place}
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
