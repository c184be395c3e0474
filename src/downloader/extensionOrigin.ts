import type { DownloadRecord, ExtensionSource, SavedSubtitle } from '@/downloads/records';
import { askForMedia, mediaHeaders } from '@/extensions/media/access';
import { type ResolvedFile, resolveFile } from '@/extensions/media/resolveFile';
import { parseStreamDescription } from '@/extensions/media/streamDescription';
import { urlOnOrigin } from '@/extensions/origin';
import { ExtensionError, fetchBytes } from '@/extensions/requests';
import { extensionsState, getExtension } from '@/extensions/store';
import { writeBytes } from '@/platform/files';
import { mediaFileName } from './extensionRecord';
import { Refusal } from './failureText';
import type { Origin } from './origins';
import type { Prepared } from './prepare';

const EXTRA_TIMEOUT_MS = 30_000;

const sourceOf = ({ source }: DownloadRecord): ExtensionSource => {
  if (source.kind !== 'extension') throw new Error('This download is of no extension.');
  return source;
};

async function resolve(source: ExtensionSource): Promise<ResolvedFile> {
  try {
    return await resolveFile(source);
  } catch (failure) {
    if (!(failure instanceof ExtensionError)) throw failure;
    throw new Refusal(failure.message, failure.unreachable);
  }
}

function preparedOf(
  record: DownloadRecord,
  { description, headers, label }: Exclude<ResolvedFile, { preparing: unknown }>,
): Prepared {
  const { itemId: mediaSourceId, group, item, sort } = record;
  const { url, bytes, container, imageUrl } = description;
  const file = mediaFileName(description);
  return {
    plan: { url, method: 'original', file, mediaSourceId, expectedBytes: bytes ?? null },
    headers,
    facts: {
      group,
      item,
      sort,
      mediaFile: file,
      method: 'original',
      mediaSourceId,
      bytesTotal: record.bytesTotal ?? bytes ?? null,
      source: {
        ...sourceOf(record),
        ...(container && { container }),
        ...(bytes && { bytes }),
        ...(label && { label }),
        ...(imageUrl && { imageUrl }),
      },
    },
  };
}

/** How far the title was watched before, and where the extension wants to hear how that goes on. */
async function learnPlace(
  baseUrl: string,
  playback: string | undefined,
  headers: Record<string, string>,
): Promise<Pick<ExtensionSource, 'position' | 'report'>> {
  const url = urlOnOrigin(baseUrl, playback);
  try {
    if (!url) return {};
    const { resume, report } = parseStreamDescription(await askForMedia(url, headers), baseUrl);
    return { ...(resume && { position: resume }), ...(report && { report }) };
  } catch {
    return {};
  }
}

const isOwned = (record: DownloadRecord) => sourceOf(record).account === extensionsState().account;

/** The extensions of whoever is signed in. Each file belongs to the account that asked for it. */
export const extensionOrigin: Origin = {
  isOwned,
  isCutOff: () => false,
  isAt(url, record) {
    const ext = getExtension(sourceOf(record).extId);
    return !!ext && !!urlOnOrigin(ext.manifest.baseUrl, url);
  },
  async prepare(record) {
    const resolved = await resolve(sourceOf(record));
    return 'preparing' in resolved ? resolved.preparing : preparedOf(record, resolved);
  },
  async extras(record) {
    const source = sourceOf(record);
    // The extension of the same name that another user has is none of this download's.
    if (!isOwned(record)) throw new Error('Its owner is signed out.');
    const ext = getExtension(source.extId);
    if (!ext) return { incomplete: undefined };
    const { baseUrl } = ext.manifest;
    const headers = await mediaHeaders(ext);
    const resolved = await resolveFile(source).catch(() => null);
    const description = resolved && 'description' in resolved ? resolved.description : null;
    const save = async (address: string | undefined, file: string) => {
      const url = urlOnOrigin(baseUrl, address);
      const bytes = url && (await fetchBytes(url, headers, EXTRA_TIMEOUT_MS));
      if (bytes) await writeBytes(`${record.dir}/${file}`, bytes);
      return !!bytes;
    };
    const primary = 'primary.jpg';
    const hasImage = await save(description?.imageUrl ?? source.imageUrl, primary);
    const subtitles: SavedSubtitle[] = [];
    for (const [index, { url, label, language = null }] of (description?.subtitles ?? []).entries()) {
      const file = `subtitle-${index}.vtt`;
      if (await save(url, file))
        subtitles.push({ index, label, language, isDefault: false, isForced: false, file });
    }
    const place = await learnPlace(baseUrl, source.playback, headers);
    return {
      images: hasImage ? { primary } : {},
      ...(description && { subtitles }),
      // What was watched on this device counts more.
      source: { ...place, ...source },
      incomplete: undefined,
    };
  },
};
