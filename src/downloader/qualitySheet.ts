import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { create } from 'zustand';
import { accountRights } from '@/api/rights';
import { contextFor } from './accounts';
import { downloads } from './downloads';

/** The film whose quality is being chosen. */
export const useQualitySheet = create<{ item: BaseItemDto | null }>(() => ({ item: null }));

/** Several qualities to choose from: the sheet starts the download. Some accounts have no choice, or may not download. */
export async function openDownloadQuality(item: BaseItemDto): Promise<void> {
  const context = contextFor();
  const { download, convertVideo } = await accountRights(context.api, context);
  if (download && convertVideo) useQualitySheet.setState({ item });
  else await downloads.download(item, { quality: 0 });
}
export const closeDownloadQuality = (): void => useQualitySheet.setState({ item: null });
