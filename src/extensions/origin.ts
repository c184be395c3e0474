import { withoutEndSlashes } from '@/basics/slashes';

/** An address would lead away from the extension's own server. */
export class OriginError extends Error {
  override name = 'OriginError';
  constructor(url: string, origin: string) {
    super(`The extension asked for ${url}, which is not on ${origin}.`);
  }
}

const parsed = (url: string, base?: string): URL | null => {
  try {
    return new URL(url, base);
  } catch {
    return null;
  }
};

type Base = { baseUrl: string; origin: string; folder: string };
let lastBase: Base | null = null;

/** A list asks some hundred times for the same one. */
function baseOf(baseUrl: string): Base {
  if (lastBase?.baseUrl === baseUrl) return lastBase;
  const { origin, pathname } = new URL(baseUrl);
  lastBase = { baseUrl, origin, folder: origin + withoutEndSlashes(pathname) };
  return lastBase;
}

/** What an extension names lies below its base address, or is a whole address on the same origin. */
export function resolveOnOrigin(baseUrl: string, reference: string): URL {
  const { origin, folder } = baseOf(baseUrl);
  const isWhole = /^([a-z][a-z0-9+.-]*:|\/\/)/i.test(reference);
  const url = isWhole ? parsed(reference, origin) : parsed(`${folder}/${reference.replace(/^\/+/, '')}`);
  if (!url) throw new OriginError(reference, origin);
  if (url.origin !== origin) throw new OriginError(url.href, origin);
  return url;
}

/** Such a path stands in the address as it is: reading that anew would take most of the time of a long list. */
const PLAIN_PATH = /^[\w-]+(?:[./][\w-]+)*$/;

/** For addresses in an extension's answers: whatever leads elsewhere counts as absent. */
export function urlOnOrigin(baseUrl: string, reference: string | null | undefined): string | undefined {
  if (!reference) return undefined;
  try {
    if (PLAIN_PATH.test(reference)) return `${baseOf(baseUrl).folder}/${reference}`;
    return resolveOnOrigin(baseUrl, reference).href;
  } catch {
    return undefined;
  }
}

/** Where the manifest may lie, for an address as people type it. */
export function manifestCandidates(address: string): string[] {
  const typed = address.trim();
  const url = typed && parsed(/^https?:\/\//i.test(typed) ? typed : `http://${typed}`);
  if (!url) return [];
  if (/\.json$/i.test(url.pathname)) return [url.href];
  const folder = withoutEndSlashes(url.href.replace(/[?#].*$/s, ''));
  return [`${folder}/quorvane-extension.json`, `${folder}/.well-known/quorvane-extension.json`];
}

/** What one of them knows of the user the other may know, too. Many servers send everybody on from http to https. */
export function isSameServer(from: string, to: string): boolean {
  const [before, after] = [parsed(from), parsed(to)];
  if (!before || !after) return false;
  return (
    before.origin === after.origin || (before.hostname === after.hostname && after.protocol === 'https:')
  );
}

/** The host as people know it, with a port that isn't the usual one. */
export const safeHost = (url: string): string => parsed(url)?.host || url;
