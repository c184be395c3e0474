import type { MediaType, PlaylistUserPermissions } from '@jellyfin/sdk/lib/generated-client/models';
import { editsPlaylist, isAdministrator, sees } from './access';
import { userOf } from './authorization';
import { itemDto, wantedOf } from './dto';
import { md5, randomId, readId } from './ids';
import type { Item, User } from './model';
import { sortNameOf } from './names';
import { answer, type Call, done, pathId, queryOf, readBody, refuse } from './request';
import type { Routes } from './routes';
import type { Sessions } from './sessions';
import type { ServerState } from './state';

type Sent = {
  Name: string;
  Ids: string[];
  UserId: string;
  MediaType: MediaType;
  IsPublic: boolean;
  Users: PlaylistUserPermissions[];
};
const MEMBERS = ['Name', 'Ids', 'UserId', 'MediaType', 'IsPublic', 'Users'] as const;

export const playlistRoutes = (routes: Routes, state: ServerState, sessions: Sessions) => {
  const visible = (user: User, id: string): Item => {
    const list = state.library.get(id);
    return list?.playlist && sees(user, list) ? list : refuse(404, { json: 'Playlist not found' });
  };
  const editable = (c: Call): Item => {
    const { user } = c.get('caller');
    const list = visible(user, pathId(c));
    return editsPlaylist(user, list) ? list : refuse(403, 'empty');
  };
  const shares = (users: PlaylistUserPermissions[] | undefined) =>
    (users ?? []).flatMap(({ UserId, CanEdit }) => {
      const userId = readId(UserId);
      return userId ? [{ userId, canEdit: CanEdit ?? false }] : [];
    });

  /** Albums, shows and collections are unfolded; an item stands in a list once. */
  const unfold = (user: User, ids: readonly string[], known: readonly string[] = []): string[] => {
    const entries = new Set(known);
    for (const id of ids) {
      const item = state.library.get(id);
      if (!item || !sees(user, item)) continue;
      for (const leaf of state.library.playable(item))
        if (leaf.mediaType === 'Audio' || leaf.mediaType === 'Video') entries.add(leaf.id);
    }
    return [...entries];
  };
  const change = (list: Item, entries: string[]) => {
    list.entries = entries;
    list.runTicks = entries.reduce((sum, id) => sum + (state.library.get(id)?.runTicks ?? 0), 0);
    state.library.touch();
    sessions.libraryChanged('updated', list.id);
  };

  routes.post('/Playlists', async (c) => {
    const { user: caller } = c.get('caller');
    const query = queryOf(c);
    const sent = await readBody<Sent>(c, MEMBERS).catch((error) =>
      query.text('name') ? ({} as Partial<Sent>) : Promise.reject(error),
    );
    const name = sent.Name ?? query.text('name');
    if (!name) return refuse(400);
    const owner = userOf(state, c, readId(sent.UserId) ?? query.id('userId'));
    const ids = (sent.Ids ?? query.list('ids')).flatMap((id) => readId(id) ?? []);
    const entries = unfold(caller, ids);
    const media = sent.MediaType ?? state.library.get(entries[0])?.mediaType ?? 'Audio';
    const view = state.library.ofKind('CollectionFolder').find((one) => one.collectionType === 'playlists');
    const list = state.library.add({
      id: md5(`playlist ${randomId()}`),
      type: 'Playlist',
      name,
      sortName: sortNameOf(name),
      mediaType: media,
      folder: true,
      added: state.now(),
      parentId: view?.id,
      libraryId: view?.id,
      entries: [],
      playlist: { ownerId: owner.id, open: sent.IsPublic ?? true, shares: shares(sent.Users) },
    });
    change(list, entries);
    sessions.libraryChanged('added', list.id);
    return answer(c, { Id: list.id });
  });

  routes.get('/Playlists/:id', (c) => {
    const { playlist } = visible(c.get('caller').user, pathId(c));
    return answer(c, {
      OpenAccess: playlist?.open ?? false,
      Shares: playlist?.shares.map((share) => ({ UserId: share.userId, CanEdit: share.canEdit })) ?? [],
      ItemIds: state.library.get(pathId(c))?.entries ?? [],
    });
  });

  /** Of himself everybody may ask; only editors may ask of others. */
  routes.get('/Playlists/:id/Users/:user', (c) => {
    const { user: caller } = c.get('caller');
    const list = visible(caller, pathId(c));
    const asked = readId(c.req.param('user'));
    if (list.playlist?.ownerId === caller.id) return answer(c, { UserId: caller.id, CanEdit: true });
    if (asked !== caller.id && !editsPlaylist(caller, list)) return refuse(403, 'empty');
    const share = list.playlist?.shares.find(({ userId }) => userId === asked);
    if (!share) return refuse(404, { json: 'User permissions not found' });
    return answer(c, { UserId: share.userId, CanEdit: share.canEdit });
  });

  routes.post('/Playlists/:id', async (c) => {
    const list = editable(c);
    const sent = await readBody<Sent>(c, MEMBERS);
    if (sent.Name !== undefined) {
      list.name = sent.Name;
      list.sortName = sortNameOf(sent.Name);
    }
    if (list.playlist) {
      if (sent.IsPublic !== undefined) list.playlist.open = sent.IsPublic;
      if (sent.Users) list.playlist.shares = shares(sent.Users);
    }
    const ids = sent.Ids?.flatMap((id) => readId(id) ?? []);
    change(list, ids ? unfold(c.get('caller').user, ids) : (list.entries ?? []));
    return done(c);
  });

  routes.get('/Playlists/:id/Items', (c) => {
    const query = queryOf(c);
    const user = state.user(query.id('userId')) ?? c.get('caller').user;
    const list = visible(user, pathId(c));
    const all = state.library.children(list.id).filter((entry) => sees(user, entry));
    const start = query.number('startIndex') ?? 0;
    const limit = query.number('limit');
    const wanted = wantedOf(query);
    return answer(c, {
      Items: all
        .slice(start, limit === undefined ? undefined : start + limit)
        .map((entry) => ({ ...itemDto(state, user, entry, wanted), PlaylistItemId: entry.id })),
      TotalRecordCount: all.length,
      StartIndex: start,
    });
  });
  routes.post('/Playlists/:id/Items', (c) => {
    const list = editable(c);
    change(list, unfold(c.get('caller').user, queryOf(c).ids('ids'), list.entries));
    return done(c);
  });
  /** Entry ids are compared as text: only plain lower-case ones match. */
  routes.delete('/Playlists/:id/Items', (c) => {
    const list = editable(c);
    const gone = new Set(queryOf(c).list('entryIds'));
    change(
      list,
      (list.entries ?? []).filter((id) => !gone.has(id) && state.library.get(id)),
    );
    return done(c);
  });
  routes.post('/Playlists/:id/Items/:entry/Move/:index', (c) => {
    const list = editable(c);
    const { user } = c.get('caller');
    const entries = [...(list.entries ?? [])];
    const from = entries.indexOf(c.req.param('entry') ?? '');
    const to = Number(c.req.param('index'));
    if (!Number.isInteger(to)) refuse(400);
    if (from < 0) return done(c);
    // The position counts among the entries that the user sees.
    const seen = entries.filter((id) => {
      const item = state.library.get(id);
      return item && sees(user, item);
    });
    if (to < 0 || to >= seen.length) refuse(500);
    const [moved] = entries.splice(from, 1);
    const rest = seen.filter((id) => id !== moved);
    const before = rest[to];
    entries.splice(before === undefined ? entries.length : entries.indexOf(before), 0, moved ?? '');
    change(list, entries);
    return done(c);
  });
};

export const collectionRoutes = (routes: Routes, state: ServerState, sessions: Sessions) => {
  routes.post('/Collections', (c) => {
    const { user } = c.get('caller');
    if (!isAdministrator(user) && !user.policy.EnableCollectionManagement) refuse(403, 'empty');
    const query = queryOf(c);
    const name = query.text('name') ?? refuse(400);
    const view = state.library.ofKind('CollectionFolder').find((one) => one.collectionType === 'boxsets');
    const box = state.library.add({
      id: md5(`collection ${randomId()}`),
      type: 'BoxSet',
      name,
      sortName: sortNameOf(name),
      mediaType: 'Unknown',
      folder: true,
      added: state.now(),
      parentId: view?.id,
      libraryId: view?.id,
      entries: query.ids('ids').filter((id) => state.library.get(id)),
    });
    sessions.libraryChanged('added', box.id);
    return answer(c, { Id: box.id });
  });
};
