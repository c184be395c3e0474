import { renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import '@/home/faces';
import '@/library/faces';
import '@/music/faces';
import '@/search/faces';
import type { PagePlacement } from '@/navigation/placement';
import { phoneTabs } from '@/registry/faces';
import { usePhoneTabs } from './tabList';

let replaced: PagePlacement['replaces'] = null;
vi.mock('@/navigation/placement', () => ({ useReplacedTab: () => replaced }));

test('a phone has its tabs in their order, without the one whose place a page has taken', () => {
  const page = { group: '(ext)', href: '/ext-tab', label: 'Page', icon: 'circle' } as const;
  phoneTabs.register({ id: 'page', order: 40, useShown: () => ({ ...page, hidden: !replaced }) });
  const { result, rerender } = renderHook(usePhoneTabs);
  const shown = () => result.current.tabs.flatMap(({ label, hidden }) => (hidden ? [] : label)).join(' ');
  expect(shown()).toBe('Home Library Music Search');
  replaced = '(music)';
  rerender();
  expect(shown()).toBe('Home Library Page Search');
});
