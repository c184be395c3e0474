import { type Call, queryOf, Refusal, readJson, refuse } from '../request';

/** Refuses a request for what it leaves out. */
export const missing = (...names: string[]): never => {
  const words = (name: string) => [`The ${name.replace(/^.*\./, '')} field is required.`];
  throw new Refusal(400, 'invalid', Object.fromEntries(names.map((name) => [name, words(name)])));
};

/** A text in the query that must be there. */
export const needed = (c: Call, name: string): string => queryOf(c).text(name)?.trim() || missing(name);

export const readList = async <T>(c: Call): Promise<T[]> => {
  const body = await readJson(c);
  return Array.isArray(body) ? body : refuse(400, 'invalid');
};

/**
 * What was sent, in the shape of the defaults: members that are missing take these, unknown ones are dropped, and one of
 * another kind makes the request a bad one.
 */
export const shapedAs = <T extends object>(defaults: T, sent: Partial<T>): T => {
  const known = new Map(Object.entries(sent).map(([name, value]) => [name.toLowerCase(), value]));
  const read = (name: string, fallback: unknown): unknown => {
    const value = known.get(name.toLowerCase());
    if (value === undefined) return fallback;
    // A list that is null is read, and then breaks what works with it.
    if (value === null)
      return fallback === undefined ? undefined : refuse(400, Array.isArray(fallback) ? 'text' : 'invalid');
    const kind = (one: unknown) => (Array.isArray(one) ? 'list' : typeof one);
    if (fallback !== undefined && kind(value) !== kind(fallback)) refuse(400, 'invalid');
    if (typeof value === 'number' && !Number.isInteger(value)) refuse(400, 'invalid');
    return value;
  };
  return Object.fromEntries(Object.entries(defaults).map(([name, value]) => [name, read(name, value)])) as T;
};
