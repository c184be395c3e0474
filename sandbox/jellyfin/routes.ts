import type { Hono, MiddlewareHandler } from 'hono';
import type { Call, Env } from './request';

type Handler = (c: Call) => Response | Promise<Response>;

/** The server takes its paths in any letter case; requests arrive here in lower case. */
const lower = (path: string) =>
  path.replace(/[^/]+/g, (part) =>
    part.includes(':') ? part.replace(/^[^:]*/, (text) => text.toLowerCase()) : part.toLowerCase(),
  );

export class Routes {
  /** Stands before each route that is registered from then on. */
  guard: MiddlewareHandler<Env> = (_, next) => next();

  constructor(readonly app: Hono<Env>) {}

  get(path: string, handler: Handler) {
    this.app.get(lower(path), this.guard, handler);
  }
  post(path: string, handler: Handler) {
    this.app.post(lower(path), this.guard, handler);
  }
  delete(path: string, handler: Handler) {
    this.app.delete(lower(path), this.guard, handler);
  }
}

export const pathOf = (url: string) =>
  new URL(url).pathname.replace(/^\/(emby|mediabrowser)(?=\/)/i, '').toLowerCase();
