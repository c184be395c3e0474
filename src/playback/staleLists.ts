import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useSessionStore } from '@/accounts/session';
import { drawBehind } from '@/api/behindPlayer';
import { queryClient, queryKeys, scopeKey } from '@/api/cache';

const CHANGED = {
  Video: ['nextUp', 'episodes', 'seasons', 'children'],
  Audio: ['played'],
  // How far a book was heard, all its files tell.
  AudioBook: ['played', 'item', 'children', 'music'],
};

/** What the server changed by playing the item is asked for again when it next shows. */
export function refreshAfterPlayback(mediaType: 'Video' | 'Audio', item: BaseItemDto | undefined): void {
  const { session } = useSessionStore.getState();
  if (!session) return;
  const stale = [
    queryKeys.resume(session, mediaType),
    ...CHANGED[item?.Type === 'AudioBook' ? 'AudioBook' : mediaType].map((kind) => [
      ...scopeKey(session),
      kind,
    ]),
    ...(item?.Id ? [queryKeys.item(session, item.Id)] : []),
  ];
  drawBehind(() => {
    for (const queryKey of stale) void queryClient.invalidateQueries({ queryKey });
  });
}
