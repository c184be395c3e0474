import { downloadsSupported, useDownloadsBadge } from '@/downloads/port';
import { liveTvTab } from '@/livetv/port';
import { type PagePlacement, pageIconName, usePagePlacement } from '@/navigation/placement';
import type { TabGroup } from '@/navigation/tabs';
import type { IconName } from '@/ui/icon';
import { NOT_HERE_YET } from './notHereYet';

export type PhoneTab = {
  group: TabGroup;
  href: string;
  label: string;
  icon: IconName;
  selectedIcon: IconName;
  badge: string | null;
  hidden: boolean;
};

export function hiddenTriggers(
  { tab, replaces }: PagePlacement,
  { downloads, liveTab }: { downloads: boolean; liveTab: boolean },
): Record<TabGroup, boolean> {
  const replaced = tab && replaces;
  return {
    '(home)': false,
    '(library)': replaced === '(library)',
    '(music)': replaced === '(music)',
    '(ext)': !tab,
    '(live)': !liveTab,
    '(saved)': !downloads || replaced === '(saved)',
    '(search)': replaced === '(search)',
  };
}

/** The tabs of a phone or tablet, in their order. */
export function usePhoneTabs(): PhoneTab[] {
  const placement = usePagePlacement();
  const badge = useDownloadsBadge();
  const hidden = hiddenTriggers(placement, { downloads: downloadsSupported, liveTab: liveTvTab });
  const tab = (
    group: TabGroup,
    href: string,
    label: string,
    icon: IconName,
    selectedIcon: IconName = icon,
  ): PhoneTab => ({
    group,
    href,
    label,
    icon,
    selectedIcon,
    badge: group === '(saved)' ? badge : null,
    hidden: hidden[group] || NOT_HERE_YET.has(group),
  });
  return [
    tab('(home)', '/', 'Home', 'house', 'house.fill'),
    tab('(library)', '/libraries', 'Library', 'square.stack', 'square.stack.fill'),
    tab('(music)', '/music', 'Music', 'music.note'),
    tab('(ext)', '/ext-tab', placement.tab?.title ?? 'Extension', pageIconName(placement.tab?.icon)),
    tab('(live)', '/(tabs)/(live)/live-tv', 'Live TV', 'tv'),
    tab('(saved)', '/downloads', 'Downloads', 'arrow.down.circle', 'arrow.down.circle.fill'),
    tab('(search)', '/search', 'Search', 'magnifyingglass'),
  ];
}
