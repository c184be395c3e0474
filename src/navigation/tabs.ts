import { isReplaceableTab, type ReplaceableTab } from '@/extensions/records';

/** The stacks of the tab tree. "(saved)" is Downloads, "(ext)" the tab of an extension's page. */
const TAB_GROUPS = ['(home)', '(library)', '(music)', '(search)', '(saved)', '(ext)', '(live)'] as const;
export type TabGroup = (typeof TAB_GROUPS)[number];

export type TabName = 'music' | 'downloads' | 'search' | 'library';

type TabInfo = { name: TabName; root: string; title: string; icon: string };

export const TAB_INFO: Record<ReplaceableTab, TabInfo> = {
  '(music)': { name: 'music', root: 'music', title: 'Music', icon: 'music.note' },
  '(saved)': { name: 'downloads', root: 'downloads', title: 'Downloads', icon: 'arrow.down.circle' },
  '(search)': { name: 'search', root: 'search', title: 'Search', icon: 'magnifyingglass' },
  '(library)': { name: 'library', root: 'libraries', title: 'Library', icon: 'square.stack' },
};

/** The path of a tab's first page. */
export const firstPageOf = (group: TabGroup): string =>
  isReplaceableTab(group)
    ? TAB_INFO[group].root
    : { '(home)': '', '(ext)': 'ext-tab', '(live)': 'live-tv' }[group];

export const destinationOf = (group: string): TabName | undefined =>
  isReplaceableTab(group) ? TAB_INFO[group].name : undefined;

/** The stack that takes in the screens of a replaced tab. */
export const hostOf = (group: TabGroup): '(home)' | '(library)' =>
  group === '(library)' ? '(home)' : '(library)';

export const tabGroupOfSegments = (segments: readonly string[]): TabGroup | null =>
  (segments.find((segment) => (TAB_GROUPS as readonly string[]).includes(segment)) as TabGroup) ?? null;
