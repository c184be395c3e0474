import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { lyricsOf } from '../seed/lyrics';
import { sees } from './access';
import { userOf } from './authorization';
import { itemDto, wantedOf } from './dto';
import { findItem, inLibrary } from './items';
import { kindsOf } from './list';
import type { Item, User } from './model';
import { holds, holdsPlain } from './names';
import { ordered, orderOf, shuffled } from './order';
import { answerPage, pageOf } from './pages';
import { answer, type Call, pathId, type Query, queryOf, refuse } from './request';
import type { Routes } from './routes';
import type { ServerState } from './state';

/** Artists, genres and people, found by name; instant mixes and lyrics. */
export const musicRoutes = (routes: Routes, state: ServerState) => {
  /** These lists count nothing unless they are paged. */
  const named = (user: User, query: Query, all: readonly Item[]) => {
    if (query.has('parentId') && !state.library.get(query.id('parentId'))) refuse(400);
    const term = query.text('searchTerm');
    const favorite = query.flag('isFavorite');
    const found = all
      .filter((item) => !term || holds(item.name, term))
      .filter((item) => favorite === undefined || state.userData.of(user.id, item.id).favorite === favorite);
    const fields = orderOf(query);
    const list = ordered(
      found,
      fields.length ? fields : [{ name: 'sortname', descending: false }],
      state,
      user,
    );
    const start = query.number('startIndex') ?? 0;
    const limit = query.number('limit');
    const counted = limit !== undefined && (query.flag('enableTotalRecordCount') ?? true);
    return pageOf(
      list.slice(start, limit === undefined ? undefined : start + limit),
      counted ? list.length : 0,
      start,
    );
  };

  const artists = (of: (song: Item) => readonly (string | undefined)[]) => (c: Call) => {
    const query = queryOf(c);
    const user = userOf(state, c, query.id('userId'));
    const parentId = query.id('parentId');
    const names = new Set<string | undefined>();
    for (const kind of ['Audio', 'MusicAlbum', 'AudioBook'] as const)
      for (const song of state.library.ofKind(kind))
        if ((!parentId || song.libraryId === parentId) && sees(user, song))
          for (const name of of(song)) names.add(name);
    const all = state.library.ofKind('MusicArtist').filter((artist) => names.has(artist.name));
    const page = named(user, query, all);
    for (const artist of page.items) state.userData.listArtist(user.id, artist.id);
    return answerPage(c, state, user, page);
  };
  routes.get(
    '/Artists',
    artists((song) => song.artists ?? []),
  );
  routes.get(
    '/Artists/AlbumArtists',
    artists((song) => [song.albumArtist]),
  );

  routes.get('/Genres', (c) => {
    const query = queryOf(c);
    const user = userOf(state, c, query.id('userId'));
    const music = state.library.get(query.id('parentId'))?.collectionType === 'music';
    const kinds = kindsOf(query);
    const items = inLibrary(state, user, query).filter((item) => item.genres?.length);
    const used = new Set(items.flatMap((item) => item.genres ?? []));
    const page = named(
      user,
      query,
      state.library.ofKind(music ? 'MusicGenre' : 'Genre').filter((genre) => used.has(genre.name)),
    );
    // Each genre claims the totals of all items that have any genre.
    const count = (kind: Item['type']) =>
      kinds.length ? items.filter((item) => item.type === kind).length : undefined;
    const totals: BaseItemDto = kinds.length
      ? {
          ChildCount: 0,
          MovieCount: count('Movie'),
          SeriesCount: count('Series'),
          EpisodeCount: count('Episode'),
          AlbumCount: count('MusicAlbum'),
          SongCount: count('Audio'),
        }
      : {};
    const wanted = wantedOf(query);
    return answer(c, {
      Items: page.items.map((genre) => ({ ...itemDto(state, user, genre, wanted), ...totals })),
      TotalRecordCount: page.total,
      StartIndex: page.start,
    });
  });

  /** Without a limit everybody comes. */
  routes.get('/Persons', (c) => {
    const query = queryOf(c);
    const user = userOf(state, c, query.id('userId'));
    const term = query.text('searchTerm') ?? '';
    const found = state.library.ofKind('Person').filter((person) => holdsPlain(person.name, term));
    return answerPage(c, state, user, pageOf(found.slice(0, query.number('limit'))));
  });

  const mix = (c: Call, seedId: string) => {
    const query = queryOf(c);
    const user = userOf(state, c, query.id('userId'));
    const mixed = mixOf(state, user, findItem(state, user, seedId));
    return answerPage(c, state, user, pageOf(mixed.slice(0, query.number('limit')), mixed.length));
  };
  for (const kind of ['Songs', 'Albums', 'Artists', 'Playlists', 'Items'])
    routes.get(`/${kind}/:id/InstantMix`, (c) => mix(c, pathId(c)));
  routes.get('/MusicGenres/InstantMix', (c) => mix(c, queryOf(c).id('id') ?? refuse(400)));

  routes.get('/Audio/:id/Lyrics', (c) => {
    const song = findItem(state, c.get('caller').user, pathId(c));
    if (!song.lyrics) return refuse(404, 'problem');
    return answer(c, {
      Metadata: {},
      Lyrics: lyricsOf(song),
    });
  });
};

/** Songs that go with a title. */
export const mixOf = (state: ServerState, user: User | undefined, seed: Item): Item[] => {
  if (seed.type === 'Genre') return [];
  const genres = new Set(seed.type === 'MusicGenre' ? [seed.name] : seed.genres);
  const songs = state.library.ofKind('Audio').filter((song) => song !== seed && (!user || sees(user, song)));
  // A seed without genres gives songs of all kinds; a film's genre gives none.
  const alike = genres.size ? songs.filter((song) => song.genres?.some((genre) => genres.has(genre))) : songs;
  return [...(seed.mediaType === 'Audio' && !seed.folder ? [seed] : []), ...shuffled(alike)].slice(0, 200);
};
