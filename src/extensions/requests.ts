import { isObject, own, parsed } from '@/basics/guards';
import type { Option, RequestTemplate } from './format/calls';
import type { ExtensionManifest } from './format/manifest';
import { isSameServer, OriginError, resolveOnOrigin } from './origin';
import { type ExtensionGrants, hasGrant } from './permissions';
import { encodeValue, render, renderJson, type TemplateScopes } from './templates';

const ACTION_TIMEOUT_MS = 15_000;
export const FEED_TIMEOUT_MS = 8_000;
const MAX_ERROR_TEXT = 200;
const MAX_OPTIONS = 200;
/** The choices of settings are kept: with longer ones a server could fill the device's memory at each start. */
const MAX_OPTION_VALUE = 1000;
const MAX_OPTION_LABEL = 200;

/** The signed-in account as extensions may come to know it. */
export type AccountContext = {
  serverUrl: string;
  serverId: string;
  userId: string;
  userName: string;
  /** Only for an extension that the user lets act in their name. */
  token?: string;
};

export type ExtensionHttpRequest = {
  url: string;
  method: string;
  headers: Record<string, string>;
  body?: string;
  /** It holds nothing of the user: a server may send it on to anywhere. */
  isPublic?: boolean;
};

/** Its message is a whole sentence for the user. */
export class ExtensionError extends Error {
  override name = 'ExtensionError';
  /** Of an answer that was no success. */
  status?: number;
  /** There was no answer at all, and not for lack of time. */
  unreachable?: true;
  constructor(message: string, more: { status?: number; unreachable?: true } = {}) {
    super(message);
    Object.assign(this, more);
  }
}

type Caller = Pick<ExtensionManifest, 'baseUrl' | 'headers' | 'permissions'>;

