import type { Href } from 'expo-router';
import { pageHref, pagePathname } from '@/navigation/extensionLinks';
import { usePagePlacement } from '@/navigation/placement';
import type { TabGroup } from '@/navigation/tabs';
import type { IconName } from '@/ui/icon';
import { NOT_HERE_YET } from './notHereYet';

/** An entry of the TV's menu. One that isn't a tab opens in a tab, and is current while its path is. */
export type MenuDestination = {
  key: string;
  href: Href;
  label: string;
  icon: IconName;
} & ({ name: string } | { name: null; group: TabGroup; path: string });

const tab = (name: string, href: Href, label: string, icon: IconName) => ({
  key: name,
  name,
  href,
  label,
  icon,
});

export const TV_TAB_DESTINATIONS = [
  tab('home', '/', 'Home', 'house'),
  tab('search', '/search', 'Search', 'magnifyingglass'),
  tab('library', '/libraries', 'Library', 'square.stack'),
  tab('music', '/music', 'Music', 'music.note'),
  tab('live', '/(tabs)/(live)/live-tv', 'Live TV', 'tv'),
];

export const SETTINGS_DESTINATION: MenuDestination = {
  key: 'settings',
  name: null,
  group: '(home)',
  href: '/(tabs)/(home)/settings',
  path: '/settings',
  label: 'Settings',
  icon: 'gearshape',
};

export function useMenuDestinations(): MenuDestination[] {
  const { tvMenu } = usePagePlacement();
  const pages = tvMenu.map(({ extId, pageId, title, icon }) => ({
    key: `ext:${extId}:${pageId}`,
    name: null,
    group: '(library)' as const,
    href: pageHref('(library)', extId, pageId),
    path: pagePathname(extId, pageId),
    label: title,
    icon,
  }));
  return [...TV_TAB_DESTINATIONS, ...pages, SETTINGS_DESTINATION].filter(({ key }) => !NOT_HERE_YET.has(key));
}
