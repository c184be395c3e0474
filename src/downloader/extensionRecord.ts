import { secondsToTicks } from '@/api/ticks';
import { fnv1a } from '@/basics/fnv1a';
import { ROOT } from '@/downloads/paths';
import { type DownloadRecord, type ExtensionSource, newRecord } from '@/downloads/records';
import type { MediaRef } from '@/extensions/entries';
import { mediaItemId } from '@/extensions/media/source';
import { urlOnOrigin } from '@/extensions/origin';
import type { OutsideItem } from '@/ui/imageRules';
import { extensionOf } from './plans';

export type ExtensionDownloadRequest = {
  extension: string;
  mediaId: string;
  /** Where the extension describes the file. */
  download: string;
  playback?: string;
  kind?: MediaRef['kind'];
  title?: string;
  subtitle?: string;
  image?: string;
  /** In seconds. */
  duration?: number;
  /** The chosen quality. */
  option?: string;
};

/** Named so that people recognise it, and so that no two titles share one. */
export function extensionDir(extId: string, mediaId: string): string {
  const name = `${extId}-${mediaId}`.replace(/[^A-Za-z0-9._-]+/g, '_').slice(0, 60);
  return `${ROOT}/ext-${name}-${fnv1a(mediaItemId(extId, mediaId)).toString(36)}`;
}

export function mediaFileName({ container, url }: { container?: string; url: string }): string {
  const named = container ?? /\.([a-z0-9]{2,5})$/i.exec(new URL(url).pathname)?.[1];
  return `media.${extensionOf(named, 'mp4')}`;
}

type Owner = { serverId: string; userId: string; baseUrl: string; order: number; now: number };

export function newExtensionRecord(
  request: ExtensionDownloadRequest,
  { serverId, userId, baseUrl, order, now }: Owner,
): DownloadRecord {
  const { extension: extId, mediaId, kind = 'video', title = 'Download' } = request;
  const { subtitle, duration, option } = request;
  const itemId = mediaItemId(extId, mediaId);
  const imageUrl = urlOnOrigin(baseUrl, request.image);
  const playback = urlOnOrigin(baseUrl, request.playback);
  const source: ExtensionSource = {
    kind: 'extension',
    extId,
    mediaId,
    account: `${serverId}.${userId}`,
    download: request.download,
    title,
    ...(option && { option }),
    ...(subtitle && { subtitle }),
    ...(imageUrl && { imageUrl }),
    ...(duration && { duration }),
    ...(playback && { playback }),
  };
  const type = kind === 'audio' ? 'Audio' : 'Video';
  const item: OutsideItem = {
    Id: itemId,
    Name: title,
    Type: type,
    MediaType: type,
    ...(subtitle && { Overview: subtitle }),
    ...(duration && { RunTimeTicks: secondsToTicks(duration) }),
    // Until one is saved with the film.
    pictures: { poster: imageUrl },
  };
  return newRecord({
    itemId,
    source,
    serverId,
    userId,
    kind,
    item,
    group: { id: `ext:${extId}`, name: extId, type: 'Single' },
    sort: 0,
    dir: extensionDir(extId, mediaId),
    order,
    createdAt: now,
  });
}
