import { accountOf, administrator, identify, isAway, signedIn } from '../authorization';
import { done } from '../request';
import type { Routes } from '../routes';
import type { Sessions } from '../sessions';
import type { ServerState } from '../state';
import { publicInfo } from '../system';

/** Shuts the server to new and old connections, and opens it again. */
export type Doors = { close: () => void; open: () => Promise<void> };

/** In milliseconds: how long nobody answers, then only the starting page, nobody once more, then a server that loads. */
const CLOSED = 700;
const STARTING = 1000;
const BETWEEN = 300;
const LOADING = 1500;
/** After a shutdown somebody presses the server's button. */
const OFF = 30_000;

/** Answered without a token, and so told that the server loads; other paths ask for the token first. */
const OPEN =
  /^\/(system\/info\/public|quickconnect|users\/(public|authenticate)|userimage|items\/[^/]+\/images|videos|audio)/;

const notYet = (text: string, headers: Record<string, string>) =>
  new Response(text, { status: 503, headers: { 'Content-Type': 'text/html', ...headers } });

const smallLetters = (record: object) =>
  Object.fromEntries(
    Object.entries(record).map(([name, value]) => [name.charAt(0).toLowerCase() + name.slice(1), value]),
  );

/** Restart and shutdown, with all that others see of them; the process itself lives on. */
export class Power {
  #phase: 'on' | 'starting' | 'loading' = 'on';
  #timer?: NodeJS.Timeout;

  constructor(
    readonly state: ServerState,
    readonly sessions: Sessions,
    readonly doors: Doors,
    /** Loses what no disk keeps. */
    readonly forget: () => void,
  ) {}

  get isOn() {
    return this.#phase === 'on';
  }

  reset() {
    clearTimeout(this.#timer);
    this.#phase = 'on';
  }

  #pause(ms: number) {
    return new Promise<void>((resolve) => {
      clearTimeout(this.#timer);
      // While all doors are shut nothing else keeps the process alive.
      this.#timer = setTimeout(resolve, ms);
    });
  }

  async #stop(message: 'ServerRestarting' | 'ServerShuttingDown', closed: number) {
    await this.#pause(100);
    for (const session of this.sessions.list()) this.sessions.send(session, message, '');
    // Who was there has not left, as far as the log knows.
    this.state.admin.activity.deaf = true;
    this.forget();
    this.state.admin.activity.deaf = false;
    this.state.admin.tasks.abort();
    await this.#pause(20);
    this.doors.close();
    await this.#pause(closed);
    this.#phase = 'starting';
    await this.doors.open();
    await this.#pause(STARTING);
    this.doors.close();
    await this.#pause(BETWEEN);
    this.#phase = 'loading';
    await this.doors.open();
    await this.#pause(LOADING);
    this.#phase = 'on';
    this.state.admin.restartPending = false;
    this.state.admin.tasks.atStart();
  }

  /** At home anybody may restart the server, even without a token. */
  openRoutes(routes: Routes) {
    const guard = signedIn(this.state);
    routes.post('/System/Restart', async (c) => {
      if (isAway(c)) await guard(c, async () => void administrator(c));
      this.#stop('ServerRestarting', CLOSED);
      return done(c);
    });
  }

  routes(routes: Routes) {
    routes.post('/System/Shutdown', (c) => {
      this.#stop('ServerShuttingDown', OFF);
      return done(c);
    });
  }

  /** What a server that isn't ready yet says to everything. */
  answer(request: Request): Response | undefined {
    const path = new URL(request.url).pathname.toLowerCase();
    if (this.isOn || path.startsWith('/sandbox/')) return undefined;
    if (this.#phase === 'starting') return this.#starting(path, new URL(request.url).origin);
    const { token } = identify((name) => request.headers.get(name) ?? undefined, request.url);
    if (path === '/system/ping' || request.method === 'OPTIONS') return undefined;
    return accountOf(this.state, token) || OPEN.test(path)
      ? notYet('Jellyfin Server is loading. Please try again shortly.', {
          'Access-Control-Allow-Origin': '*',
        })
      : undefined;
  }

  #starting(path: string, address: string) {
    if (path !== '/system/info/public')
      return notYet('<!doctype html><html><title>Starting</title><p>The server is starting.</html>', {
        'Retry-After': '005',
      });
    return Response.json(smallLetters({ ...publicInfo(this.state, address), StartupWizardCompleted: false }));
  }
}
