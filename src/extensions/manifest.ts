import { isObject } from '@/basics/guards';
import { type Reading, read, repeated } from './format/fields';
import {
  type ExtensionManifest,
  manifestSchemaV1,
  manifestSchemaV2,
  SCHEMA_VERSIONS,
} from './format/manifest';
import {
  type ExtensionPage,
  type HomeSection,
  type PageSection,
  type PageTab,
  type pageSchema,
  tabsSchema,
} from './format/pages';

export type ManifestReading = { ok: true; manifest: ExtensionManifest } | { ok: false; error: string };

class Fault extends Error {}

function need<T>(reading: Reading<T>, prefix = ''): T {
  if (reading.ok) return reading.value;
  const path = [...(prefix ? [prefix] : []), ...reading.at].join('.') || 'manifest';
  throw new Fault(`${path}: ${reading.message}`);
}

function once(place: string, ids: readonly string[] = [], what = 'id'): void {
  const twice = repeated(ids);
  if (twice !== undefined) throw new Fault(`${place}: the ${what} "${twice}" is used twice`);
}

const idsOf = (entries: readonly { id: string }[] | undefined) => entries?.map(({ id }) => id);

/** The manifest as the app holds it, or what is wrong with it. */
export function parseManifest(value: unknown): ManifestReading {
  try {
    return { ok: true, manifest: manifestOf(value) };
  } catch (error) {
    if (error instanceof Fault) return { ok: false, error: error.message };
    throw error;
  }
}

function manifestOf(value: unknown): ExtensionManifest {
  const version = isObject(value) && Object.hasOwn(value, 'schemaVersion') ? value.schemaVersion : 1;
  if (!SCHEMA_VERSIONS.some((known) => known === version)) {
    const written = typeof version === 'string' ? version : JSON.stringify(version);
    throw new Fault(
      `This app reads manifest schema versions ${SCHEMA_VERSIONS.join(' and ')}. The manifest has version ${written}.`,
    );
  }
  const manifest = version === 2 ? secondVersion(value) : firstVersion(value);
  for (const [list, entries] of Object.entries(manifest.contributes))
    once(
      `contributes.${list}`,
      entries?.map((entry) => ('key' in entry ? entry.key : entry.id)),
    );
  const { permissions } = manifest;
  return permissions.includes('network')
    ? manifest
    : { ...manifest, permissions: ['network', ...permissions] };
}

function firstVersion(value: unknown): ExtensionManifest {
  const { contributes, ...head } = need(read(manifestSchemaV1, value));
  const pages = contributes.homeSections?.map(pageFromHomeSection);
  return { ...head, contributes: { ...contributes, ...(pages?.length && { pages }) } };
}

function secondVersion(value: unknown): ExtensionManifest {
  const { contributes, ...head } = need(read(manifestSchemaV2, value));
  const { pages: raw, skipLabels, ...lists } = contributes;
  const pages = raw?.map((page, at) => pageOf(page, `contributes.pages.${at}`));
  const homeSections = pages && homeSectionsOfPages(pages);
  return {
    ...head,
    contributes: {
      ...lists,
      ...(skipLabels && { skipLabels }),
      ...(pages && { pages }),
      ...(homeSections?.length && { homeSections }),
    },
  };
}

// Pages

type RawPage = import('zod/mini').output<typeof pageSchema>;

function tabsOf(value: unknown, place: string): PageTab[] {
  const tabs = need(read(tabsSchema, value), place);
  once(place, idsOf(tabs));
  once(place, idsOf(tabs.flatMap(({ sections }) => sections)), 'section id');
  return tabs;
}

function pageOf({ sections: own, tabs: rawTabs, ...rest }: RawPage, place: string): ExtensionPage {
  let tabs: PageTab[] | undefined;
  try {
    if (rawTabs !== undefined) tabs = tabsOf(rawTabs, `${place}.tabs`);
  } catch (fault) {
    // A newer form of tabs must not cost a page that does without.
    if (!own) throw fault;
  }
  const sections = own ?? tabs?.[0]?.sections;
  if (!sections) throw new Fault(`${place}.sections: a page needs sections or tabs`);
  once(`${place}.sections`, idsOf(own));
  const page = { ...rest, sections, ...(tabs && { tabs }) };
  const { home } = rest.placement;
  once(`${place}.placement.home`, home);
  const lost = home.find((id) => !findPageSection(page, id));
  if (lost) throw new Fault(`${place}.placement.home: the page has no section "${lost}"`);
  return page;
}

const pageFromHomeSection = ({ id, title, ...section }: HomeSection): ExtensionPage => ({
  id,
  title,
  placement: { tab: false, library: false, home: [id] },
  sections: [
    {
      id,
      title,
      layout: 'row',
      shape: section.shape,
      feed: section.feed,
      ...(section.refreshSeconds && { refreshSeconds: section.refreshSeconds }),
    },
  ],
});

const homeSectionsOfPages = (pages: readonly ExtensionPage[]): HomeSection[] =>
  pages.flatMap((page) =>
    page.placement.home.flatMap((sectionId) => {
      const section = findPageSection(page, sectionId);
      if (!section) return [];
      const { title, feed, refreshSeconds, shape } = section;
      const id = homeRowKey(page.id, sectionId);
      return { id, title, feed, ...(refreshSeconds && { refreshSeconds }), shape };
    }),
  );

/** Names a row of Home. The first version's rows are pages of one section with the same id. */
const homeRowKey = (pageId: string, sectionId: string): string =>
  pageId === sectionId ? sectionId : `${pageId}:${sectionId}`;

/** Also of manifests that were kept before there were pages. */
export const pagesOf = ({ contributes }: Pick<ExtensionManifest, 'contributes'>): ExtensionPage[] =>
  contributes.pages ?? contributes.homeSections?.map(pageFromHomeSection) ?? [];

/** The section that a row of Home shows, and the page that it's from. */
export function resolveHomeRow(
  manifest: Pick<ExtensionManifest, 'contributes'>,
  rowId: string,
): { page: ExtensionPage; section: PageSection } | null {
  for (const page of pagesOf(manifest)) {
    const sectionId = page.placement.home.find((id) => homeRowKey(page.id, id) === rowId);
    const section = sectionId && findPageSection(page, sectionId);
    if (section) return { page, section };
  }
  return null;
}

/** Whether links can be sent to it. */
export const takesLinks = ({ contributes }: Pick<ExtensionManifest, 'contributes'>): boolean =>
  !!contributes.shareTargets?.length;

type Sections = Pick<ExtensionPage, 'sections' | 'tabs'>;

const pageSections = ({ sections, tabs }: Sections): PageSection[] =>
  tabs ? tabs.flatMap((tab) => tab.sections) : sections;

export const findPageSection = (page: Sections, sectionId: string): PageSection | undefined =>
  [...pageSections(page), ...page.sections].find(({ id }) => id === sectionId);
