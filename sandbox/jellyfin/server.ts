import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { Hono } from 'hono';
import { compress } from 'hono/compress';
import { cors } from 'hono/cors';
import { Workbench } from '../workbench';
import { accountRoutes, publicAccountRoutes } from './accounts';
import { type Doors, Power } from './admin/power';
import { identify, signedIn } from './authorization';
import { Encodings } from './encodings';
import { hlsRoutes } from './hls';
import { homeRoutes } from './home';
import { imageRoutes, trickplayRoutes } from './images';
import { itemRoutes } from './items';
import { markRoutes } from './marks';
import { musicRoutes } from './music';
import { atRealPace } from './pace';
import { playbackInfoRoutes } from './playbackInfo';
import { collectionRoutes, playlistRoutes } from './playlists';
import { preferenceRoutes } from './preferences';
import { QuickConnect } from './quickConnect';
import { remoteRoutes } from './remote';
import { reportRoutes } from './reports';
import { type Env, Refusal, refuse } from './request';
import { pathOf, Routes } from './routes';
import { Sessions } from './sessions';
import { showRoutes } from './shows';
import { createSocket } from './socket';
import { type ServerOptions, ServerState } from './state';
import { openStreamRoutes, streamRoutes } from './streams';
import { publicSystemRoutes } from './system';
import { Groups } from './together/groups';
import { groupRoutes } from './together/routes';

/** The web server's limit for the first line of a request; some 200 ids fill it. */
const LONGEST_ADDRESS = 8192;

const INVALID = {
  type: 'https://tools.ietf.org/html/rfc9110#section-15.5.1',
  title: 'One or more validation errors occurred.',
  status: 400,
};
const UNSUPPORTED = {
  type: 'https://tools.ietf.org/html/rfc9110#section-15.5.16',
  title: 'Unsupported Media Type',
  status: 415,
};
const NOT_FOUND = {
  type: 'https://tools.ietf.org/html/rfc9110#section-15.5.5',
  title: 'Not Found',
  status: 404,
};

export type JellyfinServer = {
  fetch: (request: Request, env?: object) => Response | Promise<Response>;
  upgrade: (request: IncomingMessage, socket: Duplex, head: Buffer) => void;
  close: () => void;
};

/** One Jellyfin server: its memory, its routes and its socket. */
export const createJellyfin = (
  options: ServerOptions,
  address: () => string,
  doors: Doors,
): JellyfinServer => {
  const state = new ServerState(options);
  const sessions = new Sessions(state);
  const quickConnect = new QuickConnect(state, sessions);
  const encodings = new Encodings(() => state.now());
  const groups = new Groups(sessions);
  const socket = createSocket(state, sessions);
  const bench = new Workbench();
  const forget = () => {
    sessions.reset();
    quickConnect.reset();
    encodings.reset();
  };
  const power = new Power(state, sessions, doors, forget);

  const app = new Hono<Env>({ getPath: (request) => pathOf(request.url) });
  app.use(cors());
  app.use(compress());
  app.use(bench.watch);
  if (options.size === 'large') app.use(atRealPace);
  app.use(async (c, next) => {
    await next();
    c.header('Date', new Date(state.now()).toUTCString());
  });
  app.use((c, next) => (c.req.url.length > LONGEST_ADDRESS ? refuse(414, 'empty') : next()));
  bench.routes(app as unknown as Hono, {
    reset: () => {
      power.reset();
      forget();
      state.reset();
      groups.reset();
    },
    advance: (ms) => {
      state.clockOffset += ms;
      sessions.sweep();
    },
  });

  const routes = new Routes(app);
  const systemRoutes = publicSystemRoutes(routes, state, address);
  power.openRoutes(routes);
  publicAccountRoutes(routes, state, sessions);
  quickConnect.publicRoutes(routes);
  imageRoutes(routes, state);
  openStreamRoutes(routes, state);
  groupRoutes(new Routes(app), state, sessions, groups);

  // Of paths that nobody serves the server tells without a token, too.
  routes.guard = signedIn(state);
  systemRoutes(routes);
  quickConnect.routes(routes);
  homeRoutes(routes, state, sessions);
  itemRoutes(routes, state, sessions);
  showRoutes(routes, state);
  musicRoutes(routes, state);
  markRoutes(routes, state, sessions);
  playlistRoutes(routes, state, sessions);
  collectionRoutes(routes, state, sessions);
  preferenceRoutes(routes, state);
  reportRoutes(routes, state, sessions, encodings);
  playbackInfoRoutes(routes, state, sessions);
  streamRoutes(routes, state);
  hlsRoutes(routes, state, encodings, sessions);
  trickplayRoutes(routes, state);
  remoteRoutes(routes, state, sessions);
  accountRoutes(routes, state, sessions);
  state.admin.routes(routes, sessions, power);

  app.notFound((c) => c.body(null, 404));
  app.onError((error, c) => {
    if (!(error instanceof Refusal)) {
      console.error(`${c.req.method} ${c.req.path}`, error);
      return c.text('Error processing request.', 500);
    }
    const { status, body } = error;
    if (status === 415) return c.json(UNSUPPORTED, status);
    if (body === 'empty') return c.body(null, status);
    if (body === 'problem') return c.json(NOT_FOUND, status);
    if (body === 'invalid') return c.json({ ...INVALID, errors: error.errors }, status);
    if (body !== 'text') return c.json(body.json, status);
    state.admin.logs.refused(c.req.method, c.req.path);
    return c.text('Error processing request.', status);
  });

  return {
    fetch: (request, env) => power.answer(request) ?? app.fetch(request, env),
    upgrade: (request, duplex, head) => {
      if (!power.isOn)
        return void duplex.end('HTTP/1.1 503 Service Unavailable\r\nConnection: close\r\n\r\n');
      const url = new URL(request.url ?? '/', address()).href;
      const { token } = identify((name) => request.headers[name.toLowerCase()] as string | undefined, url);
      bench.log('GET', url, token, socket.upgrade(request, duplex, head));
    },
    close: () => {
      power.reset();
      sessions.close();
      socket.close();
    },
  };
};
