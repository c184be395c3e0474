import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import axios from 'axios';
import type { ApiClient, Query } from '@/accounts/client';
import { requestHeader } from '@/accounts/gatekeeper';
import { isObject } from '@/basics/guards';

// A server plugin may offer music beyond the library. Without it, every answer is null.

const ONDEMAND_MAX_SECTIONS = 12;
const ONDEMAND_MAX_ITEMS = 50;
const ONDEMAND_RADIO_MAX = 50;
const ONDEMAND_TIMEOUT_MS = 10_000;

export type OnDemandSection = { id: string; title: string; itemType?: string; items: BaseItemDto[] };
export type OnDemandHome = { version: number; sections: OnDemandSection[] };

const text = (value: unknown): string | undefined =>
  typeof value === 'string' && value.trim() ? value.trim() : undefined;

/** Null when the answer is of a kind that this app doesn't know. */
function versionOf({ Version = 1 }: Record<string, unknown>): number | null {
  return typeof Version === 'number' && Number.isFinite(Version) && Version >= 1 ? Version : null;
}

function itemsOf(list: readonly unknown[], max: number, type?: string): BaseItemDto[] {
  const items = new Map<string, BaseItemDto>();
  for (const item of list) {
    if (items.size === max) break;
    if (!isObject(item) || !text(item.Name) || !text(item.Type) || (type && item.Type !== type)) continue;
    const id = text(item.Id);
    if (id && !items.has(id)) items.set(id, item);
  }
  return [...items.values()];
}

export function parseOnDemandHome(body: unknown, maxItems = ONDEMAND_MAX_ITEMS): OnDemandHome | null {
  if (!isObject(body) || !Array.isArray(body.Sections)) return null;
  const version = versionOf(body);
  if (version === null) return null;
  const sections = new Map<string, OnDemandSection>();
  for (const section of body.Sections) {
    if (sections.size === ONDEMAND_MAX_SECTIONS) break;
    if (!isObject(section) || !Array.isArray(section.Items)) continue;
    const [id, title] = [text(section.Id), text(section.Title)];
    const items = itemsOf(section.Items, maxItems);
    if (id && title && items.length && !sections.has(id))
      sections.set(id, { id, title, itemType: text(section.ItemType), items });
  }
  return { version, sections: [...sections.values()] };
}

export function parseOnDemandRadio(body: unknown, max = ONDEMAND_RADIO_MAX): BaseItemDto[] | null {
  if (!isObject(body) || !Array.isArray(body.Items) || versionOf(body) === null) return null;
  return itemsOf(body.Items, max, 'Audio');
}

/** Outside the API client: a missing plugin must neither sign the user out nor count as a lost connection. */
async function ask<T>(
  { baseUrl, key }: ApiClient,
  path: string,
  params: Query,
  parse: (body: unknown) => T | null,
): Promise<T | null> {
  const Authorization = await requestHeader(baseUrl, key);
  if (!Authorization) return null;
  try {
    const { data } = await axios.get(baseUrl + path, {
      params,
      timeout: ONDEMAND_TIMEOUT_MS,
      headers: { Authorization },
    });
    return parse(data);
  } catch {
    return null;
  }
}

export const getOnDemandHome = (api: ApiClient, limit: number): Promise<OnDemandHome | null> =>
  ask(api, '/OnDemand/Home', { limit }, (body) => parseOnDemandHome(body, limit));

export async function getOnDemandRadio(
  api: ApiClient,
  seedIds: readonly string[],
  limit: number,
): Promise<BaseItemDto[] | null> {
  if (!seedIds.length) return null;
  const query = { ids: seedIds.join(','), limit };
  return ask(api, '/OnDemand/Radio', query, (body) => parseOnDemandRadio(body, limit));
}

export async function getOnDemandArtistTop(
  api: ApiClient,
  artistId: string,
  limit: number,
): Promise<BaseItemDto[] | null> {
  if (!artistId) return null;
  return ask(api, '/OnDemand/Artist/Top', { id: artistId, limit }, (body) => parseOnDemandRadio(body, limit));
}
