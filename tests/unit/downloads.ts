import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { groupFor, mediaKindOf, sortFor } from '@/downloader/items';
import { type DownloadCollection, type DownloadRecord, newRecord } from '@/downloads/records';

/** A finished download. */
export const savedRecord = (item: BaseItemDto, more: Partial<DownloadRecord> = {}): DownloadRecord =>
  newRecord({
    itemId: item.Id ?? '',
    source: { kind: 'jellyfin' },
    serverId: 'den',
    userId: 'sam',
    kind: mediaKindOf(item) ?? 'video',
    item,
    group: groupFor(item),
    sort: sortFor(item),
    state: 'completed',
    bytesTotal: 1000,
    bytesDone: 1000,
    dir: `downloads/${item.Id}`,
    mediaFile: 'media.mkv',
    order: 0,
    createdAt: 1,
    completedAt: 2,
    validator: null,
    ...more,
  });

export const savedCollection = (
  item: BaseItemDto,
  itemIds: string[],
  more: Partial<DownloadCollection> = {},
): DownloadCollection => ({
  id: item.Id ?? '',
  serverId: 'den',
  userId: 'sam',
  type: item.Type ?? 'Folder',
  name: item.Name ?? 'Download',
  item,
  itemIds,
  images: {},
  dir: `downloads/collections/${item.Id}`,
  createdAt: 1,
  ...more,
});
