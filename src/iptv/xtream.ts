import { isObject } from '@/basics/guards';
import { withoutEndSlashes } from '@/basics/slashes';
import { textOf } from './decoding';
import type { IptvChannel, Programme } from './records';

// The player API of Xtream servers: its addresses, and its answers, in which a number may as well be a text.

export type XtreamLogin = { server: string; username: string; password: string };

export const obj = (value: unknown): Record<string, unknown> | null => (isObject(value) ? value : null);

export function num(value: unknown): number | null {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : null;
}

export function str(value: unknown): string {
  if (typeof value === 'string') return value.trim();
  return typeof value === 'number' ? String(value) : '';
}

// Addresses

/** What is typed may be the address of the panel, or a whole address with the login in it. */
export function normalizeXtreamInput(
  typed: string,
): { server: string; username?: string; password?: string } | null {
  const text = typed.trim();
  const whole = /^[a-z][a-z\d+.-]*:\/\//i.test(text) ? text : `http://${text}`;
  const parts = /^(https?):\/\/([^/?#\s]+)(\/[^?#\s]*)?(?:\?([^#\s]*))?(?:#\S*)?$/i.exec(whole);
  const [, scheme = '', host = '', path = '', query] = parts ?? [];
  if (!/^(?:[\w.-]+|\[[\da-f:]+\])(?::\d+)?$/i.test(host)) return null;
  const folder = withoutEndSlashes(path)
    .replace(/\/(?:player_api|get|xmltv|panel_api)\.php$/i, '')
    .replace(/\/c$/i, '');
  const login = new URLSearchParams(query ?? '');
  const username = login.get('username');
  const password = login.get('password');
  return {
    server: `${scheme.toLowerCase()}://${host}${folder}`,
    ...(username && { username }),
    ...(password && { password }),
  };
}

const enc = encodeURIComponent;
const accessOf = ({ username, password }: XtreamLogin) =>
  `username=${enc(username)}&password=${enc(password)}`;

export const xtreamApiUrl = (
  login: XtreamLogin,
  action?: string,
  query: Record<string, string | number> = {},
): string => {
  const more = Object.entries({ ...(action && { action }), ...query });
  return `${login.server}/player_api.php?${accessOf(login)}${more.map(([name, value]) => `&${enc(name)}=${enc(value)}`).join('')}`;
};

export const xtreamGuideUrl = (login: XtreamLogin): string => `${login.server}/xmltv.php?${accessOf(login)}`;

export const xtreamStreamUrl = (
  { server, username, password }: XtreamLogin,
  kind: 'live' | 'movie' | 'series',
  file: string,
): string => `${server}/${kind}/${enc(username)}/${enc(password)}/${file}`;

export const xtreamLiveUrl = (login: XtreamLogin, streamId: number, ext: 'ts' | 'm3u8'): string =>
  xtreamStreamUrl(login, 'live', `${streamId}.${ext}`);

// Answers

export type XtreamAuth =
  | { ok: false; reason: 'answer' | 'denied' | 'expired' | 'disabled' }
  | { ok: true; maxConnections: number | null; activeConnections: number | null };

export function parseXtreamAuth(answer: unknown): XtreamAuth {
  const user = obj(obj(answer)?.user_info);
  if (!user) return { ok: false, reason: 'answer' };
  if (num(user.auth) !== 1) return { ok: false, reason: 'denied' };
  const status = str(user.status).toLowerCase();
  if (status && status !== 'active')
    return { ok: false, reason: status === 'expired' ? 'expired' : 'disabled' };
  return {
    ok: true,
    maxConnections: num(user.max_connections),
    activeConnections: num(user.active_cons),
  };
}

/** Tells the user why nothing plays when all streams of the account are in use. */
export function connectionLimitText(auth: XtreamAuth): string | null {
  if (!auth.ok) return null;
  const { maxConnections: most, activeConnections: active } = auth;
  if (most === null || active === null || most < 1 || active < most) return null;
  return most === 1
    ? 'This provider allows 1 stream at a time, and it is in use.'
    : `This provider allows ${most} streams at a time, and all are in use.`;
}

export const entriesOf = (answer: unknown): Record<string, unknown>[] =>
  Array.isArray(answer) ? answer.filter(isObject) : [];

/** The name of each category by its id. */
export function parseXtreamCategories(answer: unknown): Map<string, string> {
  const names = new Map<string, string>();
  for (const entry of entriesOf(answer)) {
    const id = str(entry.category_id);
    if (id) names.set(id, str(entry.category_name));
  }
  return names;
}

/** A list that comes in pieces is read with one set of the ids that were there before. */
export function parseXtreamStreams(
  answer: unknown,
  categories: ReadonlyMap<string, string>,
  known = new Set<number>(),
): IptvChannel[] {
  const channels: IptvChannel[] = [];
  for (const entry of entriesOf(answer)) {
    const streamId = num(entry.stream_id);
    if (streamId === null || known.has(streamId)) continue;
    known.add(streamId);
    const id = String(streamId);
    const channel: IptvChannel = {
      id,
      name: str(entry.name) || `Channel ${id}`,
      group: categories.get(str(entry.category_id)) ?? '',
      streamId,
    };
    const logo = str(entry.stream_icon);
    const number = num(entry.num);
    const epgId = str(entry.epg_channel_id);
    const days = num(entry.tv_archive) === 1 && num(entry.tv_archive_duration);
    if (logo) channel.logo = logo;
    if (number !== null) channel.number = number;
    if (epgId) channel.epgId = epgId;
    if (days) channel.archiveDays = days;
    channels.push(channel);
  }
  return channels;
}

const MAX_DESCRIPTION = 400;

/** So many letters, the last of them a sign that there were more. */
export const shortened = (text: string, limit: number): string =>
  text.length > limit ? `${text.slice(0, limit - 1)}…` : text;

const isReadable = (text: string) => !/[\ufffd\p{Cc}]/u.test(text.replace(/\s/g, ''));

/** Texts come in base64, from some providers as they are: a word that reads as base64 as well gives no text. */
function fromBase64(value: unknown): string {
  const sent = str(value).trim();
  const plain = /[\p{L}\p{N}]/u.test(sent) ? sent : '';
  if (sent.includes(' ')) return plain;
  try {
    const bytes = Uint8Array.from(atob(sent), (letter) => letter.charCodeAt(0));
    return sent.endsWith('=') || isReadable(new TextDecoder().decode(bytes)) ? textOf(bytes) : plain;
  } catch {
    return plain;
  }
}

function timeOf(seconds: unknown, text: unknown): number {
  const stamp = num(seconds);
  return stamp === null ? Date.parse(`${str(text).replace(' ', 'T')}Z`) : stamp * 1000;
}

export const NO_TITLE = 'No title';

export function parseXtreamShortEpg(answer: unknown): Programme[] {
  return entriesOf(obj(answer)?.epg_listings)
    .flatMap((entry): Programme[] => {
      const start = timeOf(entry.start_timestamp, entry.start);
      const stop = timeOf(entry.stop_timestamp, entry.end);
      if (!(stop > start)) return [];
      const description = shortened(fromBase64(entry.description), MAX_DESCRIPTION);
      return [
        { start, stop, title: fromBase64(entry.title) || NO_TITLE, ...(description && { description }) },
      ];
    })
    .sort((a, b) => a.start - b.start);
}
