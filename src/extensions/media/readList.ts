import type * as z from 'zod/mini';
import { readOr } from '../format/fields';
import { urlOnOrigin } from '../origin';

/** The first elements of a list, without those that are wrong: they count against the limit. */
export const readList = <T extends z.core.$ZodType>(value: unknown, max: number, schema: T): z.output<T>[] =>
  (Array.isArray(value) ? value : [])
    .slice(0, max)
    .flatMap((element: unknown) => readOr(schema, element, []) as z.output<T>);

/** Those with an address on the extension's own origin, as a whole address. */
export const onOrigin = <T extends { url: string }>(baseUrl: string, elements: readonly T[]): T[] =>
  elements.flatMap((element) => {
    const url = urlOnOrigin(baseUrl, element.url);
    return url ? { ...element, url } : [];
  });

/** The first of each kind. */
export function firstOfEach<T>(elements: readonly T[], keyOf: (element: T) => string): T[] {
  const kept = new Map<string, T>();
  for (const element of elements) if (!kept.has(keyOf(element))) kept.set(keyOf(element), element);
  return [...kept.values()];
}

export const isPlaylist = (url: string): boolean => /\.m3u8$/i.test(new URL(url).pathname);
