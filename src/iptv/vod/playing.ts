import type { ExternalPlayRequest, ExternalTitle, StreamChoice } from '../playRequests';
import { readSecrets, xtreamLogin } from '../secrets';
import { providerById } from '../store';
import { choiceOf } from '../streams';
import { xtreamStreamUrl } from '../xtream';
import { extOfUrl, given } from './fields';
import { EMPTY_VOD_LISTS, positionKey, toggleVodFavourite, withoutPosition, withPosition } from './lists';
import type { VodEpisode, VodFavourite, VodInfo, VodLists, VodPosition, VodTitle } from './records';
import { loadVodLists, saveVodLists, setVodState, showVodLists, vodState } from './store';

// Playing films and episodes, and what is remembered of them.

/** The lists of a provider, read when they are needed first. */
export function vodListsOf(id: string): VodLists {
  const known = vodState().vodLists[id];
  if (known) return known;
  const lists = loadVodLists(id);
  showVodLists(id, lists);
  return lists;
}

function changeLists(id: string, change: (lists: VodLists) => VodLists): VodLists {
  // What played for a user who has left, or from a provider that was removed, is nobody's.
  if (!providerById(id)) return EMPTY_VOD_LISTS;
  const before = vodListsOf(id);
  const lists = change(before);
  if (lists === before) return before;
  showVodLists(id, lists);
  saveVodLists(id, lists);
  return lists;
}

/** Tells whether it is a favourite now. */
export function toggleFavouriteTitle(id: string, title: Omit<VodFavourite, 'at'>): boolean {
  const lists = changeLists(id, (before) => toggleVodFavourite(before, title, Date.now()));
  return lists.favourites.some((one) => one.kind === title.kind && one.id === title.id);
}

export function forgetPosition(id: string, kind: VodPosition['kind'], titleId: string): void {
  changeLists(id, (lists) => withoutPosition(lists, positionKey(kind, titleId)));
}

// Streams

/** What is needed to stream a title beside its id. */
type Facts = { ext?: string; url?: string; streamId?: number };

function streamFor(providerId: string, { id, kind }: ExternalTitle, facts: Facts): StreamChoice {
  const provider = providerById(providerId);
  if (!provider) return choiceOf('This provider was removed.', null);
  if (provider.kind === 'm3u') {
    const { url } = facts;
    const stream = url ? { url, isHls: extOfUrl(url) === 'm3u8' } : 'This title is not in the list any more.';
    return choiceOf(stream, provider.userAgent);
  }
  const login = xtreamLogin(provider, readSecrets(providerId));
  if (!login) return choiceOf('Sign in to the provider again (Providers, Edit).', provider.userAgent);
  const ext = facts.ext ?? 'mp4';
  const file = `${encodeURIComponent(facts.streamId ?? id)}.${ext}`;
  const url = xtreamStreamUrl(login, kind === 'film' ? 'movie' : 'series', file);
  return choiceOf({ url, isHls: ext === 'm3u8' }, provider.userAgent);
}

function sourceFor(providerId: string, facts: ReadonlyMap<string, Facts>): ExternalPlayRequest['source'] {
  const factsOf = ({ id }: ExternalTitle) => facts.get(id) ?? {};
  return {
    providerId,
    label: 'IPTV',
    resolve: async (title) => streamFor(providerId, title, factsOf(title)),
    savePosition(title, position, duration, state) {
      const { kind, id, title: name, poster, seriesId, seriesName, season, episode } = title;
      const { ext } = factsOf(title);
      const entry = {
        kind,
        id,
        position,
        duration,
        title: name,
        poster: poster ?? undefined,
        seriesId,
        seriesName,
        season,
        episode,
        ext,
      };
      changeLists(providerId, (lists) => withPosition(lists, given(entry), Date.now(), state === 'finished'));
      setVodState({ isWatching: state === 'playing' });
    },
  };
}

export function filmRequest(
  providerId: string,
  film: VodTitle,
  info: VodInfo | null,
  startSeconds: number,
): ExternalPlayRequest {
  const item: ExternalTitle = given({
    id: film.id,
    kind: 'film',
    title: film.name,
    poster: film.poster ?? info?.poster ?? null,
    year: film.year ?? info?.year,
    duration: info?.duration,
  });
  const facts = { ext: info?.ext ?? film.ext, url: film.url, streamId: film.streamId };
  return {
    items: [item],
    index: 0,
    startSeconds,
    source: sourceFor(providerId, new Map([[film.id, facts]])),
  };
}

/** `episodes` in the order in which they are to play. */
export function episodeRequest(
  providerId: string,
  series: Pick<VodTitle, 'id' | 'name' | 'poster'>,
  episodes: readonly VodEpisode[],
  chosen: Pick<VodEpisode, 'id'>,
  startSeconds: number,
): ExternalPlayRequest {
  const items = episodes.map(
    ({ id, title, still, season, number, duration }): ExternalTitle =>
      given({
        id,
        kind: 'episode',
        title,
        poster: still ?? series.poster ?? null,
        seriesId: series.id,
        seriesName: series.name,
        season,
        episode: number,
        duration,
      }),
  );
  return {
    items,
    index: Math.max(
      0,
      episodes.findIndex(({ id }) => id === chosen.id),
    ),
    startSeconds,
    source: sourceFor(providerId, new Map(episodes.map(({ id, ext, url }) => [id, { ext, url }]))),
  };
}
