import { router } from 'expo-router';
import { startExtensionReports } from '@/extensions/media/startReports';
import { pageHref, pagePathname } from '@/navigation/extensionLinks';
import { pageIconName, usePagePlacement } from '@/navigation/placement';
import {
  hosts,
  libraryTiles,
  phoneTabs,
  profileRows,
  searchResults,
  services,
  settingsSections,
  tvMenu,
} from '@/registry/faces';
import { homeSections } from '@/registry/homeSections';
import { EntryMenuHost } from './entryMenu';
import { usePageTiles } from './libraryTiles';
import { ExtensionPromptHost } from './promptHost';
import { ExtensionSearchResults } from './searchResults';
import { ExtensionsSection } from './settingsSection';
import { startExtensions } from './start';
import { ExtensionTasksSection } from './tasksSection';

function usePageTab() {
  const { tab } = usePagePlacement();
  return {
    group: '(ext)',
    href: '/ext-tab',
    label: tab?.title ?? 'Extension',
    icon: pageIconName(tab?.icon),
    hidden: !tab,
  } as const;
}

const useMenuPages = () =>
  usePagePlacement().tvMenu.map(({ extId, pageId, title, icon }) => ({
    group: '(library)' as const,
    href: pageHref('(library)', extId, pageId),
    path: pagePathname(extId, pageId),
    label: title,
    icon,
  }));

hosts.register({ id: 'extensionEntryMenu', order: 30, signedIn: true, component: () => <EntryMenuHost /> });
hosts.register({
  id: 'extensionPrompt',
  order: 60,
  signedIn: true,
  component: () => <ExtensionPromptHost />,
});
services.register({ id: 'extensions', order: 20, signedIn: true, start: () => startExtensions() });
services.register({
  id: 'extensionReports',
  order: 11,
  signedIn: true,
  start: () => startExtensionReports(),
});
homeSections.register({ id: 'ext.tasks', order: 3, component: () => <ExtensionTasksSection /> });
phoneTabs.register({ id: 'extension', order: 40, useShown: usePageTab });
tvMenu.register({ id: 'extension', order: 60, useShown: useMenuPages });
libraryTiles.register({ id: 'extension', order: 20, useShown: () => usePageTiles() });
searchResults.register({
  id: 'extensions',
  order: 20,
  component: (props) => <ExtensionSearchResults {...props} />,
});
settingsSections.register({ id: 'extensions', order: 100, component: () => <ExtensionsSection /> });
profileRows.register({
  id: 'extensions',
  order: 60,
  useShown: () => ({
    icon: 'square.grid.2x2',
    label: 'Extensions',
    onPress: () => router.push('/(tabs)/(home)/extensions'),
  }),
});
