import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { create } from 'zustand';
import { isObject } from '@/basics/guards';
import { keep, kept } from '@/settings/keep';

// A server can list songs that aren't in its library yet. Once such a catalog song was played or downloaded, the library
// has it under another id: the app knows it by both.

const KEY = 'catalog.links';
const CATALOG_LINKS_MAX = 2000;
const MARK = /(?<!\s)\s+☁\s*$/;

/** The catalog's id of a song, and that of the library. The newest comes last. */
export type CatalogLinks = { version: 1; links: Readonly<Record<string, string>> };

type SongId = string | null | undefined;

export const isCatalogSong = ({ Name }: Pick<BaseItemDto, 'Name'>): boolean => / ☁\s*$/.test(Name ?? '');
export const savedName = (name: string): string =>
  isCatalogSong({ Name: name }) ? name.replace(MARK, '') : name;

export const emptyLinks = (): CatalogLinks => ({ version: 1, links: {} });

export function parseLinks(value: unknown): CatalogLinks {
  if (!isObject(value) || value.version !== 1 || !isObject(value.links)) return emptyLinks();
  const kept = Object.entries(value.links).filter(
    (link): link is [string, string] =>
      !!link[0] && typeof link[1] === 'string' && !!link[1] && link[0] !== link[1],
  );
  return { version: 1, links: Object.fromEntries(kept) };
}

/** Gives the very same links when nothing changes. */
export function addLink(
  links: CatalogLinks,
  catalogId: string,
  savedId: string,
  limit = CATALOG_LINKS_MAX,
): CatalogLinks {
  if (!catalogId || !savedId || catalogId === savedId || links.links[catalogId] === savedId) return links;
  const { [catalogId]: _, ...others } = links.links;
  const all = Object.entries({ ...others, [catalogId]: savedId });
  return { version: 1, links: Object.fromEntries(all.slice(-limit)) };
}

/** Follows one link, never a chain of them. */
export const linkedId = <Id extends SongId>({ links }: CatalogLinks, id: Id): Id | string =>
  (id && links[id]) || id;

/** A catalog song and its saved copy are the same song. */
export const sameSong = (links: CatalogLinks, a: SongId, b: SongId): boolean =>
  !!a && !!b && (a === b || linkedId(links, a) === linkedId(links, b));

export const useCatalogLinks = create<CatalogLinks>(() => kept(KEY, parseLinks));

export function linkCatalogSong(catalogId: string, savedId: string): void {
  const known = useCatalogLinks.getState();
  const links = addLink(known, catalogId, savedId);
  if (links === known) return;
  useCatalogLinks.setState(links, true);
  keep(KEY, links);
}

export const savedId = <Id extends SongId>(id: Id): Id | string => linkedId(useCatalogLinks.getState(), id);
export const useSavedId = <Id extends SongId>(id: Id): Id | string =>
  useCatalogLinks((links) => linkedId(links, id));
