import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { Hono } from 'hono';
import { cors } from 'hono/cors';
import { Workbench } from '../workbench';
import { addActions } from './actions';
import { addLists } from './lists';
import { driftwood, noticeboard } from './manifests';
import { addMedia } from './media';
import { Memory } from './memory';
import { PANEL, STRANGER } from './panel';

/** Timber, a server of extensions: Driftwood, which uses all there is, and the older Noticeboard. */
export const createExtension = (address: () => string) => {
  const bench = new Workbench({ whole: true });
  const memory = new Memory(bench.now);
  let changes: Record<string, object> = {};

  const app = new Hono();
  app.use(cors());
  app.use(bench.watch as never);
  bench.routes(app, {
    reset: () => {
      memory.clear();
      changes = {};
    },
  });

  // Manifests. The address alone leads to Driftwood.

  const manifestOf = (id: 'driftwood' | 'noticeboard') => {
    const base = `${address()}/${id}`;
    return { ...(id === 'driftwood' ? driftwood(base) : noticeboard(base)), ...changes[id] };
  };
  /** Members that take the place of a manifest's own from now on, as after an update of the extension. */
  app.post('/sandbox/manifest/:id', async (c) => {
    const id = c.req.param('id');
    changes = { ...changes, [id]: { ...changes[id], ...(await c.req.json()) } };
    return c.body(null, 204);
  });
  for (const path of ['/quorvane-extension.json', '/driftwood/quorvane-extension.json'])
    app.get(path, (c) => c.json(manifestOf('driftwood')));
  app.get('/noticeboard/.well-known/quorvane-extension.json', (c) => c.json(manifestOf('noticeboard')));

  const site = new Hono();
  addLists(site, memory);
  addActions(site, memory);
  addMedia(site, memory);
  site.get('/panel', (c) => c.html(PANEL));
  site.get('/stranger', (c) => c.html(STRANGER));

  app.route('/driftwood', site);
  app.route('/noticeboard', site);

  return {
    fetch: app.fetch,
    upgrade: (_request: IncomingMessage, socket: Duplex) => socket.destroy(),
    close: () => {},
  };
};
