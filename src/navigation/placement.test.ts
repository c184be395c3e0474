import { describe, expect, test } from 'vitest';
import type { InstalledExtension } from '@/extensions/records';
import { choosePhoneTab, chooseTabPage, NO_PLACEMENT, phoneTabValue, placePages } from './placement';

type Page = [id: string, places: 'tab' | 'library' | 'both' | 'none'];
const extension = (
  id: string,
  installedAt: number,
  pages: Page[],
  more: Partial<InstalledExtension> = {},
): InstalledExtension => ({
  manifest: {
    id,
    name: id,
    baseUrl: 'http://ext.local/app',
    contributes: {
      pages: pages.map(([page, places]) => ({
        id: page,
        title: page,
        placement: {
          tab: places === 'tab' || places === 'both',
          library: places === 'library' || places === 'both',
          home: [],
        },
        sections: [],
      })),
    },
    schemaVersion: 2,
    version: '1',
    permissions: ['network'],
  },
  manifestUrl: 'http://ext.local/app/quorvane-extension.json',
  grants: { itemPath: false, jellyfinToken: false, playback: false, downloads: false },
  enabled: true,
  installedAt,
  ...more,
});
const ids = (pages: { pageId: string }[]) => pages.map(({ pageId }) => pageId);

describe('pages on a phone', () => {
  const old = extension(
    'old',
    1,
    [
      ['o1', 'tab'],
      ['o2', 'both'],
      ['o3', 'none'],
    ],
    { phoneTab: '(saved)', tab: 'o2' },
  );
  const young = extension('young', 2, [['y1', 'tab']], { phoneTab: '(music)' });

  test.each([
    [
      'the first installed extension holds the tab, with its chosen page',
      [young, old],
      true,
      'o2',
      '(saved)',
      ['o1', 'y1'],
    ],
    ['without downloads the next one does', [young, old], false, 'y1', '(music)', ['o1', 'o2']],
    ['a choice that is gone counts as none', [{ ...old, tab: 'gone' }], true, 'o1', '(saved)', ['o2']],
    [
      'no tab asked for: every page is a tile',
      [{ ...young, phoneTab: undefined }],
      true,
      undefined,
      null,
      ['y1'],
    ],
  ])('%s', (_, installed, downloads, tab, replaces, library) => {
    const placed = placePages('phone', installed, { downloads });
    expect([placed.tab?.pageId, placed.replaces, ids(placed.library)]).toEqual([tab, replaces, library]);
    expect(placed.tvMenu).toEqual([]);
  });

  test('a disabled extension places nothing', () => {
    expect(placePages('phone', [{ ...old, enabled: false }])).toBe(NO_PLACEMENT);
  });
});

test('the TV menu takes two pages, the chosen one first', () => {
  const a = extension('a', 1, [
    ['a1', 'library'],
    ['a2', 'library'],
  ]);
  const b = extension(
    'b',
    2,
    [
      ['b1', 'tab'],
      ['b2', 'tab'],
    ],
    { tab: 'b2' },
  );
  expect(ids(placePages('tv', [b, a]).tvMenu)).toEqual(['b2', 'a1']);
  expect(ids(placePages('tv', [a]).tvMenu)).toEqual(['a1', 'a2']);
});

test('choosing a tab takes it from the others, giving it up leaves them alone', () => {
  const a = extension('a', 1, [['a1', 'tab']], { tab: 'a1', phoneTab: '(music)' });
  const b = extension('b', 2, [['b1', 'tab']]);
  expect(chooseTabPage([a, b], 'b', 'b1')).toEqual([{ extId: 'a' }, { extId: 'b', page: 'b1' }]);
  expect(choosePhoneTab([a, b], 'b', 'replace:(search)')).toEqual([
    { extId: 'a' },
    { extId: 'b', tab: '(search)' },
  ]);
  expect(choosePhoneTab([a, b], 'b', 'none')).toEqual([]);
  expect(phoneTabValue(placePages('phone', [a, b]), 'a')).toBe('replace:(music)');
});
