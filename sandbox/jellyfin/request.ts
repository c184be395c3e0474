import type { Context } from 'hono';
import { readId } from './ids';
import type { Client, Token, User } from './model';

export type Caller = { user: User; token: Token; client: Client };
export type Env = { Variables: { caller: Caller; client: Partial<Client> } };
export type Call = Context<Env>;

/**
 * Ends a call with a status; the body is the server's one fixed text, a record of the problem ("invalid": of values that
 * can't be read), a JSON text, or nothing.
 */
export class Refusal extends Error {
  constructor(
    readonly status: 400 | 401 | 403 | 404 | 405 | 414 | 415 | 500 | 503,
    readonly body: 'text' | 'problem' | 'invalid' | 'empty' | { json: string } = 'text',
    /** By the names of the values that can't be read. */
    readonly errors?: Record<string, string[]>,
  ) {
    super(`refused with ${status}`);
  }
}
export const refuse = (status: Refusal['status'], body?: Refusal['body']): never => {
  throw new Refusal(status, body);
};

/** A value in the address that can't be read. */
export const unreadable = (name: string, text: string): never => {
  throw new Refusal(400, 'invalid', { [name]: [`The value '${text}' is not valid.`] });
};

/** Query parameters as the server reads them: names in any letter case, lists repeated or with commas. */
export class Query {
  #values = new Map<string, string[]>();

  constructor(url: string) {
    for (const [name, value] of new URL(url).searchParams) {
      const key = name.toLowerCase();
      const known = this.#values.get(key);
      if (known) known.push(value);
      else this.#values.set(key, [value]);
    }
  }

  text(name: string): string | undefined {
    return this.#values.get(name.toLowerCase())?.[0] || undefined;
  }

  /** Repeated values are not split; a single one is, at commas (or at the given mark). */
  list(name: string, mark = ','): string[] {
    const values = this.#values.get(name.toLowerCase()) ?? [];
    return (values.length === 1 ? (values[0]?.split(mark) ?? []) : values)
      .map((value) => value.trim())
      .filter(Boolean);
  }

  ids(name: string): string[] {
    return this.list(name).flatMap((text) => readId(text) ?? []);
  }

  id(name: string): string | undefined {
    const text = this.text(name);
    return text === undefined ? undefined : (readId(text) ?? unreadable(name, text));
  }

  number(name: string): number | undefined {
    const text = this.text(name);
    if (text === undefined) return undefined;
    return /^-?\d+$/.test(text) ? Number(text) : unreadable(name, text);
  }

  flag(name: string): boolean | undefined {
    const text = this.text(name)?.toLowerCase();
    if (text === undefined) return undefined;
    return text === 'true' ? true : text === 'false' ? false : unreadable(name, text);
  }

  /** In milliseconds. */
  date(name: string): number | undefined {
    const text = this.text(name);
    if (text === undefined) return undefined;
    const date = Date.parse(text);
    return Number.isNaN(date) ? unreadable(name, text) : date;
  }

  has(name: string) {
    return this.#values.has(name.toLowerCase());
  }
}

export const queryOf = (c: Call) => new Query(c.req.url);

/** A path parameter that must be an id; anything else is a bad request. */
export const pathId = (c: Call, name = 'id'): string => {
  const text = c.req.param(name) ?? '';
  return readId(text) ?? unreadable(/^\/users\//.test(c.req.path) ? 'userId' : 'itemId', text);
};

export const readJson = async (c: Call): Promise<unknown> => {
  if (!/json/i.test(c.req.header('Content-Type') ?? '')) refuse(415);
  return c.req.json().catch(() => refuse(400, 'invalid'));
};

/** The record in a body, its members named as they came. */
export const readRecord = async <T extends object>(c: Call): Promise<Partial<T>> => {
  const body = await readJson(c);
  return body && typeof body === 'object' && !Array.isArray(body) ? body : refuse(400, 'invalid');
};

/** A record whose members may come in any letter case; `names` gives them their own. */
export const readBody = async <T extends object>(
  c: Call,
  names: readonly (keyof T & string)[],
): Promise<Partial<T>> => {
  const body = await readRecord(c);
  const known = new Map(names.map((name) => [name.toLowerCase(), name]));
  const read: Record<string, unknown> = {};
  for (const [name, value] of Object.entries(body)) {
    const own = known.get(name.toLowerCase());
    if (own && value !== null) read[own] = value;
  }
  return read as Partial<T>;
};

/** Members that hold nothing are left out of an answer; those that hold null stay. */
export const answer = (c: Call, value: object | string | boolean | null) =>
  c.body(JSON.stringify(value), 200, { 'Content-Type': 'application/json; charset=utf-8' });
export const done = (c: Call) => c.body(null, 204);
