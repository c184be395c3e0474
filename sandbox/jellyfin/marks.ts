import { userOf } from './authorization';
import { findItem } from './items';
import type { Item, User, UserData } from './model';
import { answer, type Call, pathId, queryOf, readBody, refuse } from './request';
import type { Routes } from './routes';
import type { Sessions } from './sessions';
import type { ServerState } from './state';
import { userDataDto } from './userData';

type Sent = {
  PlaybackPositionTicks: number;
  PlayCount: number;
  IsFavorite: boolean;
  Played: boolean;
  LastPlayedDate: string;
};

/** Favourites, played marks and user data written as sent. */
export const markRoutes = (routes: Routes, state: ServerState, sessions: Sessions) => {
  const reply = (c: Call, user: User, item: Item) =>
    answer(c, userDataDto(state.userData, state.library, user, item));

  const favorite = (on: boolean) => (c: Call) => {
    const user = userOf(state, c, c.req.param('user') ? pathId(c, 'user') : queryOf(c).id('userId'));
    const item = findItem(state, user, pathId(c));
    state.userData.change(user.id, item.id, { favorite: on });
    sessions.userDataChanged(user, [item]);
    return reply(c, user, item);
  };
  for (const path of ['/UserFavoriteItems/:id', '/Users/:user/FavoriteItems/:id']) {
    routes.post(path, favorite(true));
    routes.delete(path, favorite(false));
  }

  /** On a folder the mark goes to everything playable below, and none to the folder itself. */
  const played = (on: boolean) => (c: Call) => {
    const { client } = c.get('caller');
    const query = queryOf(c);
    const user = userOf(state, c, c.req.param('user') ? pathId(c, 'user') : query.id('userId'));
    const item = findItem(state, user, pathId(c));
    const date = query.date('datePlayed');
    const leaves = state.library.playable(item);
    for (const leaf of leaves) {
      const known = state.userData.of(user.id, leaf.id);
      const change: Partial<UserData> = on
        ? {
            played: true,
            position: 0,
            playCount: date ? known.playCount + 1 : Math.max(1, known.playCount),
            lastPlayed: date ?? known.lastPlayed ?? state.now(),
          }
        : { played: false, position: 0, playCount: 0, lastPlayed: undefined };
      state.userData.change(user.id, leaf.id, change);
    }
    sessions.renew(client, user.id);
    sessions.userDataChanged(user, leaves.length ? leaves : [item]);
    return reply(c, user, item);
  };
  for (const path of ['/UserPlayedItems/:id', '/Users/:user/PlayedItems/:id']) {
    routes.post(path, played(true));
    routes.delete(path, played(false));
  }

  const itemOf = (c: Call) => {
    const user = userOf(state, c, queryOf(c).id('userId'));
    return { user, item: findItem(state, user, pathId(c)) };
  };
  routes.get('/UserItems/:id/UserData', (c) => {
    const { user, item } = itemOf(c);
    return reply(c, user, item);
  });
  /** Stored as it comes: no rule about shares, no look at which date is newer. */
  routes.post('/UserItems/:id/UserData', async (c) => {
    const { user, item } = itemOf(c);
    if (!user.policy.EnableUserPreferenceAccess) refuse(403);
    const sent = await readBody<Sent>(c, [
      'PlaybackPositionTicks',
      'PlayCount',
      'IsFavorite',
      'Played',
      'LastPlayedDate',
    ]);
    const known = state.userData.of(user.id, item.id);
    const date = sent.LastPlayedDate === undefined ? Number.NaN : Date.parse(sent.LastPlayedDate);
    state.userData.change(user.id, item.id, {
      position: sent.PlaybackPositionTicks ?? known.position,
      playCount: sent.PlayCount ?? known.playCount,
      favorite: sent.IsFavorite ?? known.favorite,
      played: sent.Played ?? known.played,
      lastPlayed: Number.isNaN(date) ? known.lastPlayed : date,
    });
    sessions.userDataChanged(user, [item]);
    return reply(c, user, item);
  });
};
