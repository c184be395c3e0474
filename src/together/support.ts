import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { isAudioItem, VIDEO_TYPES } from '@/api/itemTypes';
import { isTV } from '@/platform/device';
import { nearby } from '@/platform/nearby';

/** The whole feature: a TV shows none of it. */
const watchTogether = !isTV;

/** Rooms on the local network. */
export const nearbySupported: boolean = watchTogether && nearby !== null;
export const syncPlaySupported: boolean = watchTogether;

/** Home offers ways into a shared session. */
export const homeTogether: boolean = watchTogether && (nearbySupported || syncPlaySupported);

export const canSyncPlay = (item: BaseItemDto | null | undefined): boolean =>
  syncPlaySupported && !!item && (VIDEO_TYPES.includes(item.Type) || isAudioItem(item));
