import { inReach } from './access';
import { withinLimits } from './admin/ratings';
import { userOf } from './authorization';
import { findItem } from './items';
import type { Item, User } from './model';
import { answerPage, pageOf } from './pages';
import { type Call, pathId, queryOf, refuse } from './request';
import type { Routes } from './routes';
import type { ServerState } from './state';

export const showRoutes = (routes: Routes, state: ServerState) => {
  const seriesOf = (c: Call, user: User): Item => {
    const item = findItem(state, user, pathId(c));
    return item.type === 'Series' ? item : refuse(404, 'problem');
  };

  routes.get('/Shows/:id/Seasons', (c) => {
    const query = queryOf(c);
    const user = userOf(state, c, query.id('userId'));
    const special = query.flag('isSpecialSeason');
    const seasons = state.library
      .children(seriesOf(c, user).id)
      .filter((season) => special === undefined || (season.index === 0) === special)
      .filter((season) => inReach(user, season));
    return answerPage(c, state, user, pageOf(seasons));
  });

  /** By season, so the specials come first. */
  routes.get('/Shows/:id/Episodes', (c) => {
    const query = queryOf(c);
    const user = userOf(state, c, query.id('userId'));
    const seasonId = query.id('seasonId');
    const number = query.number('season');
    let episodes: readonly Item[];
    // With a season the series in the path is not looked at.
    if (seasonId) episodes = state.library.children((state.library.get(seasonId) ?? refuse(404)).id);
    else {
      const series = state.library.get(pathId(c));
      if (series?.type !== 'Series') return refuse(404, { json: 'Series not found' });
      const all = state.library.below(series.id).filter((item) => item.type === 'Episode');
      episodes = number === undefined ? all : all.filter((episode) => episode.parentIndex === number);
    }
    // Of a show that isn't for the user's age there are none; which library it is in isn't looked at.
    episodes = episodes.filter((episode) => withinLimits(user, episode, true));
    const missing =
      query.flag('isMissing') ?? (user.configuration.DisplayMissingEpisodes ? undefined : false);
    if (missing !== undefined)
      episodes = episodes.filter((episode) => (episode.missing ?? false) === missing);

    const from = query.id('startItemId');
    if (from) {
      const at = episodes.findIndex((episode) => episode.id === from);
      episodes = at < 0 ? [] : episodes.slice(at);
    }
    const beside = query.id('adjacentTo');
    if (beside) {
      const at = episodes.findIndex((episode) => episode.id === beside);
      episodes = at < 0 ? [] : episodes.slice(Math.max(0, at - 1), at + 2);
    }
    const start = query.number('startIndex') ?? 0;
    const limit = query.number('limit');
    const page = episodes.slice(start, limit === undefined ? undefined : start + limit);
    return answerPage(c, state, user, pageOf(page, episodes.length, start));
  });
};