/** Android sends plain letters only. A name with others is left out, and the request goes. */
const canBeSent = (name: string, value: string) =>
  /^[!#$%&'*+.^_`|~0-9a-z-]+$/i.test(name) && /^[\t\x20-\x7e]+$/.test(value);

export function buildHeaders(
  manifest: Caller,
  scopes: TemplateScopes,
  grants: ExtensionGrants,
  account: AccountContext | null,
): Record<string, string> {
  // By their names in small letters: the same header twice would be sent as one with both values.
  const headers = new Map<string, [name: string, value: string]>();
  const set = (name: string, value: string) =>
    canBeSent(name, value) && headers.set(name.toLowerCase(), [name, value]);
  set('Accept', 'application/json');
  for (const [name, template] of Object.entries(manifest.headers ?? {}))
    set(name, render(template, scopes).trim());
  if (account?.token && hasGrant({ manifest, grants }, 'jellyfinToken')) {
    set('Authorization', `MediaBrowser Token="${account.token}"`);
    set('X-Emby-Token', account.token);
    set('X-Jellyfin-Server-Url', account.serverUrl);
    set('X-Jellyfin-Server-Id', account.serverId);
    set('X-Jellyfin-User-Id', account.userId);
  }
  return Object.fromEntries(headers.values());
}

/** The request that a template describes, always to the extension's own origin. */
export function buildRequest(
  manifest: Caller,
  template: RequestTemplate,
  scopes: TemplateScopes,
  grants: ExtensionGrants,
  account: AccountContext | null,
): ExtensionHttpRequest {
  const { path: _, ...item } = own(scopes, 'item') ?? {};
  const seen = grants.itemPath ? scopes : { ...scopes, item };
  const url = resolveOnOrigin(manifest.baseUrl, render(template.path, seen, encodeValue));
  for (const [name, value] of Object.entries(template.query ?? {}))
    url.searchParams.set(name, render(value, seen));
  const method = template.method ?? 'POST';
  const headers = buildHeaders(manifest, seen, grants, account);
  if (!template.body || method === 'GET') return { url: url.href, method, headers };
  for (const name of Object.keys(headers)) if (/^content-type$/i.test(name)) delete headers[name];
  headers['Content-Type'] = 'application/json';
  return { url: url.href, method, headers, body: JSON.stringify(renderJson(template.body, seen)) };
}

export type ExtensionAnswer = { status: number; text: string };

const MAX_REDIRECTS = 5;

/**
 * An extension may move a page, but not send the user's token and settings on to others, such as a proxy's page for signing
 * in. Browsers don't say where to: there the other server has to allow it.
 */
async function fetchAtHome(url: string, request: RequestInit, hops = MAX_REDIRECTS): Promise<Response> {
  const answer = await fetch(url, { ...request, redirect: 'manual' });
  if (answer.type === 'opaqueredirect') return fetch(url, request);
  const place = [301, 302, 303, 307, 308].includes(answer.status) && answer.headers.get('Location');
  if (!place || !hops) return answer;
  const to = new URL(place, url);
  if (!isSameServer(url, to.href)) throw new OriginError(to.href, new URL(url).origin);
  const isSame = request.method === 'GET' || answer.status >= 307;
  return fetchAtHome(to.href, isSame ? request : { ...request, method: 'GET', body: undefined }, hops - 1);
}

/** A long manifest has some megabytes. More than this would fill a device's memory. */
const MAX_ANSWER_BYTES = 16 * 1024 * 1024;

/** Hands over the answer piece by piece. False when it broke off: half an answer counts as none. */
async function readWhole({ body }: Response, take: (piece: Uint8Array) => void): Promise<boolean> {
  const reader = body?.getReader();
  let size = 0;
  for (;;) {
    const piece = await reader?.read().catch(() => null);
    if (!piece) return false;
    if (piece.done) return true;
    size += piece.value.length;
    if (size > MAX_ANSWER_BYTES) throw new ExtensionError('The extension sent more than the app can take.');
    take(piece.value);
  }
}

async function textOf(answer: Response): Promise<string> {
  const decoder = new TextDecoder();
  let text = '';
  const isWhole = await readWhole(answer, (piece) => {
    text += decoder.decode(piece, { stream: true });
  });
  return isWhole ? text + decoder.decode() : '';
}

async function answerOf(url: string, request: RequestInit, isPublic = false): Promise<ExtensionAnswer> {
  try {
    const answer = await (isPublic ? fetch(url, request) : fetchAtHome(url, request));
    return { status: answer.status, text: await textOf(answer) };
  } catch (error) {
    if (error instanceof OriginError || error instanceof ExtensionError) throw error;
    const reason = error instanceof Error && error.message;
    throw new ExtensionError(
      reason ? `Cannot reach the extension (${reason}).` : 'Cannot reach the extension.',
      { unreachable: true },
    );
  }
}

/** The time limit covers the whole answer: one that stalls half-way ends as well. */
export async function fetchWithTimeout(
  url: string,
  { isPublic, ...request }: Omit<ExtensionHttpRequest, 'url'>,
  limitMs: number,
): Promise<ExtensionAnswer> {
  const abort = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<never>((_, reject) => {
    const message = 'The extension did not answer in time.';
    timer = setTimeout(() => reject(new ExtensionError(message)), limitMs);
  });
  try {
    // A cookie of one user would tell the extension that the next one is the same.
    const init = { ...request, signal: abort.signal, credentials: 'omit' } as const;
    return await Promise.race([answerOf(url, init, isPublic), late]);
  } finally {
    clearTimeout(timer);
    // What is still on its way isn't wanted any more.
    abort.abort();
  }
}

/** A picture, say; null when it can't be had. */
export async function fetchBytes(
  url: string,
  headers: Record<string, string>,
  limitMs: number,
): Promise<Uint8Array | null> {
  const abort = new AbortController();
  const timer = setTimeout(() => abort.abort(), limitMs);
  const pieces: Uint8Array[] = [];
  try {
    const answer = await fetchAtHome(url, { headers, signal: abort.signal, credentials: 'omit' });
    if (!answer.ok || !(await readWhole(answer, (piece) => pieces.push(piece)))) return null;
  } catch {
    return null;
  } finally {
    clearTimeout(timer);
    abort.abort();
  }
  const bytes = new Uint8Array(pieces.reduce((size, piece) => size + piece.length, 0));
  let at = 0;
  for (const piece of pieces) {
    bytes.set(piece, at);
    at += piece.length;
  }
  return bytes.length ? bytes : null;
}

/** The answer's JSON value; null for a success without one. */
export async function send(
  { url, ...request }: ExtensionHttpRequest,
  limitMs = ACTION_TIMEOUT_MS,
): Promise<unknown> {
  const { status, text } = await fetchWithTimeout(url, request, limitMs);
  const value = parsed(text) ?? null;
  if (status >= 200 && status < 300) return value;
  const told = isObject(value) && typeof value.error === 'string' ? value.error : null;
  const message = told ?? `The extension answered with error ${status}.`;
  throw new ExtensionError(message.slice(0, MAX_ERROR_TEXT), { status });
}

/** The choices of a setting or question. */
export function parseOptions(value: unknown): Option[] {
  const list = isObject(value) ? value.options : value;
  if (!Array.isArray(list))
    throw new ExtensionError('The extension sent a list in a format the app cannot read.');
  return list.slice(0, MAX_OPTIONS).flatMap((entry: unknown) => {
    const { value, label } = isObject(entry) ? entry : { value: entry };
    if (typeof value !== 'string' || value.length > MAX_OPTION_VALUE) return [];
    return { value, label: (typeof label === 'string' && label ? label : value).slice(0, MAX_OPTION_LABEL) };
  });
}
