import type { BaseItemKind } from '@jellyfin/sdk/lib/generated-client/models';
import { comesById, inReach, opens, sees } from './access';
import { limitsOf } from './admin/ratings';
import type { Item, User } from './model';
import { holds, plain } from './names';
import { isShared, ordered, orderOf } from './order';
import { type Query, refuse } from './request';
import type { ServerState } from './state';

export type Page = { items: Item[]; total: number; start: number };

const kindOf = new Map<string, BaseItemKind>(
  (
    'AudioBook Audio BoxSet Book CollectionFolder Episode Folder Genre Movie MusicAlbum MusicArtist MusicGenre MusicVideo Person Photo PhotoAlbum Playlist Season Series Studio Trailer Video'.split(
      ' ',
    ) as BaseItemKind[]
  ).map((kind) => [kind.toLowerCase(), kind]),
);
/** Unknown kinds are dropped: a misspelt one means no filter. */
export const kindsOf = (query: Query, name = 'includeItemTypes'): BaseItemKind[] =>
  query.list(name).flatMap((kind) => kindOf.get(kind.toLowerCase()) ?? []);

/** `GET /Items`: what a list holds, in which order, and how much of it. */
export const listItems = (state: ServerState, user: User, query: Query): Page => {
  const { library } = state;
  const kinds = kindsOf(query);
  const ids = query.ids('ids');
  const start = query.number('startIndex') ?? 0;
  const limit = query.number('limit');
  const recursive = query.flag('recursive') ?? false;
  const fields = orderOf(query);

  if (query.has('ids') && ids.length) {
    const found = ids.flatMap((id) => library.get(id) ?? []).filter((item) => comesById(user, item));
    const list = fields.length ? ordered(found, fields, state, user) : found;
    const test = filterOf(state, user, query, false);
    return cut(test ? list.filter(test) : list, start, limit, query);
  }

  // All collections come, wherever they were asked for.
  const parentId = kinds.length === 1 && kinds[0] === 'BoxSet' ? undefined : query.id('parentId');
  if (!recursive && !parentId) return whole(visibleViews(state, user), start);

  const parent = parentId ? (library.get(parentId) ?? refuse(400)) : undefined;
  if (parent && !opens(user, parent))
    refuse(401, { json: `${user.name} is not permitted to access Library ${parent.name}.` });

  const onlySeries = kinds.length === 1 && kinds[0] === 'Series';
  const direct = parent !== undefined && !recursive;
  const inMemory = direct || parent?.entries !== undefined || (onlySeries && asksPlayed(query));
  const scope = scopeOf(state, user, parent, recursive, kinds);
  const test = filterOf(state, user, query, inMemory);
  const matches = (items: readonly Item[]) => (test ? items.filter(test) : items);

  const term = inMemory ? undefined : query.text('searchTerm');
  if (term) return cut(byClosest(matches(scope.items), term), start, limit, query, user);
  // Seasons always stand by number, and a playlist keeps its own order.
  if (direct && (parent.type === 'Series' || (parent.type === 'Playlist' && !fields.length)))
    return cut(matches(scope.items), start, limit, query, user);

  const usable = inMemory && fields.length > 1 ? fields.filter((field) => field.name !== 'random') : fields;
  const order = usable.length
    ? usable
    : [{ name: parent?.type === 'BoxSet' ? 'premieredate' : 'sortname', descending: false }];
  if (!isShared(order))
    return cut(ordered(matches(scope.items), order, state, user), start, limit, query, user);
  // Big lists are put in order once and then only filtered.
  const key = `${scope.key} ${order.map((field) => `${field.name}${field.descending ? '-' : ''}`).join()}`;
  const sorted = kept(state, key, () => ordered(scope.items, order, state, user));
  return cut(matches(sorted), start, limit, query, user);
};

