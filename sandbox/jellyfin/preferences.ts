import { userOf } from './authorization';
import { dashed, md5, readId } from './ids';
import { answer, type Call, done, queryOf, refuse } from './request';
import type { Routes } from './routes';
import type { ServerState } from './state';

const FIRST = {
  chromecastVersion: 'stable',
  skipForwardLength: '30000',
  skipBackLength: '10000',
  enableNextVideoInfoOverlay: 'False',
  tvhome: null,
  dashboardTheme: null,
};

/** Small records that clients keep with a user. The last writer wins, and what he leaves out is gone. */
export const preferenceRoutes = (routes: Routes, state: ServerState) => {
  const placeOf = (c: Call) => {
    const query = queryOf(c);
    const user = userOf(state, c, query.id('userId'));
    const client = query.text('client') ?? refuse(400);
    // The id may be any text, in its own letter case.
    const text = decodeURIComponent(new URL(c.req.url).pathname.split('/').pop() ?? '');
    const id = dashed(readId(text) ?? md5(text));
    return { key: `${user.id} ${client} ${id}`, id, client };
  };

  routes.get('/DisplayPreferences/:id', (c) => {
    const { key, id, client } = placeOf(c);
    const record = state.preferences.get(key) ?? {
      Id: id,
      SortBy: 'SortName',
      RememberIndexing: false,
      PrimaryImageHeight: 250,
      PrimaryImageWidth: 250,
      CustomPrefs: FIRST,
      ScrollDirection: 'Horizontal',
      ShowBackdrop: true,
      RememberSorting: false,
      SortOrder: 'Ascending',
      ShowSidebar: false,
      Client: client,
    };
    state.preferences.set(key, record);
    return answer(c, record);
  });

  routes.post('/DisplayPreferences/:id', async (c) => {
    const { key, id, client } = placeOf(c);
    const body = await c.req.json().catch(() => refuse(400));
    const custom: Record<string, string | null> = { ...FIRST, enableNextVideoInfoOverlay: 'True' };
    for (const [name, value] of Object.entries(body.CustomPrefs ?? {})) {
      if (typeof value === 'object' && value !== null) refuse(400);
      if (/^homesection(?!\d+$)/i.test(name)) refuse(500);
      if (/^landing-/i.test(name)) continue;
      custom[name] =
        value === null ? null : typeof value === 'boolean' ? (value ? 'True' : 'False') : String(value);
    }
    const record = { ...body, Id: id, Client: client };
    // Whoever reads between the two steps finds none of the clients' texts.
    state.preferences.set(key, { ...record, CustomPrefs: FIRST });
    await new Promise((resolve) => setImmediate(resolve));
    state.preferences.set(key, { ...record, CustomPrefs: custom });
    return done(c);
  });
};
