import type {
  BaseItemDto,
  MediaSegmentDto,
  PlaybackInfoDto,
  PlaybackInfoResponse,
  PlaybackProgressInfo,
  PlaybackStartInfo,
  PlaybackStopInfo,
} from '@jellyfin/sdk/lib/generated-client/models';
import { type ApiClient, pathId } from '@/accounts/client';
import { getNextUp } from './home';
import { SHOW_TYPES, VIDEO_TYPES } from './itemTypes';
import { fetchItems, LIST_OPTIONS } from './lists';
import { checkUserData } from './userData';

const ERRORS: Record<string, string | undefined> = {
  NotAllowed: 'Your account is not allowed to play this item.',
  NoCompatibleStream: 'The server has no stream this device can play.',
  RateLimitExceeded: 'The server is busy. Try again in a moment.',
};

const playbackErrorText = (code: string): string =>
  ERRORS[code] ?? `The server cannot play this item (${code}).`;

/** The time limit of a request that may outlast the usual one. */
type Patience = { timeoutMs?: number };

export async function getPlaybackInfo(
  api: ApiClient,
  itemId: string,
  request: PlaybackInfoDto,
  { timeoutMs }: Patience = {},
): Promise<PlaybackInfoResponse> {
  const info = await api.post<PlaybackInfoResponse>(
    `/Items/${pathId(itemId)}/PlaybackInfo`,
    request,
    { userId: request.UserId || undefined },
    timeoutMs ? { timeout: timeoutMs } : undefined,
  );
  if (info.ErrorCode) throw new Error(playbackErrorText(info.ErrorCode));
  return info;
}

// What to play

/** A collection can lead through other collections, even back to itself. */
const MAX_DEPTH = 3;

/** What "play" starts for a container: a series where the viewer stopped, a season's first unwatched episode. */
export async function resolvePlayable(
  api: ApiClient,
  userId: string,
  item: BaseItemDto,
  depth = 0,
): Promise<BaseItemDto | null> {
  const id = item.Id ?? '';
  switch (item.Type) {
    case 'Series': {
      const [next] = await getNextUp(api, userId, id);
      if (!next?.UserData?.Played) return next ?? firstEpisode(api, userId, id);
      // The server has yet to hear of it, and maybe of more.
      const episodes = await fetchEpisodes(api, userId, id, { startItemId: next.Id ?? '' });
      return episodes.find(({ UserData }) => !UserData?.Played) ?? firstEpisode(api, userId, id);
    }
    case 'Season': {
      const episodes = await fetchEpisodes(api, userId, item.SeriesId || item.ParentId || '', {
        seasonId: id,
      });
      return episodes.find((episode) => !episode.UserData?.Played) ?? episodes[0] ?? null;
    }
    case 'BoxSet': {
      const [child] = await fetchItems(api, '/Items', {
        userId,
        parentId: id,
        // It may hold albums and photos, too.
        includeItemTypes: [...VIDEO_TYPES, ...SHOW_TYPES],
        sortBy: ['PremiereDate', 'SortName'],
        isMissing: false,
        limit: 1,
        ...LIST_OPTIONS,
      });
      return child && depth < MAX_DEPTH ? resolvePlayable(api, userId, child, depth + 1) : null;
    }
    default:
      return item;
  }
}

/** Episodes that have a file. */
const fetchEpisodes = (
  api: ApiClient,
  userId: string,
  seriesId: string,
  choice: Record<string, string | number>,
) =>
  fetchItems(api, `/Shows/${pathId(seriesId)}/Episodes`, {
    userId,
    ...choice,
    isMissing: false,
    ...LIST_OPTIONS,
  });

/** Of the first season: the list of all episodes begins with the specials. */
async function firstEpisode(api: ApiClient, userId: string, seriesId: string): Promise<BaseItemDto | null> {
  const regular = await fetchEpisodes(api, userId, seriesId, { season: 1, limit: 1 });
  return regular[0] ?? (await fetchEpisodes(api, userId, seriesId, { limit: 1 }))[0] ?? null;
}

export async function getNextEpisode(
  api: ApiClient,
  userId: string,
  { SeriesId, Id }: BaseItemDto,
): Promise<BaseItemDto | null> {
  if (!SeriesId || !Id) return null;
  const episodes = await fetchEpisodes(api, userId, SeriesId, { startItemId: Id, limit: 2 });
  return episodes.find((episode) => episode.Id !== Id) ?? null;
}

// Beside the stream

export async function getMediaSegments(api: ApiClient, itemId: string): Promise<MediaSegmentDto[]> {
  try {
    const answer = await api.get<{ Items?: MediaSegmentDto[] }>(`/MediaSegments/${pathId(itemId)}`, {
      includeSegmentTypes: ['Intro', 'Outro', 'Recap', 'Preview', 'Commercial'],
    });
    return answer.Items ?? [];
  } catch {
    return [];
  }
}

/** A whole address, such as a subtitle file's. The first time, the server may have to read the whole film. */
export async function getText(api: ApiClient, url: string, { timeoutMs }: Patience = {}): Promise<string> {
  const { data } = await api.http.get<unknown>(url, {
    responseType: 'text',
    transformResponse: (body) => body,
    ...(timeoutMs && { timeout: timeoutMs }),
  });
  return String(data ?? '');
}

export async function stopEncoding(api: ApiClient, deviceId: string, playSessionId: string): Promise<void> {
  await api.delete('/Videos/ActiveEncodings', { deviceId, playSessionId }).catch(() => {});
}

// Reports

export const reportPlaybackStart = async (api: ApiClient, info: PlaybackStartInfo): Promise<void> => {
  await api.change('post', '/Sessions/Playing', undefined, info);
};

export const reportPlaybackProgress = async (api: ApiClient, info: PlaybackProgressInfo): Promise<void> => {
  await api.change('post', '/Sessions/Playing/Progress', undefined, info);
};

export const reportPlaybackStopped = async (api: ApiClient, info: PlaybackStopInfo): Promise<void> => {
  await api.change('post', '/Sessions/Playing/Stopped', undefined, info);
};

export type PlayState = { positionTicks: number; played: boolean; at: number };

/** Writes what was played while the server couldn't be told. */
export async function updatePlayState(
  api: ApiClient,
  userId: string,
  itemId: string,
  { positionTicks, played, at }: PlayState,
): Promise<void> {
  const state = {
    PlaybackPositionTicks: played ? 0 : positionTicks,
    Played: played,
    LastPlayedDate: new Date(at).toISOString(),
  };
  checkUserData(await api.post(`/UserItems/${pathId(itemId)}/UserData`, state, { userId }));
}
