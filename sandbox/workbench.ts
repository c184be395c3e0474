import type { HttpBindings } from '@hono/node-server';
import type { Context, Hono, MiddlewareHandler } from 'hono';
import { identifyCall } from './jellyfin/authorization';

export type LoggedRequest = {
  method: string;
  path: string;
  query: Record<string, string | string[]>;
  /** 0 while it is under way, and for a dropped one. */
  status: number;
  at: number;
  token: string | null;
  /** Where a server logs requests whole. */
  headers?: Record<string, string>;
  body?: string;
};

export type Fault = {
  method?: string;
  /** A regular expression for the path. */
  path: string;
  status?: number;
  delayMs?: number;
  /** Closes the connection without an answer. */
  drop?: boolean;
  /** A web page answers with status 200, as that of a hotel's network does. */
  html?: boolean;
  /** The request does its work, but only half of the answer arrives. */
  cut?: boolean;
  /** Half of the answer arrives, and then nothing for ever. */
  stall?: boolean;
  /** So much of the answer arrives. It ends there as if that were all; with `drop` the connection breaks. */
  bytes?: number;
  /** Bytes a second, of each answer. */
  speed?: number;
  /** This JSON value is the whole answer. */
  json?: unknown;
  times?: number;
};

/** What a test or a developer does to a server: read its requests, make it fail, start it afresh. */
export class Workbench {
  #log: LoggedRequest[] = [];
  #faults: { fault: Fault; test: RegExp; left: number }[] = [];
  #ahead = 0;

  /** `whole`: with headers and body, to see what was told to whom. */
  constructor(private readonly options: { whole?: boolean } = {}) {}

  /** By the server's clock. */
  now = () => Date.now() + this.#ahead;

  log(method: string, url: string, token: string | undefined, status = 0): LoggedRequest {
    const { pathname, searchParams } = new URL(url);
    const query: LoggedRequest['query'] = {};
    for (const name of new Set(searchParams.keys())) {
      const values = searchParams.getAll(name);
      query[name] = values.length === 1 ? (values[0] ?? '') : values;
    }
    const entry = { method, path: pathname, query, status, at: Date.now(), token: token ?? null };
    this.#log.push(entry);
    return entry;
  }

  #faultFor(method: string, path: string): Fault | undefined {
    const hit = this.#faults.find(
      ({ fault, test, left }) =>
        left > 0 && (!fault.method || fault.method.toUpperCase() === method) && test.test(path),
    );
    if (hit) hit.left--;
    return hit?.fault;
  }

  watch: MiddlewareHandler = async (c, next) => {
    const { method } = c.req;
    if (method === 'OPTIONS' || c.req.path.startsWith('/sandbox/')) return next();
    const entry = this.log(method, c.req.url, identifyCall(c).token);
    if (this.options.whole) {
      entry.headers = c.req.header();
      if (method !== 'GET') entry.body = await c.req.text();
    }
    const fault = this.#faultFor(method, entry.path);
    if (fault?.delayMs) await new Promise((resolve) => setTimeout(resolve, fault.delayMs));
    if (fault?.drop && !fault.bytes) return drop(c);
    if (fault?.html) return c.html('<!doctype html><title>Welcome</title><p>Enter your room number.');
    if (fault && 'json' in fault) return c.json(fault.json as object);
    if (fault?.status) {
      entry.status = fault.status;
      return c.body(null, fault.status as 500);
    }
    await next();
    entry.status = c.res.status;
    if (fault?.bytes) return shorten(c, fault.bytes, fault.drop ? 'breaks' : 'ends');
    if (fault?.speed) return slowDown(c, fault.speed);
    if (fault?.cut || fault?.stall) shorten(c, await halfOf(c.res), fault.stall ? 'stalls' : 'ends');
  };

  routes(app: Hono, server: { reset?: () => void; advance?: (ms: number) => void } = {}) {
    app.get('/sandbox/requests', (c) => c.json(this.#log));
    app.delete('/sandbox/requests', (c) => {
      this.#log = [];
      return c.body(null, 204);
    });
    app.post('/sandbox/faults', async (c) => {
      const fault = await c.req.json<Fault>();
      try {
        this.#faults.push({
          fault,
          test: new RegExp(fault.path, 'i'),
          left: fault.times ?? Number.POSITIVE_INFINITY,
        });
      } catch {
        return c.json('path must be a regular expression', 400);
      }
      return c.body(null, 204);
    });
    app.delete('/sandbox/faults', (c) => {
      this.#faults = [];
      return c.body(null, 204);
    });
    app.post('/sandbox/reset', (c) => {
      server.reset?.();
      this.#ahead = 0;
      this.#faults = [];
      this.#log = [];
      return c.body(null, 204);
    });
    /** Moves the server's clock on, for codes that expire and players that fall silent. */
    app.post('/sandbox/clock', async (c) => {
      const { advanceMs } = await c.req.json<{ advanceMs: number }>();
      this.#ahead += advanceMs;
      server.advance?.(advanceMs);
      return c.body(null, 204);
    });
  }
}

/** Of a film that is made while it is sent, which may have no end. */
const PART_OF_A_STREAM = 500_000;

/** Half the answer's length in bytes. A film is never read for it. */
async function halfOf(answer: Response): Promise<number> {
  const length = Number(answer.headers.get('Content-Length'));
  if (length) return length / 2;
  const isText = /json|text|xml|mpegurl/i.test(answer.headers.get('Content-Type') ?? '');
  return isText ? (await answer.clone().arrayBuffer()).byteLength / 2 : PART_OF_A_STREAM;
}

const drop = (c: Context<{ Bindings: HttpBindings }>) => {
  c.env.incoming.socket.destroy();
  return c.body(null);
};

function shorten(c: Context<{ Bindings: HttpBindings }>, bytes: number, then: 'ends' | 'breaks' | 'stalls') {
  let left = Math.floor(bytes);
  const cut = new TransformStream<Uint8Array, Uint8Array>({
    async transform(piece, controller) {
      controller.enqueue(piece.subarray(0, left));
      left -= piece.length;
      if (left > 0) return;
      if (then === 'ends') controller.terminate();
      // What was sent before must be on its way.
      if (then === 'breaks') setTimeout(() => c.env.incoming.socket.destroy(), 50);
      if (then === 'stalls') await new Promise(() => {});
    },
  });
  const answer = new Response(c.res.body?.pipeThrough(cut), c.res);
  if (then !== 'breaks') answer.headers.delete('Content-Length');
  c.res = answer;
}

function slowDown(c: Context, speed: number): void {
  const slow = new TransformStream<Uint8Array, Uint8Array>({
    async transform(piece, controller) {
      await new Promise((resolve) => setTimeout(resolve, (1000 * piece.length) / speed));
      controller.enqueue(piece);
    },
  });
  c.res = new Response(c.res.body?.pipeThrough(slow), c.res);
}
