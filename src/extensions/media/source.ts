import type { ExternalPlayRequest, ExternalSource, ExternalStream, ExternalTitle } from '@/iptv/playRequests';
import { whileSignedIn } from '../context';
import type { ExtensionEntry } from '../entries';
import type { ExtensionManifest } from '../format/manifest';
import { urlOnOrigin } from '../origin';
import { ExtensionError, FEED_TIMEOUT_MS, fetchWithTimeout } from '../requests';
import { safeText } from '../safeText';
import { getExtension } from '../store';
import { askForMedia, mediaHeaders, playRefusal } from './access';
import { streamReports } from './reports';
import { parseStreamDescription, type StreamDescription } from './streamDescription';

// A film or song of an extension, as a title for the player.

export type ExtensionMediaRequest = {
  extension: string;
  mediaId: string;
  /** Where the extension describes the stream. A download does without. */
  playback?: string;
  title?: string;
  subtitle?: string;
  image?: string;
  /** In seconds, like the place to begin at: without it the extension says where. */
  duration?: number;
  startSeconds?: number;
};

/** How the player and the downloads know it. */
export const mediaItemId = (extId: string, mediaId: string): string => `ext:${extId}:${mediaId}`;

const skipTitle = ({ contributes }: ExtensionManifest, label: string): string =>
  contributes.skipLabels?.find(({ id }) => id === label)?.title ??
  label.charAt(0).toUpperCase() + label.slice(1);

function titleOfEntry({ title, subtitle, imageUrl, media }: ExtensionEntry): ExternalTitle {
  return {
    id: media?.id ?? '',
    kind: 'film',
    title: title || 'Next',
    poster: imageUrl ?? null,
    ...(subtitle && { subtitle }),
    ...(media?.duration && { duration: media.duration }),
  };
}

function streamOf(
  { segments, next, report, ...stream }: StreamDescription,
  manifest: ExtensionManifest,
  headers: Record<string, string>,
  mediaId: string,
): ExternalStream {
  const labels = manifest.contributes.skipLabels ?? [];
  return {
    ...stream,
    userAgent: null,
    unsupported: null,
    headers,
    segments: segments.map((segment) => ({ ...segment, title: skipTitle(manifest, segment.label) })),
    skip: {
      scope: manifest.id,
      defaults: Object.fromEntries(labels.map((label) => [label.id, label.default])),
    },
    ...(next && { next: titleOfEntry(next) }),
    ...(report && { progress: streamReports(manifest.id, mediaId, report, headers) }),
  };
}

const refused = (unsupported: string): ExternalStream => ({ candidates: [], userAgent: null, unsupported });

/** `addresses`: where each title's stream is described. The titles that follow add theirs. */
function sourceOf(extId: string, addresses: Map<string, string>): ExternalSource {
  const isSameUser = whileSignedIn();
  return {
    providerId: `ext:${extId}`,
    label: getExtension(extId)?.manifest.name ?? 'Extension',
    nextAtEnd: true,
    itemId: ({ id }) => mediaItemId(extId, id),
    async resolve({ id }) {
      if (!isSameUser()) return refused('This title was opened by another account. Open it again.');
      const ext = getExtension(extId);
      const refusal = playRefusal(ext);
      if (!ext || refusal) return refused(refusal ?? '');
      const { manifest } = ext;
      const url = urlOnOrigin(manifest.baseUrl, addresses.get(id));
      if (!url) return refused('This title is not available any more.');
      try {
        const headers = await mediaHeaders(ext);
        const described = parseStreamDescription(await askForMedia(url, headers), manifest.baseUrl);
        const { id: nextId, playback } = described.next?.media ?? {};
        if (nextId && playback) addresses.set(nextId, playback);
        return streamOf(described, manifest, headers, id);
      } catch (failure) {
        return refused(safeText(failure, 'The extension did not send a stream.'));
      }
    },
    async loadText(address) {
      if (!isSameUser()) throw new ExtensionError('This title was opened by another account.');
      const ext = getExtension(extId);
      if (!ext || playRefusal(ext)) throw new ExtensionError('This extension cannot play media.');
      const url = urlOnOrigin(ext.manifest.baseUrl, address);
      if (!url) throw new ExtensionError("The subtitles are not on the extension's server.");
      const headers = { ...(await mediaHeaders(ext)), Accept: 'text/vtt, text/plain, */*' };
      const { status, text } = await fetchWithTimeout(url, { method: 'GET', headers }, FEED_TIMEOUT_MS);
      if (status >= 200 && status < 300) return text;
      throw new ExtensionError(`The subtitles did not load (error ${status}).`, { status });
    },
  };
}

/** The title to stream, or a text that tells the user why there is none. */
export function mediaPlayRequest(
  media: ExtensionMediaRequest,
): { request: ExternalPlayRequest } | { error: string } {
  const { extension, mediaId, playback, title, subtitle, image, duration, startSeconds } = media;
  const ext = getExtension(extension);
  const refusal = playRefusal(ext);
  if (!ext || refusal) return { error: refusal ?? '' };
  const url = urlOnOrigin(ext.manifest.baseUrl, playback);
  if (!mediaId || !url) return { error: 'This title cannot play.' };
  const item: ExternalTitle = {
    id: mediaId,
    kind: 'film',
    title: title || ext.manifest.name,
    poster: image ?? null,
    ...(subtitle && { subtitle }),
    ...(duration && { duration }),
  };
  return {
    request: {
      items: [item],
      index: 0,
      source: sourceOf(extension, new Map([[mediaId, url]])),
      ...(startSeconds !== undefined && { startSeconds }),
    },
  };
}
