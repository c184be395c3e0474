import { streamUrl } from '@/accounts/gatekeeper';
import type { Key } from '@/accounts/keys';
import { withoutEndSlashes } from '@/basics/slashes';

/** Where streams come from. `addresses`: all of the server's that may get the key. */
export type StreamServer = {
  baseUrl: string;
  key: Key | null;
  deviceId: string;
  addresses?: readonly string[];
};

const absolute = (baseUrl: string, path: string): string =>
  /^https?:\/\//i.test(path) ? path : `${withoutEndSlashes(baseUrl)}/${path.replace(/^\/+/, '')}`;

/** The address with this key as its one and last; old keys go. */
export function withStreamKey(url: string, key: Key | null): string {
  const cut = url.indexOf('?');
  const path = cut < 0 ? url : url.slice(0, cut);
  const pieces = cut < 0 ? [] : url.slice(cut + 1).split('&');
  const kept = pieces.filter((piece) => piece && !/^api_?key=/i.test(piece));
  return streamUrl(kept.length ? `${path}?${kept.join('&')}` : path, key);
}

const originOf = (url: string) => {
  try {
    return new URL(url).origin;
  } catch {
    return null;
  }
};

/** An address that the server gave, ready to open. One that leads to another host never gets the key. */
export function streamAddress(
  { baseUrl, key, addresses = [] }: Omit<StreamServer, 'deviceId'>,
  path: string,
): string {
  const url = absolute(baseUrl, path);
  const origin = originOf(url);
  const own = url !== path || [baseUrl, ...addresses].some((it) => origin && originOf(it) === origin);
  return own ? withStreamKey(url, key) : url;
}

/** Where an address of the server leads now that the server may answer at another of its own. */
export function currentAddress(
  { baseUrl, addresses = [] }: Pick<StreamServer, 'baseUrl' | 'addresses'>,
  url: string,
): string {
  const [old] = addresses
    .filter((address) => url.startsWith(`${address}/`))
    .sort((a, b) => b.length - a.length);
  return old ? baseUrl + url.slice(old.length) : url;
}

/** A query in the order given, without the entries that have no value. */
export const queryOf = (values: Record<string, string | null | undefined>): string =>
  Object.entries(values)
    .flatMap(([name, value]) => (value ? [`${name}=${encodeURIComponent(value)}`] : []))
    .join('&');

/** The parameters of an address, their names in lower case. */
export function paramsOf(url: string): Map<string, string> {
  const params = new Map<string, string>();
  for (const piece of url.slice(url.indexOf('?') + 1 || url.length).split('&')) {
    const cut = piece.indexOf('=');
    if (cut <= 0) continue;
    try {
      params.set(
        decodeURIComponent(piece.slice(0, cut)).toLowerCase(),
        decodeURIComponent(piece.slice(cut + 1)),
      );
    } catch {
      // not encoded as a whole: of no use
    }
  }
  return params;
}
