import type { BaseItemDto, RecommendationDto } from '@jellyfin/sdk/lib/generated-client/models';
import { mayDelete, opens, sees } from './access';
import { userOf } from './authorization';
import { EVERYTHING, itemDto, wantedOf } from './dto';
import { md5 } from './ids';
import { kindsOf, listItems, visibleViews } from './list';
import { EMPTY_ID, type Item, type User } from './model';
import { shuffled } from './order';
import { answerPage, dtos, pageOf } from './pages';
import { answer, type Call, done, pathId, type Query, queryOf, refuse } from './request';
import type { Routes } from './routes';
import type { Sessions } from './sessions';
import type { ServerState } from './state';

/** An item that exists and may be seen. */
export const findItem = (state: ServerState, user: User, id: string): Item => {
  const item = state.library.get(id);
  return item && opens(user, item) ? item : refuse(404, 'problem');
};

export const itemRoutes = (routes: Routes, state: ServerState, sessions: Sessions) => {
  const get = routes.get.bind(routes);

  get('/Items', (c) => {
    const query = queryOf(c);
    const user = userOf(state, c, query.id('userId'));
    return answerPage(c, state, user, listItems(state, user, query));
  });

  get('/Items/Counts', (c) => {
    const user = userOf(state, c, queryOf(c).id('userId'));
    const count = (kind: Item['type']) =>
      state.library.ofKind(kind).filter((item) => sees(user, item) && !item.ownerId).length;
    return answer(c, {
      MovieCount: count('Movie'),
      SeriesCount: count('Series'),
      EpisodeCount: count('Episode'),
      ArtistCount: 0,
      ProgramCount: 0,
      TrailerCount: 0,
      SongCount: count('Audio'),
      AlbumCount: count('MusicAlbum'),
      MusicVideoCount: 0,
      BoxSetCount: count('BoxSet'),
      BookCount: count('Book'),
      ItemCount: 0,
    });
  });

  get('/Items/Filters', (c) => {
    const query = queryOf(c);
    const user = userOf(state, c, query.id('userId'));
    const kinds = kindsOf(query);
    const parent = query.id('parentId');
    if (parent && !state.library.get(parent)) refuse(400);
    const none = kinds.length === 1 && ['BoxSet', 'Playlist', 'Trailer'].includes(kinds[0] ?? '');
    const items = none ? [] : inLibrary(state, user, query);
    const distinct = <T extends string | number>(values: (item: Item) => readonly (T | undefined)[]) => {
      const found = new Set<T>();
      for (const item of items) for (const value of values(item)) if (value !== undefined) found.add(value);
      return [...found].sort((a, b) => (a < b ? -1 : 1));
    };
    return answer(c, {
      Genres: distinct((item) => item.genres ?? []),
      Tags: distinct((item) => item.tags ?? []),
      OfficialRatings: distinct((item) => [item.rated]),
      Years: distinct((item) => [item.year]),
    });
  });

  get('/Items/:id', (c) => {
    const user = userOf(state, c, queryOf(c).id('userId'));
    const id = pathId(c);
    if (id === EMPTY_ID)
      return answer(c, {
        Name: 'Media Folders',
        ServerId: state.id,
        Id: md5(`root ${user.id}`),
        Type: 'UserRootFolder',
        IsFolder: true,
      });
    const item = findItem(state, user, id);
    return answer(c, { ...itemDto(state, user, item, EVERYTHING), ...namedCounts(state, item) });
  });

  get('/Items/:id/Ancestors', (c) => {
    const user = userOf(state, c, queryOf(c).id('userId'));
    const above = (id: string | undefined): Item[] => {
      const item = state.library.get(id);
      return item ? [item, ...above(item.parentId)] : [];
    };
    const [, ...ancestors] = above(findItem(state, user, pathId(c)).id);
    return answer(c, dtos(state, user, ancestors, EVERYTHING));
  });

  const extras = (pick: (item: Item) => readonly string[] | undefined) => (c: Call) => {
    const user = userOf(state, c, queryOf(c).id('userId'));
    const found = (pick(findItem(state, user, pathId(c))) ?? []).flatMap((id) => state.library.get(id) ?? []);
    return answer(c, dtos(state, user, found, EVERYTHING));
  };
  get(
    '/Items/:id/LocalTrailers',
    extras((item) => item.trailerIds),
  );
  get(
    '/Items/:id/SpecialFeatures',
    extras((item) => item.featureIds),
  );
  get('/Videos/:id/AdditionalParts', (c) => {
    const user = userOf(state, c, queryOf(c).id('userId'));
    const parts = (findItem(state, user, pathId(c)).partIds ?? []).flatMap(
      (id) => state.library.get(id) ?? [],
    );
    return answerPage(c, state, user, pageOf(parts), EVERYTHING);
  });

  get('/Items/:id/Similar', (c) => {
    const query = queryOf(c);
    const user = userOf(state, c, query.id('userId'));
    const item = findItem(state, user, pathId(c));
    const limit = query.number('limit');
    const alike = shuffled(similarTo(state, user, item)).slice(
      0,
      limit && limit + (item.type === 'Movie' ? 4 : 0),
    );
    return answerPage(c, state, user, pageOf(alike));
  });

  get('/Movies/Recommendations', (c) => {
    const query = queryOf(c);
    const user = userOf(state, c, query.id('userId'));
    const wanted = wantedOf(query);
    const films = state.library
      .ofKind('Movie')
      .filter((film) => sees(user, film) && !film.ownerId && film.genres);
    const data = (film: Item) => state.userData.of(user.id, film.id);
    // Every row holds the same films: nothing is compared.
    const same = dtos(
      state,
      user,
      [...films]
        .sort((a, b) => (a.sortName < b.sortName ? -1 : 1))
        .slice(0, (query.number('itemLimit') ?? 8) + 4),
      wanted,
    );
    const row = (film: Item, kind: RecommendationDto['RecommendationType']): RecommendationDto => ({
      Items: same,
      RecommendationType: kind,
      BaselineItemName: film.name,
      CategoryId: film.id,
    });
    const recent = films
      .filter((film) => data(film).played)
      .sort((a, b) => (data(b).lastPlayed ?? 0) - (data(a).lastPlayed ?? 0))
      .slice(0, 7);
    const liked = films.filter((film) => data(film).favorite);
    const rows = [
      ...recent.map((film) => row(film, 'SimilarToRecentlyPlayed')),
      ...liked.map((film) => row(film, 'SimilarToLikedItem')),
    ];
    return answer(c, rows.slice(0, query.number('categoryLimit') ?? 5));
  });

  get('/UserViews', (c) => {
    const query = queryOf(c);
    const user = userOf(state, c, query.id('userId'));
    return answerPage(
      c,
      state,
      user,
      pageOf(visibleViews(state, user, query.flag('includeHidden'))),
      EVERYTHING,
    );
  });

  routes.delete('/Items/:id', (c) => {
    const { user } = c.get('caller');
    const item = findItem(state, user, pathId(c));
    if (!mayDelete(user, item)) refuse(401, { json: 'Unauthorized access' });
    for (const gone of state.library.remove(item.id)) sessions.libraryChanged('removed', gone.id);
    return done(c);
  });
};

