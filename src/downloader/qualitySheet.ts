import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { create } from 'zustand';

/** The film whose quality is being chosen. */
export const useQualitySheet = create<{ item: BaseItemDto | null }>(() => ({ item: null }));

/** Several qualities to choose from: the sheet starts the download. */
export const openDownloadQuality = (item: BaseItemDto): void => useQualitySheet.setState({ item });
export const closeDownloadQuality = (): void => useQualitySheet.setState({ item: null });
