import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';

const ENTITIES: Record<string, string> = {
  amp: '&',
  lt: '<',
  gt: '>',
  quot: '"',
  apos: "'",
  nbsp: '\u00a0',
};

const BREAK = /<(?:br|\/p|\/div|\/li)\b[^<>]*>/gi;
const TAG = /<\/?[a-z][^<>]*>/gi;

/** Descriptions of books and of some sources are written for a web page. */
export function plainOverview(text: string): string {
  if (!/[<&]/.test(text)) return text;
  return text
    .replace(BREAK, '\n')
    .replace(TAG, '')
    .replace(/&(\w+);/g, (entity, name) => ENTITIES[name] ?? entity)
    .replace(/&#(\d{1,6});/g, (_, code) => String.fromCodePoint(Number(code)))
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}

export const withPlainOverview = <T extends BaseItemDto>(item: T): T =>
  item.Overview ? { ...item, Overview: plainOverview(item.Overview) } : item;
