import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useSessionStore } from '@/accounts/session';
import { getItem } from '@/api/browse';
import { filesOfFilm } from '@/api/filmFiles';
import { type FilmFile, fileLeft, isInFiles } from '@/api/filmPlaces';
import { inTime } from '@/basics/wait';
import { findDownload } from '@/downloads/lookups';
import { downloadedFiles } from '@/downloads/shelf';
import { isNetworkError, isOffline } from '@/net/reachability';
import { withNewestPlaces } from '@/outbox/newestPlace';
import { playContext } from '@/playback/context';
import type { PlayRequest } from '@/playback/players';
import { isForeign } from '@/playback/reports';
import { type NowPlaying, playerState } from '@/playback/store';

/** For so long a title that is on the device waits for what the server knows of it. */
export const SERVER_PATIENCE_MS = 3000;

/** `film`: which of its files the item is; `before`: one that played until now, and how. */
export type FileRequest = PlayRequest & { film?: FilmFile; before?: NowPlaying };

/** The film that plays may go on with the item, also by way of a group. */
export function goingOn(request: PlayRequest): FileRequest {
  const { now: before } = playerState();
  const { files = [] } = before?.film ?? {};
  const at = files.findIndex(({ Id }) => Id === request.item.Id);
  return before && at > 0 ? { ...request, film: { files, at }, before } : request;
}

/** Of a film in several files the one where it was left, with the later ones behind it. */
export async function withFilmFile(request: FileRequest): Promise<FileRequest> {
  const { item, queue = [], film, startPositionTicks } = request;
  const saved = downloadedFiles(item.Id ?? '');
  if (film || (!isInFiles(item) && saved.length < 2)) return request;
  const files = await filesOf(item, saved);
  // What is missing is asked for again while the first one plays.
  if (files.length < 2) return request;
  const at = startPositionTicks === undefined ? fileLeft(files) : 0;
  return {
    ...request,
    item: files[at] ?? item,
    queue: [...files.slice(at + 1), ...queue],
    film: { files, at },
  };
}

async function filesOf(film: BaseItemDto, saved: BaseItemDto[]): Promise<readonly BaseItemDto[]> {
  const record = findDownload(film.Id);
  const userId = useSessionStore.getState().session?.userId ?? record?.userId ?? '';
  const here = withNewestPlaces(userId, saved);
  if (isOffline() || (record && isForeign(record))) return here;
  const { api } = playContext();
  const told = Promise.all([getItem(api, userId, film.Id ?? ''), filesOfFilm(api, userId, film)])
    .then(([now, [, ...later]]) => [now, ...later])
    .catch((failure) => {
      // A server that hangs would only let the viewer wait twice.
      if (isNetworkError(failure) && !here.length) throw failure;
      return here;
    });
  return here.length ? inTime(told, SERVER_PATIENCE_MS, here) : told;
}
