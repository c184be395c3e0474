import { expect, test } from 'vitest';
import type { PagePlacement } from '@/navigation/placement';
import { hiddenTriggers } from './tabList';

const placement = (replaces: PagePlacement['replaces']): PagePlacement => ({
  tab: replaces && { extId: 'e', pageId: 'p', title: 'Page', extensionName: 'E', icon: 'circle' },
  replaces,
  library: [],
  tvMenu: [],
});

test.each([
  [null, '(home) (library) (music) (saved) (search)'],
  ['(music)', '(home) (library) (ext) (saved) (search)'],
  ['(library)', '(home) (music) (ext) (saved) (search)'],
  ['(saved)', '(home) (library) (music) (ext) (search)'],
  ['(search)', '(home) (library) (music) (ext) (saved)'],
] as const)('with %s replaced a phone has the five tabs %s', (replaced, expected) => {
  const hidden = hiddenTriggers(placement(replaced), { downloads: true, liveTab: false });
  const groups = Object.keys(hidden) as (keyof typeof hidden)[];
  expect(groups.filter((group) => !hidden[group]).join(' ')).toBe(expected);
});
