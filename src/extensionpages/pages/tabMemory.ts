import type { PageTab } from '@/extensions/format/pages';

// Which tab of a page was open last, for as long as the app runs.

type Listener = (extId: string, pageId: string, tabId: string) => void;

const last = new Map<string, string>();
const listeners = new Set<Listener>();
const keyOf = (extId: string, pageId: string) => `${extId}\0${pageId}`;

export function rememberTab(extId: string, pageId: string, tabId: string): void {
  last.set(keyOf(extId, pageId), tabId);
}

export function initialTabIndex(tabs: readonly PageTab[], extId: string, pageId: string): number {
  const tabId = last.get(keyOf(extId, pageId));
  return Math.max(
    0,
    tabs.findIndex(({ id }) => id === tabId),
  );
}

/** Brings a page to this tab: at once if it is open, else when it opens. */
export function requestTab(extId: string, pageId: string, tabId: string): void {
  rememberTab(extId, pageId, tabId);
  for (const listener of listeners) listener(extId, pageId, tabId);
}

export function onTabRequest(listener: Listener): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}