/** Lists in order, kept until the library changes. */
const keptLists = new WeakMap<object, { version: number; lists: Map<string, Item[]> }>();
const kept = (state: ServerState, key: string, make: () => Item[]): Item[] => {
  let entry = keptLists.get(state.library);
  if (!entry || entry.version !== state.library.version) {
    entry = { version: state.library.version, lists: new Map() };
    keptLists.set(state.library, entry);
  }
  const known = entry.lists.get(key);
  if (known) return known;
  const list = make();
  entry.lists.set(key, list);
  return list;
};

/** The items that a list chooses from, before its filters. */
const scopeOf = (
  state: ServerState,
  user: User,
  parent: Item | undefined,
  recursive: boolean,
  kinds: readonly BaseItemKind[],
): { key: string; items: Item[] } => {
  const { library } = state;
  const folders = user.policy.EnableAllFolders ? 'all' : (user.policy.EnabledFolders ?? []).join();
  const key = `${parent?.id ?? 'root'} ${recursive} ${kinds.join()} ${folders} ${limitsOf(user)}`;
  const make = () => {
    if (parent && (!recursive || parent.type !== 'CollectionFolder')) {
      const members = recursive ? library.below(parent.id) : library.children(parent.id);
      return members.filter((item) => (!kinds.length || kinds.includes(item.type)) && inReach(user, item));
    }
    const all = kinds.length ? kinds.flatMap((kind) => library.ofKind(kind)) : [...library.items.values()];
    return all.filter(
      (item) =>
        item.type !== 'CollectionFolder' &&
        // Trailers, extras and further parts lie beside their film.
        !item.ownerId &&
        (kinds.length > 0 || item.parentId !== undefined) &&
        (!parent || item.libraryId === parent.id) &&
        inReach(user, item),
    );
  };
  return { key, items: kept(state, `scope ${key}`, make) };
};

const asksPlayed = (query: Query) =>
  query.flag('isPlayed') !== undefined || query.list('filters').some((name) => /^is(un)?played$/i.test(name));

/** One test for all filters of a request. Lists made in memory ignore some of them. */
const filterOf = (
  state: ServerState,
  user: User,
  query: Query,
  inMemory: boolean,
): ((item: Item) => boolean) | undefined => {
  const { library, userData } = state;
  const tests: ((item: Item) => boolean)[] = [];
  const kinds = kindsOf(query);
  const data = (item: Item) => userData.of(user.id, item.id);

  const filters = new Set(query.list('filters').map((name) => name.toLowerCase()));
  const flag = (filter: string, opposite: string, parameter: string) =>
    filters.has(filter) ? true : filters.has(opposite) ? false : query.flag(parameter);
  const played = flag('isplayed', 'isunplayed', 'isPlayed');
  if (played !== undefined) {
    const throughEpisodes = kinds.length === 1 && kinds[0] === 'Series';
    tests.push((item) =>
      throughEpisodes
        ? library.playable(item).every((episode) => data(episode).played) === played
        : data(item).played === played,
    );
  }
  const favorite =
    filters.has('isfavorite') || filters.has('isfavoriteorlikes') ? true : query.flag('isFavorite');
  if (favorite !== undefined) tests.push((item) => data(item).favorite === favorite);
  if (filters.has('isresumable')) tests.push((item) => data(item).position > 0);
  if (filters.has('likes') || filters.has('dislikes')) tests.push(() => false);
  const folder = flag('isfolder', 'isnotfolder', 'isFolder');
  if (folder !== undefined) tests.push((item) => item.folder === folder);

  const excluded = kinds.length ? [] : kindsOf(query, 'excludeItemTypes');
  if (excluded.length) tests.push((item) => !excluded.includes(item.type));
  const media = query.list('mediaTypes').map((type) => type.toLowerCase());
  if (media.length) tests.push((item) => media.includes(item.mediaType.toLowerCase()));
  if (query.flag('isMissing') === false) tests.push((item) => !item.missing);

  const anyOf = (wanted: string[], values: (item: Item) => readonly string[] | undefined) => {
    const set = new Set(wanted.map(plain));
    if (set.size) tests.push((item) => values(item)?.some((value) => set.has(plain(value))) ?? false);
  };
  anyOf(query.list('genres', '|'), (item) => item.genres);
  anyOf(query.list('tags', '|'), (item) => item.tags);
  anyOf(query.list('studios', '|'), (item) => item.studios);
  anyOf(query.list('officialRatings', '|'), (item) => (item.rated ? [item.rated] : []));
  // Ids of genres, people and artists match by the name behind them.
  const named = (parameter: string, values: (item: Item) => readonly string[] | undefined) => {
    if (query.has(parameter))
      anyOf(
        query.ids(parameter).flatMap((id) => library.get(id)?.name ?? 'unknown'),
        values,
      );
  };
  named('genreIds', (item) => item.genres);
  named('studioIds', (item) => item.studios);
  const years = new Set(query.list('years').map(Number));
  if (years.size) tests.push((item) => item.year !== undefined && years.has(item.year));

  if (!inMemory) {
    named('personIds', (item) => item.credits?.map((credit) => credit.name));
    named('artistIds', (item) => [...(item.artists ?? []), item.albumArtist ?? '']);
    named('albumArtistIds', (item) => (item.albumArtist ? [item.albumArtist] : []));
    named('contributingArtistIds', (item) =>
      (item.type === 'MusicAlbum'
        ? [...new Set(library.children(item.id).flatMap((song) => song.artists ?? []))]
        : item.artists
      )?.filter((artist) => artist !== item.albumArtist),
    );
    const albums = query.ids('albumIds');
    if (albums.length) tests.push((item) => albums.includes(item.albumId ?? ''));
    const term = query.text('searchTerm');
    if (term) {
      tests.push(
        (item) =>
          holds(item.name, term) || (item.originalTitle?.toLowerCase().includes(term.toLowerCase()) ?? false),
      );
    }
  }
  return tests.length ? (item) => tests.every((test) => test(item)) : undefined;
};

