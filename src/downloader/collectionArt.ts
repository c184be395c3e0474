import type { DownloadCollection, DownloadRecord } from '@/downloads/records';
import { downloadsState, putCollection } from '@/downloads/store';
import type { DownloadContext } from './accounts';
import { fetchImages } from './extras';

export async function saveCollectionArt(
  collection: DownloadCollection,
  context: DownloadContext,
): Promise<void> {
  const images = await fetchImages(collection, context);
  const latest = downloadsState().collections[collection.id];
  if (latest && images.primary) putCollection({ ...latest, images });
}

/** The app may have been left before the picture of an album or a show had come. */
export function completeCollectionArt({ itemId }: DownloadRecord, context: DownloadContext): void {
  for (const collection of Object.values(downloadsState().collections))
    if (!collection.images.primary && collection.itemIds.includes(itemId))
      void saveCollectionArt(collection, context);
}
