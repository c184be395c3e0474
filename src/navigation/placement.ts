import { downloadsSupported } from '@/downloads/lookups';
import type { ExtensionPage } from '@/extensions/format/pages';
import { pagesOf } from '@/extensions/manifest';
import { urlOnOrigin } from '@/extensions/origin';
import { type InstalledExtension, isReplaceableTab, type ReplaceableTab } from '@/extensions/records';
import { extensionsState, useExtensions } from '@/extensions/store';
import { isTV } from '@/theme/flags';
import { type IconName, isIconName } from '@/ui/icon';
import { TAB_INFO } from './tabs';

// Where the pages of the installed extensions stand: in the extension tab, among the libraries, or in the TV menu.

export type PlacedPage = {
  extId: string;
  pageId: string;
  title: string;
  extensionName: string;
  icon: IconName;
  image?: string;
};

type PageCandidate = { page: PlacedPage; tab: boolean; library: boolean; chosen: boolean };

export type PagePlacement = {
  /** The page in the extension tab, and the phone tab whose place it takes. */
  tab: PlacedPage | null;
  replaces: ReplaceableTab | null;
  library: PlacedPage[];
  tvMenu: PlacedPage[];
};

export const NO_PLACEMENT: PagePlacement = { tab: null, replaces: null, library: [], tvMenu: [] };
const TV_MENU_MAX = 2;
const PAGE_TILE_PREFIX = 'quorvane.ext:';
const DEFAULT_PAGE_ICON: IconName = 'square.grid.2x2';
export const PLACEMENT_PLATFORM: 'phone' | 'tv' = isTV ? 'tv' : 'phone';

export const pageIconName = (name?: string): IconName =>
  name && isIconName(name) ? name : DEFAULT_PAGE_ICON;
export const pageTileId = (page: PlacedPage) => `${PAGE_TILE_PREFIX}${page.extId}:${page.pageId}`;

const samePage = (a: PlacedPage, b: PlacedPage | null) => a.extId === b?.extId && a.pageId === b.pageId;

const enabledOldestFirst = (installed: readonly InstalledExtension[]) =>
  installed.filter((ext) => ext.enabled).sort((a, b) => a.installedAt - b.installedAt);

function placedPage({ manifest }: InstalledExtension, page: ExtensionPage): PlacedPage {
  const image = page.image && urlOnOrigin(manifest.baseUrl, page.image);
  return {
    extId: manifest.id,
    pageId: page.id,
    title: page.title,
    extensionName: manifest.name,
    icon: pageIconName(page.icon),
    ...(image && { image }),
  };
}

export function candidates(installed: readonly InstalledExtension[]): PageCandidate[] {
  return enabledOldestFirst(installed).flatMap((ext) =>
    pagesOf(ext.manifest)
      .filter(({ placement }) => placement.tab || placement.library)
      .map((page) => ({
        page: placedPage(ext, page),
        tab: page.placement.tab,
        library: page.placement.library,
        chosen: ext.tab === page.id,
      })),
  );
}

const chosenFirst = (tabs: PageCandidate[]) => (tabs.find(({ chosen }) => chosen) ?? tabs[0])?.page ?? null;

export const tabSlotPage = (installed: readonly InstalledExtension[]): PlacedPage | null =>
  chosenFirst(candidates(installed).filter(({ tab }) => tab));

export const tabChoices = (installed: readonly InstalledExtension[]): PlacedPage[] =>
  candidates(installed)
    .filter(({ tab }) => tab)
    .map(({ page }) => page);

/** The page that takes a phone tab's place: the extension that was installed first wins. */
function phoneTabPage(
  installed: readonly InstalledExtension[],
  { downloads = true } = {},
): { page: PlacedPage; replaces: ReplaceableTab } | null {
  const tabs = candidates(installed).filter(({ tab }) => tab);
  for (const { manifest, phoneTab } of enabledOldestFirst(installed)) {
    if (!isReplaceableTab(phoneTab) || (phoneTab === '(saved)' && !downloads)) continue;
    const page = chosenFirst(tabs.filter((candidate) => candidate.page.extId === manifest.id));
    if (page) return { page, replaces: phoneTab };
  }
  return null;
}

export function placePages(
  platform: 'phone' | 'tv',
  installed: readonly InstalledExtension[],
  { downloads = true } = {},
): PagePlacement {
  const all = candidates(installed);
  if (!all.length) return NO_PLACEMENT;
  if (platform === 'tv') {
    const first = tabSlotPage(installed);
    const rest = all.map(({ page }) => page).filter((page) => !samePage(page, first));
    return { ...NO_PLACEMENT, tvMenu: [...(first ? [first] : []), ...rest].slice(0, TV_MENU_MAX) };
  }
  const held = phoneTabPage(installed, { downloads });
  const tab = held?.page ?? null;
  const library = all.map(({ page }) => page).filter((page) => !samePage(page, tab));
  return { tab, replaces: held?.replaces ?? null, library, tvMenu: [] };
}

const placementOf = (installed: readonly InstalledExtension[]): PagePlacement =>
  placePages(PLACEMENT_PLATFORM, installed, { downloads: downloadsSupported });

export const usePagePlacement = (): PagePlacement => placementOf(useExtensions(({ list }) => list));
export const useTabSlotPage = (): PlacedPage | null => usePagePlacement().tab;
export const useReplacedTab = (): ReplaceableTab | null => usePagePlacement().replaces;
export const replacedTabNow = (): ReplaceableTab | null => placementOf(extensionsState().list).replaces;

// What the settings of one extension offer: which of its pages is the tab, and whose place the tab takes.

export const tabPagesOf = ({ manifest }: InstalledExtension) =>
  pagesOf(manifest)
    .filter(({ placement }) => placement.tab)
    .map(({ id, title }) => ({ id, title }));

/** Only one page of all extensions is the chosen one: the others give their mark up. */
export function chooseTabPage(
  installed: readonly InstalledExtension[],
  extId: string,
  pageId: string,
): { extId: string; page?: string }[] {
  return installed.flatMap(({ manifest: { id }, tab }) => {
    if (id === extId) return tab === pageId ? [] : [{ extId: id, page: pageId }];
    return tab ? [{ extId: id }] : [];
  });
}

export const phoneTabChoices = ({ downloads }: { downloads: boolean }) => [
  { value: 'none', label: 'Library tile' },
  ...(['(music)', '(saved)', '(search)', '(library)'] as const)
    .filter((group) => downloads || group !== '(saved)')
    .map((group) => ({ value: `replace:${group}`, label: `Tab in place of ${TAB_INFO[group].title}` })),
];

export const phoneTabValue = ({ tab, replaces }: PagePlacement, extId: string): string =>
  tab?.extId === extId && replaces ? `replace:${replaces}` : 'none';

export function choosePhoneTab(
  installed: readonly InstalledExtension[],
  extId: string,
  value: string,
): { extId: string; tab?: ReplaceableTab }[] {
  const group = value.replace(/^replace:/, '');
  const chosen = isReplaceableTab(group) ? group : undefined;
  return installed.flatMap(({ manifest: { id }, phoneTab }) => {
    if (id === extId) return phoneTab === chosen ? [] : [{ extId: id, tab: chosen }];
    return chosen && phoneTab ? [{ extId: id }] : [];
  });
}
