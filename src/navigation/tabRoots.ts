import { type Href, router, useFocusEffect, useSegments } from 'expo-router';
import { withoutEndSlashes } from '@/basics/slashes';
import { REPLACEABLE_TABS, type ReplaceableTab } from '@/extensions/records';
import { isTV } from '@/theme/flags';
import { goTo } from './goTo';
import { isPushedRoot } from './groups';
import { replacedTabNow, useReplacedTab } from './placement';
import { destinationOf, hostOf, TAB_INFO, type TabName } from './tabs';

type Path = Extract<Href, string>;

const groupNamed = (name: TabName): ReplaceableTab =>
  REPLACEABLE_TABS.find((group) => TAB_INFO[group].name === name) ?? '(library)';

/** Where a tab's first screen is: in the tab, or in the tab that took it in when an extension's page replaced it. */
export function tabRootHref(name: TabName, replaced: ReplaceableTab | null): Path {
  const group = groupNamed(name);
  const path = group === replaced ? `${hostOf(group)}/more/${name}` : `${group}/${TAB_INFO[group].root}`;
  return `/(tabs)/${path}` as Path;
}

export const openTabRoot = (name: TabName): void => goTo(tabRootHref(name, replacedTabNow()));

/**
 * For the first screen of a tab that can be replaced: whether it stands pushed in another tab. Shown in its own
 * tab although that is hidden, it moves to its new place.
 */
export function useTabRootPlace(group: ReplaceableTab, name: TabName): boolean {
  const segments: string[] = useSegments();
  const replaced = useReplacedTab();
  const pushed = isPushedRoot(group, segments);
  const misplaced = !pushed && replaced === group && segments.includes(group);
  useFocusEffect(() => {
    if (misplaced) router.replace(tabRootHref(name, group));
  });
  return pushed;
}

/** The path of a link: the host of one with the app's own scheme is its first segment. */
export const routePathOf = (text: string): string | null => {
  if (text.startsWith('/')) return text;
  const url = /^([a-z][a-z0-9+.-]*):\/\/(.*)$/is.exec(text);
  const [, scheme = '', rest = ''] = url ?? [];
  if (!url) return null;
  if (!/^https?$/i.test(scheme)) return `/${rest.replace(/^\/+/, '')}`;
  const path = rest.slice(rest.search(/[/?#]|$/));
  return path.startsWith('/') ? path : `/${path}`;
};

const withoutGroups = (path: string) => path.replace(/\/\([^/]*\)/g, '') || '/';

/** A link into a replaced tab leads to where its screens are now; any other comes back as it is. */
export function rewriteTabPath(text: string, replaced: ReplaceableTab | null): string {
  const name = replaced && destinationOf(replaced);
  const route = name && routePathOf(text);
  if (!replaced || !name || !route) return text;
  const [, path = '', suffix = ''] = /^([^?#]*)(.*)$/s.exec(route) ?? [];
  if (withoutEndSlashes(withoutGroups(path)) === `/${TAB_INFO[replaced].root}`)
    return withoutGroups(tabRootHref(name, replaced)) + suffix;
  const own = `/(tabs)/${replaced}/`;
  return path.startsWith(own) ? `/(tabs)/${hostOf(replaced)}/${path.slice(own.length)}${suffix}` : text;
}

/** These stand in several tabs' stacks, the first of which by name needn't be a tab of a phone. */
const inPhoneTab = (path: string) =>
  isTV || !/^\/(live-tv|ext)(?![^/?#])/.test(routePathOf(path) ?? '')
    ? path
    : `/(tabs)/(home)${routePathOf(path)}`;

export const rewriteSystemPath = (path: string): string => rewriteTabPath(inPhoneTab(path), replacedTabNow());