/** A search puts the exact name first, then a first word, then a beginning, then the rest. */
const byClosest = (items: readonly Item[], term: string): Item[] => {
  const wanted = plain(term);
  const rank = (item: Item) => {
    const name = plain(item.name);
    return name === wanted ? 0 : name.startsWith(`${wanted} `) ? 1 : name.startsWith(wanted) ? 2 : 3;
  };
  return items
    .map((item) => ({ item, rank: rank(item) }))
    .sort((a, b) => a.rank - b.rank || (a.item.sortName < b.item.sortName ? -1 : 1))
    .map((row) => row.item);
};

const whole = (items: Item[], start: number): Page => ({ items, total: items.length, start });

/** Cuts a page, and only then takes out what the user may not see: a page can be short. */
export const cut = (
  items: readonly Item[],
  start: number,
  limit: number | undefined,
  query: Query,
  user?: User,
): Page => {
  const page = items.slice(start, limit === undefined ? undefined : start + limit);
  const counted = query.flag('enableTotalRecordCount') ?? true;
  return {
    items: user ? page.filter((item) => sees(user, item)) : page,
    total: counted ? items.length : page.length,
    start,
  };
};

/** The user's libraries in his own order; the playlists' one only while he can see a playlist. */
export const visibleViews = (state: ServerState, user: User, includeHidden = false): Item[] => {
  const { library } = state;
  const order = user.configuration.OrderedViews ?? [];
  const hidden = user.configuration.MyMediaExcludes ?? [];
  const place = (view: Item) => (order.includes(view.id) ? order.indexOf(view.id) : order.length);
  return library
    .ofKind('CollectionFolder')
    .filter((view) => sees(user, view) && (includeHidden || !hidden.includes(view.id)))
    .filter((view) => state.admin.libraries.isShown(view))
    .filter(
      (view) =>
        view.collectionType !== 'playlists' || library.children(view.id).some((list) => sees(user, list)),
    )
    .sort((a, b) => place(a) - place(b) || (a.sortName < b.sortName ? -1 : 1));
};
