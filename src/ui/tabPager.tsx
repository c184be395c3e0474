import type { ReactNode } from 'react';

export { createPagerLock, type PagerLock, PagerLockContext, usePagerLock } from './pagerLock';

/** `key` is the page's identity. */
export type PagerTab = { key: string; title: string };

export type TabPagerProps = {
  tabs: readonly PagerTab[];
  renderPage: (tab: PagerTab, index: number) => ReactNode;
  initialIndex?: number;
  onIndexChange?: (index: number) => void;
  /** Jumps to a tab from outside; each jump has a new `seq`. */
  select?: { seq: number; index: number };
};

export function TabPager(_props: TabPagerProps) {
  return null;
}
