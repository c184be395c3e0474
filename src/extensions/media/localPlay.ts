import { finishedDownload, localExtraUri } from '@/downloads/lookups';
import type { DownloadRecord, ExtensionSource } from '@/downloads/records';
import { patchRecord } from '@/downloads/store';
import type { ExternalPlayRequest, ExternalStream, PlaceState } from '@/iptv/playRequests';
import { refreshAfterWatching } from '../refreshes';
import { extensionsState, getExtension } from '../store';
import { queueReport } from './reportOutbox';
import { buildReport, isLast, sendReport } from './reports';
import { type ExtensionMediaRequest, mediaItemId } from './source';

// A download of an extension plays from its files, also once the extension is gone.

/** Who stops so near the end has seen it all. */
const END_S = 5;

function savePlace(id: string, position: number, duration: number, state: PlaceState): void {
  const isSeen = state === 'finished' || (duration > 0 && position >= duration - END_S);
  patchRecord(
    id,
    (record) => {
      if (record.source.kind !== 'extension') return record;
      const { position: _, ...source } = record.source;
      return { ...record, source: !isSeen && position > 0 ? { ...source, position } : source };
    },
    false,
  );
}

/** What nobody hears at the end of a title is told later. */
function offlineReports(source: ExtensionSource): ExternalStream['progress'] {
  const { extId, mediaId, account, label = null, report: endpoint } = source;
  return (
    endpoint && {
      intervalMs: endpoint.intervalSeconds * 1000,
      async send(event, report) {
        const body = buildReport(event, mediaId, { ...report, quality: label }, true);
        const pending = { extId, url: endpoint.url, body };
        const isTold = await sendReport(account, pending);
        if (!isLast(event)) return;
        if (isTold) await refreshAfterWatching(extId);
        else queueReport(account, pending);
      },
    }
  );
}

function streamOf(record: DownloadRecord, source: ExtensionSource): ExternalStream {
  const { title, subtitle, imageUrl, duration, position } = source;
  return {
    candidates: [{ url: localExtraUri(record, record.mediaFile), isHls: false }],
    userAgent: null,
    unsupported: null,
    title,
    subtitle,
    artwork: imageUrl,
    duration: duration || undefined,
    resume: position,
    subtitles: record.subtitles.map(({ label, language, file }) => ({
      label,
      language,
      url: localExtraUri(record, file),
    })),
    progress: offlineReports(source),
  };
}

/** A title that this account has on the device; null when there is none. */
export function extensionLocalPlay({
  extension,
  mediaId,
  startSeconds,
}: ExtensionMediaRequest): ExternalPlayRequest | null {
  const id = mediaItemId(extension, mediaId);
  const record = finishedDownload(id);
  const source = record?.source;
  if (!record?.mediaFile || source?.kind !== 'extension' || source.account !== extensionsState().account)
    return null;
  const { title, subtitle, imageUrl, duration } = source;
  return {
    items: [
      {
        id: mediaId,
        kind: 'film',
        title,
        poster: imageUrl ?? null,
        ...(subtitle && { subtitle }),
        ...(duration && { duration }),
      },
    ],
    index: 0,
    source: {
      providerId: `ext:${extension}`,
      label: getExtension(extension)?.manifest.name ?? 'Download',
      itemId: () => id,
      async resolve() {
        // The place has moved on since the title was opened.
        const now = finishedDownload(id) ?? record;
        return streamOf(now, now.source.kind === 'extension' ? now.source : source);
      },
      savePosition: (_title, position, length, state) => savePlace(id, position, length, state),
    },
    ...(startSeconds !== undefined && { startSeconds }),
  };
}
