import { isNum, isObject } from '@/basics/guards';
import { warn } from '../errors';
import { iptvFiles } from '../files';
import { type Entries, linesOf, wholeOf } from '../longFiles';
import { hashId } from '../m3u';
import { providerById } from '../store';
import type { VodKind } from './records';
import { dropEntries } from './store';

// Pieces of a catalogue, each in a file of its own.

const VOD_CACHE_SCHEMA_VERSION = 1;

const plain = (id: string) => (/^[\w-]{1,40}$/.test(id) ? id : hashId(id));
export const categoriesFile = (kind: VodKind): string => `vod/${kind}-cats.json`;
export const allFile = (kind: VodKind): string => `vod/${kind}-all.json`;
export const categoryFile = (kind: VodKind, id: string): string => `vod/${kind}-c-${plain(id)}.json`;
export const infoFile = (kind: VodKind, id: string): string => `vod/${kind}-i-${plain(id)}.json`;

export const isNamedList = (data: unknown): boolean =>
  Array.isArray(data) &&
  data.every(
    (one) => isObject(one) && typeof one.id === 'string' && !!one.id && typeof one.name === 'string',
  );

/** Null for what is damaged, of another provider or of a newer version. */
function migrateVodCache(
  stored: unknown,
  providerId: string,
  fits: (data: unknown) => boolean,
): { data: unknown; savedAt: number } | null {
  if (!isObject(stored) || stored.providerId !== providerId || !fits(stored.data)) return null;
  const { schemaVersion, savedAt, data } = stored;
  if (!isNum(schemaVersion) || schemaVersion > VOD_CACHE_SCHEMA_VERSION) return null;
  return { data, savedAt: isNum(savedAt) ? savedAt : 0 };
}

export async function readVodCache(providerId: string, file: string, fits: (data: unknown) => boolean) {
  return migrateVodCache(await wholeOf(iptvFiles.pieces(providerId, file)), providerId, fits);
}

const sources = new Map<string, number>();
/** Another one once the provider has another address or login: what was asked of it before doesn't count. */
export const sourceOf = (providerId: string): number => sources.get(providerId) ?? 0;

/** For a provider with another address or login: its films and series are others. */
export function dropCatalogue(providerId: string): Promise<void> {
  sources.set(providerId, sourceOf(providerId) + 1);
  dropEntries(providerId, ['categories', 'lists', 'all', 'info', 'm3u']);
  return iptvFiles.remove(providerId, 'vod');
}

export async function writeVodCache(providerId: string, file: string, data: Entries): Promise<void> {
  if (!providerById(providerId)) return;
  const head = { schemaVersion: VOD_CACHE_SCHEMA_VERSION, providerId, savedAt: Date.now() };
  await iptvFiles
    .writePieces(providerId, file, linesOf(head, 'data', data))
    .catch((failure) => warn('the catalogue was not saved', failure));
}
