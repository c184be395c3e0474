import type { ExtensionEntry } from '@/extensions/entries';
import type { ExtensionManifest } from '@/extensions/format/manifest';
import type { ExtensionPage, PageSearch, PageSection, PageTab } from '@/extensions/format/pages';
import { findPageSection, pagesOf } from '@/extensions/manifest';
import { urlOnOrigin } from '@/extensions/origin';

// What an address of an extension's page leads to, and how its sections show.

/** What a list in the middle of a page shows of its entries. */
export const LIST_PREVIEW = 5;

export type SectionMode = 'row' | 'preview' | 'infinite';
type SectionPlace = 'page' | 'entry' | 'home';
type SectionBody = 'entries' | 'failed' | 'placeholder' | 'empty' | 'hidden';

/** Only the last grid or list has no end: what stood below it would never be reached. */
export function sectionMode(sections: readonly PageSection[], index: number): SectionMode {
  if (sections[index]?.layout === 'row') return 'row';
  return index === sections.length - 1 ? 'infinite' : 'preview';
}

type Block = { section: PageSection; mode: Exclude<SectionMode, 'infinite'> };

/** The sections that show a part of their list, and the one without an end below them. */
export function splitSections(sections: readonly PageSection[]): {
  blocks: Block[];
  endless: PageSection | null;
} {
  const blocks = sections.flatMap((section, at) => {
    const mode = sectionMode(sections, at);
    return mode === 'infinite' ? [] : { section, mode };
  });
  return { blocks, endless: sections[blocks.length] ?? null };
}

export function sectionBody(
  { status, count }: { status: 'loading' | 'ready' | 'error'; count: number },
  mode: SectionMode,
  where: SectionPlace,
): SectionBody {
  if (count > 0) return 'entries';
  if (status === 'error') return 'failed';
  if (status === 'loading') return where === 'home' ? 'hidden' : 'placeholder';
  return where === 'page' || (where === 'entry' && mode === 'infinite') ? 'empty' : 'hidden';
}

export const EMPTY_TEXT = 'Nothing here yet.';
export const failedText = (extensionName: string): string => `${extensionName} is not available now.`;

type Manifest = Pick<ExtensionManifest, 'contributes'>;

type PageRoute = {
  page: ExtensionPage;
  sections: PageSection[];
  /** Of a page that shows whole. */
  tabs?: PageTab[];
  /** The one section that shows alone. */
  section?: PageSection;
};

export function resolvePageRoute(manifest: Manifest, pageId: string, sectionId?: string): PageRoute | null {
  const page = pagesOf(manifest).find(({ id }) => id === pageId);
  if (!page) return null;
  if (sectionId) {
    const section = findPageSection(page, sectionId);
    return section ? { page, sections: [section], section } : null;
  }
  const [first] = page.tabs ?? [];
  return first ? { page, sections: first.sections, tabs: page.tabs } : { page, sections: page.sections };
}

/** A tab may have a search of its own. */
export const tabSearch = (tab: PageTab, page: Pick<ExtensionPage, 'search'>): PageSearch | undefined =>
  tab.search ?? page.search;

const MAX_TITLE = 200;

export type EntryRoute = { extId: string; entryId: string; detail: string; title?: string };

/** An address may come from anywhere: what it names must lie with the extension. */
export function parseEntryRoute(
  { ext, entry, detail, title }: { ext?: string; entry?: string; detail?: string; title?: string },
  baseUrl: string,
): EntryRoute | null {
  const url = urlOnOrigin(baseUrl, detail);
  if (!ext || !entry || !url) return null;
  return { extId: ext, entryId: entry, detail: url, ...(title && { title: title.slice(0, MAX_TITLE) }) };
}

/** Has part of it been seen? */
export const hasProgress = ({ progress = 0 }: Pick<ExtensionEntry, 'progress'>): boolean =>
  progress > 0 && progress < 1;
