import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useSession } from '@/accounts/session';
import { VIDEO_TYPES } from '@/api/itemTypes';
import { usePlayForEveryone } from './labels';
import { openTogetherSheet } from './store';
import { nearbySupported, syncPlaySupported } from './support';

const AUDIO_TYPES: readonly (string | undefined)[] = ['Audio', 'AudioBook', 'MusicAlbum'];

/** An item page's way into the sheet; null where the item can't be played together. */
export function useTogetherEntry(item: BaseItemDto): { label: string; open(): void } | null {
  const isSignedIn = useSession() !== null;
  const isTogether = usePlayForEveryone() !== null;
  const isVideo = VIDEO_TYPES.includes(item.Type);
  const isMusic = item.Type === 'Playlist' ? item.MediaType === 'Audio' : AUDIO_TYPES.includes(item.Type);
  if (!isVideo && !isMusic) return null;
  if (!nearbySupported && !(syncPlaySupported && isSignedIn)) return null;
  if (isTogether) return { label: 'Together', open: () => openTogetherSheet('item') };
  return {
    label: isVideo ? 'Watch together' : 'Listen together',
    open: () => openTogetherSheet('item', item),
  };
}
