import type { MiddlewareHandler } from 'hono';

/**
 * What a small computer with thousands of titles took for its lists, in milliseconds; the further pages of one take twice
 * as long as the first. What isn't here was quick.
 */
const MEASURED: { path: RegExp; least: number; most: number }[] = [
  { path: /^\/Items\/(Latest|Filters)$/i, least: 180, most: 220 },
  { path: /^\/Items$/i, least: 45, most: 125 },
];

/** A collector's server lets one wait, as a real one does. */
export const atRealPace: MiddlewareHandler = async (c, next) => {
  const measured = MEASURED.find(({ path }) => path.test(c.req.path));
  if (measured) {
    const { least, most } = measured;
    const time = least + Math.random() * (most - least);
    const further = Number(c.req.query('startIndex') ?? 0) > 0;
    await new Promise((resolve) => setTimeout(resolve, further ? 2 * time : time));
  }
  await next();
};
