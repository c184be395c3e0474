import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useSessionStore } from '@/accounts/session';
import { playHere } from '@/playback/player';
import { playerState } from '@/playback/store';
import type { RejoinRecord } from '@/together/records';
import { closeTogetherSheet } from '@/together/store';
import { whenPlayerReady } from '../playerReady';
import { localRecord } from './sources';

/** Where this device still has a way to it. */
function filmOf({ kind, itemId, title }: RejoinRecord): BaseItemDto | null {
  if (kind !== 'video' || !itemId) return null;
  const isSignedIn = useSessionStore.getState().session !== null;
  return localRecord(itemId, null)?.item ?? (isSignedIn ? { Id: itemId, Name: title, Type: 'Video' } : null);
}

/** Brings the film of the last room back, paused where this device left it. False when the room had none. */
export async function bringLastFilm(last: RejoinRecord): Promise<boolean> {
  const item = filmOf(last);
  if (!item) return false;
  closeTogetherSheet();
  const { now: after } = playerState();
  playHere({ item, autoplay: false });
  await whenPlayerReady(undefined, { after });
  return true;
}
