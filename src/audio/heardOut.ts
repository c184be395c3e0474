import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { AccountScope } from '@/accounts/book';
import { getApi } from '@/accounts/client';
import { timeNow } from '@/accounts/clock';
import { useSessionStore } from '@/accounts/session';
import { addToOutbox } from '@/api/cachedUserData';
import { setPlayed } from '@/api/userData';
import { findDownload } from '@/downloads/lookups';
import { isOffline } from '@/net/reachability';
import { isForeign } from '@/playback/reports';
import { positions } from './places';

/** An audiobook or the like was heard to its end: it has no place any more, and counts as played. */
export async function heardOut(item: BaseItemDto): Promise<void> {
  const { Id: itemId = '', RunTimeTicks: runTimeTicks } = item;
  positions.forget(itemId);
  const later = ({ serverId, userId }: AccountScope) =>
    addToOutbox({
      serverId,
      userId,
      itemId,
      positionTicks: 0,
      runTimeTicks,
      played: true,
      at: timeNow(serverId),
    });
  const download = findDownload(itemId);
  const { session } = useSessionStore.getState();
  if (download && isForeign(download)) later(download);
  else if (!session) console.warn('[audio] mark played failed: nobody is signed in');
  else if (isOffline()) later(session);
  else {
    const api = getApi(session.serverUrl, session.key);
    await setPlayed(api, session.userId, itemId, true).catch(() => later(session));
  }
}
