import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { isNum, isObject, present } from '@/basics/guards';
import { isOwnPath } from './paths';
import {
  DOWNLOAD_SCHEMA_VERSION,
  type DownloadCollection,
  type DownloadGroup,
  type DownloadRecord,
  type DownloadSource,
  type DownloadState,
  type ExtensionSource,
  type SavedImages,
  type SavedSubtitle,
} from './records';

// A stored field of the wrong type takes the value of a new record, so that one damaged record stops nothing.

type Stored = Record<string, unknown>;

const text = (value: unknown, otherwise = ''): string => (typeof value === 'string' ? value : otherwise);
const count = (value: unknown): number => (isNum(value) ? value : 0);
const countOrNull = (value: unknown): number | null => (isNum(value) ? value : null);
const fileName = (value: unknown): string => (/^[^/\\\0]+$/.test(text(value)) ? text(value) : '');

const STATES: readonly unknown[] = ['queued', 'preparing', 'downloading', 'paused', 'failed', 'completed'];

/** "gone": a record that was being removed. `schema`: that of all records, else each says its own. */
export function readRecord(stored: unknown, schema: number | null): DownloadRecord | 'gone' | 'unreadable' {
  if (!isObject(stored) || !isObject(stored.item) || typeof stored.state !== 'string') return 'unreadable';
  const { itemId, dir } = stored;
  if (stored.schemaVersion !== 2 && stored.schemaVersion !== 3) return 'unreadable';
  if (typeof itemId !== 'string' || typeof dir !== 'string' || !isOwnPath(dir)) return 'unreadable';
  if (stored.state === 'cancelled') return 'gone';
  const source = readSource(stored.source, itemId, schema ?? stored.schemaVersion);
  if (!source) return 'unreadable';

  const prepare = itemId.startsWith('ext:') ? readPrepare(stored.prepare) : undefined;
  const { prepare: _, ...rest } = stored;
  const item = stored.item as BaseItemDto;
  return {
    ...rest,
    ...(prepare && { prepare }),
    schemaVersion: DOWNLOAD_SCHEMA_VERSION,
    itemId,
    source,
    serverId: text(stored.serverId),
    userId: text(stored.userId),
    kind: stored.kind === 'audio' ? 'audio' : 'video',
    item,
    group: readGroup(stored.group) ?? { id: itemId, name: item.Name || 'Item', type: 'Single' },
    sort: count(stored.sort),
    state: loadedState(stored, !!prepare),
    bytesTotal: countOrNull(stored.bytesTotal),
    bytesDone: Math.max(0, count(stored.bytesDone)),
    speed: 0,
    progressAt: null,
    attempts: count(stored.attempts),
    retryAt: countOrNull(stored.retryAt),
    error: typeof stored.error === 'string' ? stored.error : null,
    dir,
    mediaFile: fileName(stored.mediaFile),
    mediaSourceId: text(stored.mediaSourceId, itemId),
    method: stored.method === 'transcode' ? 'transcode' : 'original',
    quality: count(stored.quality),
    images: readImages(stored.images),
    subtitles: Array.isArray(stored.subtitles) ? stored.subtitles.flatMap(readSubtitle) : [],
    hasLyrics: stored.hasLyrics === true,
    order: count(stored.order),
    createdAt: count(stored.createdAt),
    completedAt: countOrNull(stored.completedAt),
    validator: typeof stored.validator === 'string' ? stored.validator : null,
  };
}

/** What ran when the app ended waits for its turn again. */
function loadedState({ state, retryAt }: Stored, isPreparing: boolean): DownloadState {
  if (state === 'queued' || state === 'preparing')
    return isPreparing && isNum(retryAt) ? 'preparing' : 'queued';
  if (state === 'downloading') return 'queued';
  return STATES.includes(state) ? (state as DownloadState) : 'failed';
}

function readGroup(group: unknown): DownloadGroup | null {
  if (!isObject(group) || typeof group.id !== 'string' || typeof group.name !== 'string') return null;
  const { id, name, type } = group;
  return { id, name, type: type === 'Series' || type === 'MusicAlbum' ? type : 'Single' };
}

function readImages(images: unknown): SavedImages {
  const [primary, backdrop] = isObject(images) ? [fileName(images.primary), fileName(images.backdrop)] : [];
  return { ...(primary && { primary }), ...(backdrop && { backdrop }) };
}

function readSubtitle(it: unknown): SavedSubtitle[] {
  if (!isObject(it) || !isNum(it.index) || !fileName(it.file)) return [];
  return [
    {
      index: it.index,
      label: text(it.label) || `Subtitle ${it.index + 1}`,
      language: text(it.language) || null,
      isDefault: it.isDefault === true,
      isForced: it.isForced === true,
      file: fileName(it.file),
    },
  ];
}

function readPrepare(value: unknown): DownloadRecord['prepare'] {
  if (!isObject(value) || !isNum(value.since) || value.since < 0) return undefined;
  const { since, progress } = value;
  return { since, progress: isNum(progress) && progress >= 0 && progress <= 1 ? progress : null };
}

function readSource(source: unknown, itemId: string, schema: number): DownloadSource | null {
  if (schema === 2) return { kind: 'jellyfin' };
  if (!isObject(source)) return itemId.startsWith('ext:') ? null : { kind: 'jellyfin' };
  if (source.kind === 'jellyfin') return { kind: 'jellyfin' };
  return source.kind === 'extension' ? readExtensionSource(source) : null;
}

function readExtensionSource(source: Stored): ExtensionSource | null {
  const short = (value: unknown, limit: number) =>
    typeof value === 'string' && value && value.length <= limit ? value : undefined;
  const number = (value: unknown) => (isNum(value) && value >= 0 ? value : undefined);
  const extId = short(source.extId, 200);
  const mediaId = short(source.mediaId, 200);
  const account = short(source.account, 400);
  const download = short(source.download, 2000);
  if (!extId || !mediaId || !account || !download) return null;
  const optional = {
    option: short(source.option, 200),
    subtitle: short(source.subtitle, 400),
    imageUrl: short(source.imageUrl, 2000),
    container: short(source.container, 20),
    label: short(source.label, 200),
    playback: short(source.playback, 2000),
    duration: number(source.duration),
    bytes: number(source.bytes),
    position: number(source.position),
    report: readReport(source.report),
  };
  return {
    kind: 'extension',
    extId,
    mediaId,
    account,
    download,
    title: short(source.title, 400) ?? 'Download',
    ...present(optional),
  };
}

function readReport(report: unknown): ExtensionSource['report'] {
  if (!isObject(report) || !isNum(report.intervalSeconds) || report.intervalSeconds <= 0) return undefined;
  const { url, intervalSeconds } = report;
  return typeof url === 'string' && url && url.length <= 2000 ? { url, intervalSeconds } : undefined;
}

export function readCollection(stored: unknown): DownloadCollection | 'unreadable' {
  if (!isObject(stored) || !isObject(stored.item) || !Array.isArray(stored.itemIds)) return 'unreadable';
  const { id, dir } = stored;
  if (typeof id !== 'string') return 'unreadable';
  return {
    ...stored,
    id,
    serverId: text(stored.serverId),
    userId: text(stored.userId),
    type: text(stored.type, 'Folder'),
    name: text(stored.name, 'Download'),
    item: stored.item as BaseItemDto,
    itemIds: stored.itemIds.filter((it) => typeof it === 'string'),
    images: readImages(stored.images),
    dir: typeof dir === 'string' && isOwnPath(dir) ? dir : '',
    createdAt: count(stored.createdAt),
  };
}
