import type { ExternalPlayRequest } from '@/iptv/playRequests';

// No extension can be installed yet.

export const extensionsSupported: boolean = false;

export type ExtensionPage = {
  id: string;
  title: string;
  icon?: string;
  image?: string;
  placement: { tab: boolean; library: boolean; home: string[] };
};

/** The phone tab that an extension's page may take the place of. */
export type ReplaceableTab = '(music)' | '(saved)' | '(search)' | '(library)';

export type InstalledExtension = {
  manifest: { id: string; name: string; baseUrl: string; pages: ExtensionPage[] };
  enabled: boolean;
  installedAt: number;
  tab?: string;
  phoneTab?: ReplaceableTab;
};

const NONE: { list: InstalledExtension[] } = { list: [] };

export const useExtensions = <T>(select: (state: typeof NONE) => T): T => select(NONE);
export const extensionsState = () => NONE;
export const pagesOf = (manifest: InstalledExtension['manifest']): ExtensionPage[] => manifest.pages;
/** Whether links can be sent to it. */
export const takesLinks = (_manifest: InstalledExtension['manifest']): boolean => false;

/** An extension's own address, resolved against its base; nothing when it leads to another origin. */
export function urlOnOrigin(base: string, path: string): string | null {
  if (!path) return null;
  try {
    const origin = new URL(base);
    const whole = /^([a-z][a-z0-9+.-]*:|\/\/)/i.test(path);
    const folder = origin.href.replace(/[?#].*$/, '').replace(/\/*$/, '/');
    const url = new URL(whole ? path : path.replace(/^\/+/, ''), folder);
    return url.origin === origin.origin ? url.href : null;
  } catch {
    return null;
  }
}

/** Sends what the extensions are still to be told about playback. */
export const flushExtensionReports = async (): Promise<void> => {};

/** Where an item lies on the server, for the actions that apply only there. */
export type ItemFacts = { libraryName?: string | null; path?: string | null };
/** Does any extension's action ask for them? */
export const needsItemFacts = (): boolean => false;
export const loadItemFacts = async (_itemId: string): Promise<ItemFacts> => ({});

/** A video or song of an extension, as a screen asks to play it. */
export type ExtensionMediaRequest = { extension: string; mediaId: string; title?: string };
/** The title to play, or a text that tells the user why there is none. */
export const extensionPlayRequest = (
  _media: ExtensionMediaRequest,
): { request: ExternalPlayRequest } | { error: string } => ({ error: 'This extension is not installed.' });

/** The same, from a download on this device; null when there is none to play. */
export const extensionLocalPlay = (_media: ExtensionMediaRequest): ExternalPlayRequest | null => null;
