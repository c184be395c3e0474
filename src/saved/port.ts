import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';

/** The page of something saved from another server than the one signed in to. */
export const OtherServerDownloadDetail = (_props: { serverId: string; item: BaseItemDto }): null => null;
