import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { decodeEntities } from '@/basics/entities';

const BREAK = /<(?:br|\/p|\/div|\/li)\b[^<>]*>/gi;
const TAG = /<\/?[a-z][^<>]*>/gi;

/** Descriptions of books and of some sources are written for a web page. */
export function plainOverview(text: string): string {
  if (!/[<&]/.test(text)) return text;
  const unmarked = text.replace(BREAK, '\n').replace(TAG, '');
  return decodeEntities(unmarked)
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}

export const withPlainOverview = <T extends BaseItemDto>(item: T): T =>
  item.Overview ? { ...item, Overview: plainOverview(item.Overview) } : item;
