import { type Href, router, useNavigationContainerRef } from 'expo-router';
import { createContext, use, useSyncExternalStore } from 'react';
import { replacedTabNow } from './placement';
import { hostOf, type TabGroup, tabGroupOfSegments } from './tabs';

/** The tab in whose stack a screen stands; null outside the tabs. */
export const OwnTab = createContext<TabGroup | null>(null);
const useOwnTab = (): TabGroup | null => use(OwnTab);

/** The tabs that hold the pages of items, genres and libraries. */
const ITEM_GROUPS = ['(home)', '(library)', '(music)', '(search)', '(saved)'] as const;
export type ItemGroup = (typeof ITEM_GROUPS)[number];

/** Where a link opens: in the own tab, else in the first tab of the current route that has the page. */
export function pickGroup<G extends TabGroup>(
  current: string | null | undefined,
  candidates: readonly string[],
  allowed: readonly G[],
): G | undefined {
  const among = (group: string | null | undefined) => allowed.find((one) => one === group);
  return among(current) ?? among(candidates.find(among));
}

type Route = { name: string; params?: object; state?: RouteState };
type RouteState = { index?: number; routes: readonly Route[] };

function segmentsOf(state: RouteState | undefined): string[] {
  const route = state?.routes[state.index ?? 0];
  return route ? [...route.name.split('/'), ...segmentsOf(route.state)] : [];
}

/**
 * `pickGroup` for the current screen. It follows only the answer, not every step of the navigation, so the
 * rows of the tabs out of sight stay untouched.
 */
export function useGroupAmong<G extends TabGroup>(allowed: readonly G[], otherwise: G): G {
  const own = useOwnTab();
  const navigation = useNavigationContainerRef();
  const answer = () =>
    pickGroup(own, [], allowed) ??
    pickGroup(null, navigation.isReady() ? segmentsOf(navigation.getRootState()) : [], allowed) ??
    otherwise;
  return useSyncExternalStore((changed) => navigation.addListener('state', changed), answer, answer);
}

const pathOf = ({ name, params }: Route): string =>
  `/${name.replace(/\[(\w+)\]/g, (_, key: string) => String((params as Record<string, unknown>)?.[key]))}`;

/** The paths of the page in front and of those it was opened from, from the tab's first one on. */
function pathsOf(state: RouteState | undefined): string[] {
  const at = state?.index ?? 0;
  const inner = state?.routes[at]?.state;
  return inner ? pathsOf(inner) : (state?.routes.slice(0, at + 1).map(pathOf) ?? []);
}

/** Which of these pages is in front, or was the last on the way there. */
export function useOpenPage(paths: readonly string[]): string | undefined {
  const navigation = useNavigationContainerRef();
  const answer = () =>
    navigation.isReady()
      ? pathsOf(navigation.getRootState()).findLast((path) => paths.includes(path))
      : undefined;
  return useSyncExternalStore((changed) => navigation.addListener('state', changed), answer, answer);
}

const isVisited = (state: RouteState | undefined, group: TabGroup): boolean =>
  !!state?.routes.some((route) => (route.name === group ? !!route.state : isVisited(route.state, group)));

/** Opens a page in a tab. In one that nobody has visited yet, the tab's first page comes to lie beneath it. */
export function useOpenInTab(): (group: TabGroup, href: Href) => void {
  const navigation = useNavigationContainerRef();
  return (group, href) => router.push(href, { withAnchor: !isVisited(navigation.getRootState(), group) });
}

export const useTabGroup = (): ItemGroup => useGroupAmong(ITEM_GROUPS, '(home)');

export const tabGroupFor = <G extends TabGroup>(group: G, replaced: TabGroup | null) =>
  group === replaced ? hostOf(replaced) : group;

/** The tab in which to open a page that belongs to this tab, whose place an extension may have taken. */
export const tabGroupNow = <G extends TabGroup>(group: G) => tabGroupFor(group, replacedTabNow());

/** A tab's first screen that stands in the stack of another tab. */
export function isPushedRoot(group: TabGroup, segments: readonly string[]): boolean {
  const at = tabGroupOfSegments(segments);
  return at !== null && at !== group;
}