/** Everything of the asked kinds in the asked library. */
export const inLibrary = (state: ServerState, user: User, query: Query): Item[] => {
  const kinds = kindsOf(query);
  const parent = query.id('parentId');
  const all = kinds.length
    ? kinds.flatMap((kind) => state.library.ofKind(kind))
    : [...state.library.items.values()];
  return all.filter((item) => !item.ownerId && (!parent || item.libraryId === parent) && sees(user, item));
};

const similarTo = (state: ServerState, user: User, item: Item): Item[] => {
  if (!['Movie', 'Series', 'MusicAlbum', 'MusicArtist', 'Audio'].includes(item.type)) return [];
  const genres = new Set(item.genres);
  const tags = new Set(item.tags);
  return state.library
    .ofKind(item.type)
    .filter(
      (other) =>
        other !== item &&
        !other.ownerId &&
        sees(user, other) &&
        other.genres?.some((genre) => genres.has(genre)) &&
        (!tags.size || other.tags?.some((tag) => tags.has(tag))),
    );
};

/** People, artists and genres say on their own page how much of them there is. */
const namedCounts = (state: ServerState, item: Item): BaseItemDto => {
  if (!['Person', 'Genre', 'MusicGenre', 'MusicArtist', 'Studio'].includes(item.type)) return {};
  const count = (kind: Item['type']) =>
    state.library
      .ofKind(kind)
      .filter(
        (one) =>
          one.credits?.some((credit) => credit.id === item.id) ||
          one.artists?.includes(item.name) ||
          one.genres?.includes(item.name) ||
          one.studios?.includes(item.name),
      ).length;
  return {
    MovieCount: count('Movie'),
    SeriesCount: count('Series'),
    EpisodeCount: count('Episode'),
    AlbumCount: count('MusicAlbum'),
    SongCount: count('Audio'),
  };
};
