import type { ApiAccess } from '@/accounts/session';
import { getItem } from '@/api/browse';
import { accountFor, templateContext } from '@/extensions/context';
import { pagesOf } from '@/extensions/manifest';
import { playRefusal } from '@/extensions/media/access';
import type { InstalledExtension } from '@/extensions/records';
import { refreshExtension, refreshLibrary } from '@/extensions/refreshes';
import { getExtension } from '@/extensions/store';
import { entryHref, pageHref } from '@/navigation/extensionLinks';
import { backToPage, closeOver } from '@/navigation/goTo';
import type { useOpenInTab } from '@/navigation/groups';
import { itemHref, seedItem } from '@/navigation/openItem';
import type { PlacedPage } from '@/navigation/placement';
import { openUrl } from '@/platform/openUrl';
import { player } from '@/playback/player';
import { toast } from '@/ui/toast';
import { openMedia } from '../media';
import { requestTab } from '../pages/tabMemory';
import type { BridgeHandlers } from './bridge';

/** The panel must be gone before the page beneath can move. */
const LEAVING_MS = 50;

type Surroundings = {
  access: Pick<ApiAccess, 'api' | 'userId'>;
  scheme: 'light' | 'dark';
  /** Fills the extension's own tab. */
  tabPage: PlacedPage | null;
  openInTab: ReturnType<typeof useOpenInTab>;
};

async function contextFor({ manifest: { id } }: InstalledExtension, theme: 'light' | 'dark') {
  const ext = getExtension(id);
  if (!ext) return null;
  const { name, version } = ext.manifest;
  const { settings, jellyfin } = templateContext(ext);
  const { token } = (await accountFor(ext)) ?? {};
  return {
    extension: { id, name, version },
    settings,
    jellyfin: { ...jellyfin, ...(token && { token }) },
    theme,
    platform: 'android',
  };
}

/** What the page of a panel can have done. */
export function panelHandlers(
  shown: InstalledExtension,
  { access: { api, userId }, scheme, tabPage, openInTab }: Surroundings,
): BridgeHandlers {
  const { id: extId, baseUrl, permissions } = shown.manifest;
  const current = () => getExtension(extId) ?? shown;
  /** Its page may ask for that late, when it is gone or a film plays over it. */
  const close = () => closeOver('extension-panel');
  const leave = (then: () => void) => {
    close();
    setTimeout(then, LEAVING_MS);
  };
  return {
    baseUrl,
    hasNetwork: permissions.includes('network'),
    context: () => contextFor(shown, scheme),
    async play(itemId) {
      player.play({ item: await getItem(api, userId, itemId) });
    },
    async openItem(itemId) {
      const item = await getItem(api, userId, itemId);
      const href = itemHref('(home)', item);
      leave(() => {
        if (!href) return;
        seedItem(item);
        openInTab('(home)', href);
      });
    },
    refreshLibrary: () => refreshLibrary({ exceptFeedsOf: extId }),
    toast: (text) => toast(text),
    close,
    playRefusal: () => playRefusal(current()),
    playMedia: ({ mediaId: id, playback, title, image }) =>
      openMedia(current(), { title, imageUrl: image, media: { id, kind: 'video', playback } }),
    openEntry: (entry) =>
      leave(() => openInTab('(home)', entryHref('(home)', extId, { key: 'panel', ...entry }))),
    hasPage(pageId, tabId) {
      const page = pagesOf(current().manifest).find(({ id }) => id === pageId);
      return !!page && (tabId === undefined || !!page.tabs?.some(({ id }) => id === tabId));
    },
    openPage(pageId, tabId) {
      if (tabId) requestTab(extId, pageId, tabId);
      const isTabPage = tabPage?.extId === extId && tabPage.pageId === pageId;
      leave(() => {
        const isThere = backToPage(
          (name, { ext, page, section }) =>
            (name.endsWith('ext/[ext]/[page]') && ext === extId && page === pageId && !section) ||
            (isTabPage && name === 'ext-tab'),
        );
        if (!isThere) openInTab('(home)', pageHref('(home)', extId, pageId));
      });
    },
    refreshPage: () => void refreshExtension(extId),
    openExternal: (url) =>
      openUrl(url).then(
        () => true,
        () => false,
      ),
  };
}
