import { type Href, router, type useNavigationContainerRef } from 'expo-router';
import { CommonActions, StackActions, TabActions } from 'expo-router/react-navigation';
import { useSessionStore } from '@/accounts/session';
import { firstPageOf, type TabGroup } from './tabs';

type Navigation = ReturnType<typeof useNavigationContainerRef>;
type Params = Record<string, unknown>;
type Route = { key?: string; name: string; params?: object; state?: State };
type State = { key?: string; index?: number; routes: readonly Route[]; routeNames?: readonly string[] };

type ResetState = Parameters<typeof CommonActions.reset>[0];

let navigation: Navigation | null = null;
export const holdNavigation = (held: Navigation): void => {
  navigation = held;
};

const filledIn = (name: string, params: Params = {}) =>
  name.replace(/\[(\w+)\]/g, (_, key: string) => encodeURIComponent(String(params[key])));
const withoutIndex = (path: string) => path.replace(/(^|\/)index$/, '');

/** What an address within a tab says: its tab, the page's path there, and the parameters. */
function read(href: Href): { group: TabGroup; path: string; params: Params } | null {
  const { pathname, params = {} } = typeof href === 'string' ? { pathname: href } : href;
  const [, group, path = '', query = ''] =
    /^\/\(tabs\)\/(\([a-z]+\))\/?([^?#]*)(?:\?([^#]*))?/.exec(pathname) ?? [];
  if (!group) return null;
  return {
    group: group as TabGroup,
    path,
    params: { ...Object.fromEntries(new URLSearchParams(query)), ...params },
  };
}

/** A tab's stack with the page in front: as it lies there, or anew upon the tab's first one. */
export function stackWith(stack: State, path: string, params: Params): Route[] | null {
  const wanted = filledIn(path, params);
  const at = stack.routes.findLastIndex(
    (route) => withoutIndex(filledIn(route.name, route.params as Params)) === wanted,
  );
  const found = stack.routes[at];
  if (found) return [...stack.routes.slice(0, at), { ...found, params: { ...found.params, ...params } }];
  const name = stack.routeNames?.find((it) => withoutIndex(it) === path);
  return name === undefined ? null : [...stack.routes.slice(0, 1), { name, params }];
}

const HOME = '/(tabs)/(home)';

/** The app's outermost stack: the router puts a route of its own around it. */
const outerStack = (): State | undefined =>
  navigation?.isReady() ? navigation.getRootState().routes[0]?.state : undefined;

/** Leaves what lies over the tabs, or another page of the outermost stack, if that is there. */
function uncover(page: '(tabs)' | 'sign-in' | OverTabs): Route | undefined {
  const outer = outerStack();
  const at = outer?.routes.findLastIndex(({ name }) => name === page) ?? -1;
  const above = outer ? outer.routes.length - 1 - at : 0;
  if (at >= 0 && above) navigation?.dispatch({ ...StackActions.pop(above), target: outer?.key });
  return outer?.routes[at];
}

export function goHome(): void {
  if (useSessionStore.getState().session) goTo(HOME);
  else if (!uncover('sign-in')) router.replace('/sign-in');
}

/** Also where the page was opened by a link and none lies beneath. */
export function goBack(): void {
  if (router.canGoBack()) router.back();
  else goHome();
}

/** For the page from which something over the tabs was opened. */
export function backToTabs(): void {
  if (!uncover('(tabs)')) goHome();
}

type OverTabs = 'player' | 'now-playing' | 'extension-install' | 'extension-panel';

/** Opens a page that lies over the tabs, or goes back to it. */
export function openOver(page: OverTabs): void {
  if (!uncover(page)) router.navigate(`/${page}`);
}

/** Takes that page away if it is there, and no other one that opens over it. */
export function closeOver(page: OverTabs): void {
  const outer = outerStack();
  const route = outer?.routes.findLast(({ name }) => name === page);
  if (!outer || outer.routes[0] === route) goBack();
  else if (route) navigation?.dispatch({ ...StackActions.pop(), source: route.key, target: outer.key });
}

/** Takes the tab in front back to the page that fits, if it has one. */
export function backToPage(fits: (name: string, params: Params) => boolean): boolean {
  const tabs = uncover('(tabs)')?.state;
  const stack = tabs?.routes[tabs.index ?? 0]?.state;
  const at = stack?.routes.findLastIndex(({ name, params = {} }) => fits(name, params as Params)) ?? -1;
  if (!stack || at < 0) return false;
  const above = stack.routes.length - 1 - at;
  if (above) navigation?.dispatch({ ...StackActions.pop(above), target: stack.key });
  return true;
}

/**
 * Goes to a page of a tab: back to it where the tab has it, else it opens upon the tab's first page. The router's own
 * `navigate` lays one more page over one that isn't in front. `router.push` is for what opens upon the page in front.
 */
export function goTo(href: Href): void {
  const tabs = uncover('(tabs)');
  if (!navigation || !tabs) {
    router.replace(href);
    return;
  }
  const target = read(href);
  if (!target) {
    router.navigate(href);
    return;
  }
  const tab = tabs.state?.routes.find(({ name }) => name === target.group);
  const routes = tab?.state && stackWith(tab.state, target.path, target.params);
  if (!routes) {
    router.navigate(href, { withAnchor: target.path !== firstPageOf(target.group) });
    return;
  }
  navigation.dispatch({ ...TabActions.jumpTo(tab.name), target: tabs.state?.key });
  const stack = { ...tab.state, routes, index: routes.length - 1 } as ResetState;
  navigation.dispatch({ ...CommonActions.reset(stack), target: tab.state?.key });
}
