import type { PlaybackInfoDto } from '@jellyfin/sdk/lib/generated-client/models';
import { errorText } from '@/accounts/errors';
import { useSessionStore } from '@/accounts/session';
import { getItem } from '@/api/browse';
import { getPlaybackInfo } from '@/api/playback';
import { diag, logText, shortId } from '@/basics/diag';
import { isCatalogSong, linkCatalogSong } from '@/downloads/links';
import { finishedDownload } from '@/downloads/lookups';
import { isOffline } from '@/net/reachability';
import { playContext } from '@/playback/context';
import { type SlimItem, slimItem } from './slimItem';
import { isOfSessionServer } from './streams';

// Songs that a server offers but doesn't have yet. It fetches one when it is asked how to play it.

const FETCH = { timeoutMs: 180_000 };

/** The library's own record of a song that was saved on this device since. */
export function savedCopy(item: SlimItem): SlimItem | null {
  const saved = isCatalogSong(item) ? finishedDownload(item.Id)?.item : null;
  return saved?.Id && saved.Id !== item.Id ? slimItem(saved) : null;
}

export const mustBeFetched = (item: SlimItem): boolean =>
  isCatalogSong(item) &&
  !isOffline() &&
  !finishedDownload(item.Id) &&
  !!useSessionStore.getState().session &&
  isOfSessionServer(item);

/** The song as the library has it afterwards. Where that fails, the same one: it may still be streamed. */
export async function fetchCatalogSong(item: SlimItem, request: PlaybackInfoDto): Promise<SlimItem> {
  const begun = Date.now();
  const id = shortId(item.Id);
  const done = (more: object) => diag('music', 'catalog-done', { id, ms: Date.now() - begun, ...more });
  diag('music', 'catalog-fetch', { id });
  try {
    const { api, scope } = playContext();
    await getPlaybackInfo(api, item.Id, request, FETCH);
    const fetched = slimItem(await getItem(api, scope.userId, item.Id));
    linkCatalogSong(item.Id, fetched.Id);
    done({ ok: true });
    return fetched;
  } catch (failure) {
    done({ ok: false, error: logText(failure) });
    console.warn(`[audio] catalog fetch failed: ${errorText(failure)}`);
    return item;
  }
}
