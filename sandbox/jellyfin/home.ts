import { sees } from './access';
import { userOf } from './authorization';
import { itemDto, wantedOf } from './dto';
import { cut } from './list';
import type { Item, User } from './model';
import { ordered } from './order';
import { answerPage, pageOf } from './pages';
import { answer, type Query, queryOf } from './request';
import type { Routes } from './routes';
import type { Sessions } from './sessions';
import type { ServerState } from './state';

/** The rows of a home screen: what goes on, what comes next, what is new. */
export const homeRoutes = (routes: Routes, state: ServerState, sessions: Sessions) => {
  routes.get('/UserItems/Resume', (c) => {
    const query = queryOf(c);
    const user = userOf(state, c, query.id('userId'));
    const media = query.list('mediaTypes').map((type) => type.toLowerCase());
    const parent = query.id('parentId');
    const hidden = parent ? [] : (user.configuration.LatestItemsExcludes ?? []);
    const active = query.flag('excludeActiveSessions')
      ? sessions
          .list()
          .flatMap((session) =>
            session.userId === user.id && session.playing ? [session.playing.item.id] : [],
          )
      : [];
    const found = [...state.userData.touched(user.id)]
      .filter(([id, data]) => data.position > 0 && !active.includes(id))
      .sort(([, a], [, b]) => (b.lastPlayed ?? 0) - (a.lastPlayed ?? 0))
      .flatMap(([id]) => state.library.get(id) ?? [])
      .filter((item) => sees(user, item) && !hidden.includes(item.libraryId ?? ''))
      .filter(
        (item) =>
          (!media.length || media.includes(item.mediaType.toLowerCase())) &&
          (!parent || item.libraryId === parent || item.seriesId === parent),
      );
    return answerPage(
      c,
      state,
      user,
      cut(found, query.number('startIndex') ?? 0, query.number('limit'), query),
    );
  });

  routes.get('/Shows/NextUp', (c) => {
    const query = queryOf(c);
    const user = userOf(state, c, query.id('userId'));
    const found = nextUp(state, user, query);
    const start = query.number('startIndex') ?? 0;
    const limit = query.number('limit');
    const counted = query.flag('enableTotalRecordCount') ?? true;
    const page = found.slice(start, limit === undefined ? undefined : start + limit);
    return answerPage(c, state, user, pageOf(page, counted ? found.length : 0, start));
  });

  routes.get('/Items/Latest', (c) => {
    const query = queryOf(c);
    const user = userOf(state, c, query.id('userId'));
    const parent = state.library.get(query.id('parentId'));
    const wanted = wantedOf(query);
    const rows = latestOf(state, user, parent, query.flag('groupItems') ?? true).slice(
      0,
      query.number('limit') ?? 20,
    );
    return answer(
      c,
      rows.map(({ item, count }) => ({ ...itemDto(state, user, item, wanted), ChildCount: count })),
    );
  });
};

/** At most one episode of each series, the series last watched first. */
const nextUp = (state: ServerState, user: User, query: Query): Item[] => {
  const { library } = state;
  const seriesId = query.id('seriesId');
  const parentId = query.id('parentId');
  const resumable = query.flag('enableResumable') ?? true;
  const rewatching = query.flag('enableRewatching') ?? false;
  const cutoff = query.text('nextUpDateCutoff');
  const data = (episode: Item) => state.userData.of(user.id, episode.id);

  const all = library.ofKind('Series').filter((series) => !seriesId || series.id === seriesId);
  const found = all
    .filter((series) => sees(user, series) && (!parentId || series.libraryId === parentId))
    .flatMap((series) => {
      const episodes = library.playable(series).filter((item) => item.type === 'Episode' && item.parentIndex);
      const last = Math.max(0, ...library.playable(series).map((episode) => data(episode).lastPlayed ?? 0));
      if (!seriesId && (!last || (cutoff && last < Date.parse(cutoff)))) return [];
      const seen = episodes.findLastIndex((episode) => data(episode).played);
      const next = episodes.slice(seen + 1).find((episode) => !data(episode).played);
      if (!next) return rewatching && episodes[0] ? [{ next: episodes[0], last }] : [];
      // A half-watched episode belongs to the row above.
      return resumable || !data(next).position ? [{ next, last }] : [];
    });
  return found.sort((a, b) => b.last - a.last).map((row) => row.next);
};

type Fresh = { item: Item; count: number };

/** New episodes of one show come together, new songs as their album. */
const latestOf = (state: ServerState, user: User, parent: Item | undefined, group: boolean): Fresh[] => {
  const { library, userData } = state;
  const hidePlayed = user.configuration.HidePlayedInLatest ?? true;
  const kinds: Item['type'][] =
    parent?.collectionType === 'tvshows'
      ? ['Episode']
      : parent?.collectionType === 'music'
        ? ['Audio']
        : parent?.collectionType === 'movies'
          ? ['Movie']
          : ['Movie', 'Episode', 'Audio', 'AudioBook', 'Video', 'Photo'];
  const excluded = parent ? [] : (user.configuration.LatestItemsExcludes ?? []);
  const items = kinds
    .flatMap((kind) => library.ofKind(kind))
    .filter(
      (item) =>
        !item.ownerId &&
        !item.missing &&
        (!parent || item.libraryId === parent.id) &&
        !excluded.includes(item.libraryId ?? '') &&
        sees(user, item) &&
        (item.type === 'Audio' || !hidePlayed || !userData.of(user.id, item.id).played),
    );
  const newest = ordered(
    items,
    [
      { name: 'datecreated', descending: true },
      { name: 'sortname', descending: true },
    ],
    state,
    user,
  );
  if (!group) return newest.slice(0, 200).map((item) => ({ item, count: 0 }));

  const rows = new Map<string, Fresh & { first: Item }>();
  for (const item of newest) {
    const holder = item.albumId ?? item.seriesId ?? (item.type === 'Photo' ? item.parentId : undefined);
    const row = rows.get(holder ?? item.id);
    if (row && item.added > row.first.added - 7 * 86_400_000) row.count++;
    if (row) continue;
    if (rows.size >= 200) break;
    rows.set(holder ?? item.id, { item: library.get(holder) ?? item, first: item, count: holder ? 1 : 0 });
  }
  // A show with a single new episode comes as that episode; an album always as the album.
  return [...rows.values()].map((row) =>
    row.first.type !== 'Audio' && row.count === 1
      ? { item: row.first, count: 0 }
      : { item: row.item, count: row.count },
  );
};
