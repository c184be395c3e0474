import { router } from 'expo-router';
import { downloadsSupported } from '@/downloads/lookups';
import { pagesOf } from '@/extensions/manifest';
import type { InstalledExtension } from '@/extensions/records';
import { setPhoneTab, setTabPage, useExtensions } from '@/extensions/store';
import { pageHref } from '@/navigation/extensionLinks';
import {
  choosePhoneTab,
  chooseTabPage,
  PLACEMENT_PLATFORM,
  pageIconName,
  phoneTabChoices,
  phoneTabValue,
  tabChoices,
  tabPagesOf,
  tabSlotPage,
  usePagePlacement,
} from '@/navigation/placement';
import { TAB_INFO } from '@/navigation/tabs';
import { features } from '@/theme/flags';
import { ChoiceRow } from '@/ui/settingsChoices';
import { Group, SettingsRow } from '@/ui/settingsRows';
import { toast } from '@/ui/toast';
import { openPanel } from './links';

type Props = { installed: InstalledExtension };

/** Where the extension's page stands: in a tab of this phone, or as the tab of the account's other devices. */
export function PlacementGroups({ installed }: Props) {
  if (!installed.enabled || !tabPagesOf(installed).length) return null;
  return (
    <>
      {PLACEMENT_PLATFORM === 'phone' && <PhoneTabGroup installed={installed} />}
      <TabPageGroup installed={installed} />
    </>
  );
}

const TAB_NOTE =
  'A tab takes the place of one tab, so the bar keeps five. Your other phones get this choice; iPad, the web, the Mac app and TV keep their own layout.';

const replacedBy = (value: string) =>
  Object.entries(TAB_INFO).find(([group]) => value === `replace:${group}`)?.[1];

function phoneTabNote(value: string): string {
  const tab = replacedBy(value);
  if (!tab) return `The page is a tile in Library. ${TAB_NOTE}`;
  if (tab.name === 'library')
    return `Library stays one tap away from the button at the top of Home. ${TAB_NOTE}`;
  return `${tab.title} stays one tap away from its tile in Library. ${TAB_NOTE}`;
}

function PhoneTabGroup({ installed: { manifest } }: Props) {
  const list = useExtensions((state) => state.list);
  const value = phoneTabValue(usePagePlacement(), manifest.id);
  const choices = phoneTabChoices({ downloads: downloadsSupported });
  const choose = (next: string) => {
    const changes = choosePhoneTab(list, manifest.id, next);
    if (!changes.length) return;
    for (const { extId, tab } of changes) setPhoneTab(extId, tab);
    const tab = replacedBy(next);
    const place = tab?.name === 'library' ? 'Library is at the top of Home.' : `${tab?.title} is in Library.`;
    const told = tab ? `is a tab now. ${place}` : 'is a tile in Library again.';
    toast(`${manifest.name} ${told}`, { icon: 'iphone' });
  };
  return (
    <Group footer={phoneTabNote(value)}>
      <ChoiceRow
        icon="iphone"
        label="On this phone"
        options={choices}
        selected={value}
        value={choices.find((choice) => choice.value === value)?.label ?? 'Library tile'}
        onSelect={choose}
        last
      />
    </Group>
  );
}

const TAB_PAGE_NOTES = {
  tv: 'One extension page can be a tab. On TV it comes first in the side menu. The choice follows your account.',
  phone: 'The page that is a tab on iPad, the web and the Mac app. On this phone, "On this phone" decides.',
};

function TabPageGroup({ installed }: Props) {
  const { id } = installed.manifest;
  const list = useExtensions((state) => state.list);
  if (tabChoices(list).length < 2) return null;
  const slot = tabSlotPage(list);
  const own = slot?.extId === id ? slot : null;
  return (
    <Group footer={TAB_PAGE_NOTES[PLACEMENT_PLATFORM]}>
      <ChoiceRow
        icon="square.stack"
        label="Show as tab"
        options={tabPagesOf(installed).map((page) => ({ value: page.id, label: page.title }))}
        selected={own?.pageId ?? ''}
        value={own?.title ?? 'Another extension'}
        onSelect={(pageId) => {
          for (const { extId, page } of chooseTabPage(list, id, pageId)) setTabPage(extId, page);
        }}
        last
      />
    </Group>
  );
}

/** Ways to the extension's pages and panels. */
export function PagesGroup({ installed: { manifest, enabled } }: Props) {
  const { id, schemaVersion, contributes } = manifest;
  const rows = [
    ...(enabled && schemaVersion === 2 ? pagesOf(manifest) : []).map((page) => ({
      key: `page.${page.id}`,
      icon: pageIconName(page.icon),
      label: `Open ${page.title}`,
      onPress: () => router.push(pageHref('(home)', id, page.id)),
    })),
    ...((features.extensionPanels && contributes.panels) || []).map((panel) => ({
      key: `panel.${panel.id}`,
      icon: 'square.grid.2x2' as const,
      label: panel.title,
      onPress: () => openPanel(id, panel.id),
    })),
  ];
  if (!rows.length) return null;
  return (
    <Group title="Pages">
      {rows.map(({ key, ...row }, at) => (
        <SettingsRow key={key} {...row} last={at === rows.length - 1} />
      ))}
    </Group>
  );
}
