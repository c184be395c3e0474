import { clip, inOneLine } from './clip';
import type { NearbyAddress } from './native';

// Two ways into a room that nobody has to find: a link, which shows as a picture to scan, and a short code to type.

export const JOIN_VERSION = 1;
const MAX_ADDRS = 4;
const MAX_NAME = 30;
const MAX_LINK = 300;
const MAX_INPUT = 512;
const LONGEST_TYPED = 64;
const KEY_LENGTH = 20;
const PREFIX_LENGTH = 8;

export type JoinPayload = {
  v: typeof JOIN_VERSION;
  /** The likeliest first. */
  addrs: string[];
  port: number;
  /** The session's short id. */
  session: string;
  key: string;
  name?: string;
};
/** `keyPrefix`: a short code has no room for the whole key. */
export type ShortJoinCode = { addr: string; port: number; keyPrefix: string };

const isNumber = (part: string) => /^(0|[1-9]\d{0,2})$/.test(part) && Number(part) <= 255;
export function isIpv4(value: unknown): value is string {
  const parts = typeof value === 'string' ? value.split('.') : [];
  return parts.length === 4 && parts.every(isNumber);
}

const isSession = (text: string) => /^[0-9a-f]{8}$/.test(text);
const isKey = (text: string) => /^[0-9a-f]{20}$/.test(text);
const isPort = (port: number) => Number.isInteger(port) && port >= 1 && port <= 65_535;

const isValid = ({ addrs, port, session, key }: JoinPayload): boolean =>
  addrs.length >= 1 &&
  addrs.length <= MAX_ADDRS &&
  addrs.every(isIpv4) &&
  isPort(port) &&
  isSession(session) &&
  isKey(key);

export const hex = (bytes: ArrayLike<number>): string =>
  Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');

export const newSessionKey = (random: (count: number) => Uint8Array): string => hex(random(KEY_LENGTH / 2));

export const shortSession = (id: string): string => id.replaceAll('-', '').toLowerCase().slice(0, 8);

// Links

export function joinLink(payload: JoinPayload): string {
  if (!isValid(payload)) throw new Error('joinLink: invalid payload');
  const { v, addrs, port, session, key, name = '' } = payload;
  const link = `quorvane://join?v=${v}&a=${addrs.join()}&p=${port}&s=${session}&k=${key}`;
  const letters = Array.from(clip(name.trim())).slice(0, MAX_NAME);
  for (; letters.length; letters.pop()) {
    const named = `${link}&n=${encodeURIComponent(letters.join(''))}`;
    if (named.length <= MAX_LINK) return named;
  }
  return link;
}

/** Each name once, and readable; null otherwise. */
function readQuery(query: string): Map<string, string> | null {
  const found = new Map<string, string>();
  for (const piece of query.split('&').filter(Boolean)) {
    const at = piece.indexOf('=');
    const name = piece.slice(0, at);
    if (at < 1 || found.has(name)) return null;
    try {
      found.set(name, decodeURIComponent(piece.slice(at + 1).replaceAll('+', ' ')));
    } catch {
      return null;
    }
  }
  return found;
}

export function parseJoinLink(text: string): JoinPayload | null {
  if (text.length > MAX_INPUT) return null;
  const query = /^quorvane:\/\/\/?join\?([^#]*)/i.exec(text.trim())?.[1];
  const values = query === undefined ? null : readQuery(query);
  if (!values) return null;
  const [v, a = '', p = '', session = '', key = '', name = ''] = ['v', 'a', 'p', 's', 'k', 'n'].map((it) =>
    values.get(it),
  );
  const payload = { v: JOIN_VERSION, addrs: a.split(','), port: Number(p), session, key } as const;
  const isRead = v === '1' && /^[1-9]\d{0,4}$/.test(p) && Array.from(name).length <= MAX_NAME;
  return isRead && isValid(payload) ? { ...payload, ...(name && { name: inOneLine(name) }) } : null;
}

// Short codes: address, port and the key's beginning in letters that can't be taken for each other

const ALPHABET = '0123456789ABCDEFGHJKMNPQRSTVWXYZ';
const BYTES = 10;
const LETTERS = (BYTES * 8) / 5;

const checkOf = (values: readonly number[]): number =>
  values.reduce((sum, value, place) => sum + (2 * place + 1) * value, 0) % ALPHABET.length;

/** The same bits in pieces of another length. */
function regroup(values: readonly number[], from: number, to: number): number[] {
  const bits = values.map((value) => value.toString(2).padStart(from, '0')).join('');
  return Array.from({ length: Math.floor(bits.length / to) }, (_, place) =>
    Number.parseInt(bits.slice(place * to, (place + 1) * to), 2),
  );
}

export function shortCode(payload: JoinPayload): string {
  const { addrs, port, key } = payload;
  if (!isValid(payload) || !addrs[0]) throw new Error('shortCode: invalid payload');
  const prefix = [0, 2, 4, 6].map((at) => Number.parseInt(key.slice(at, at + 2), 16));
  const values = regroup([...addrs[0].split('.').map(Number), port >> 8, port & 255, ...prefix], 8, 5);
  const code = [...values, checkOf(values)].map((value) => ALPHABET[value]).join('');
  return code.replace(/(.{4})(?=.)/g, '$1-');
}

export function parseShortCode(text: string): ShortJoinCode | null {
  if (text.length > LONGEST_TYPED) return null;
  const code = text.toUpperCase().replace(/[\s-]/g, '').replace(/[IL]/g, '1').replaceAll('O', '0');
  const values = Array.from(code, (letter) => ALPHABET.indexOf(letter));
  const check = values.pop();
  if (values.length !== LETTERS || values.includes(-1) || checkOf(values) !== check) return null;
  const bytes = regroup(values, 5, 8);
  const [high = 0, low = 0] = bytes.slice(4);
  const port = high * 256 + low;
  return port ? { addr: bytes.slice(0, 4).join('.'), port, keyPrefix: hex(bytes.slice(6)) } : null;
}

/** Whole, or its beginning as a short code has it. How long it takes tells nothing of the key. */
export function keyMatches(presented: string | undefined, key: string | null): boolean {
  if (!presented || key?.length !== KEY_LENGTH) return false;
  if (presented.length !== KEY_LENGTH && presented.length !== PREFIX_LENGTH) return false;
  let difference = 0;
  for (let at = 0; at < presented.length; at++) difference |= presented.charCodeAt(at) ^ key.charCodeAt(at);
  return difference === 0;
}

const RANKS: NearbyAddress['kind'][] = ['hotspot', 'wifi', 'ethernet', 'other'];

/** Those that others may reach, the likeliest first. */
export function pickCodeAddress(entries: readonly NearbyAddress[]): NearbyAddress[] {
  const seen = new Set<string>();
  const isUsable = ({ address }: NearbyAddress) => {
    const isNew = isIpv4(address) && !address.startsWith('127.') && !seen.has(address);
    seen.add(address);
    return isNew;
  };
  return entries
    .filter(isUsable)
    .sort((a, b) => RANKS.indexOf(a.kind) - RANKS.indexOf(b.kind))
    .slice(0, MAX_ADDRS);
}

const escaped = (text: string) => text.replace(/[\\;,:"]/g, '\\$&');

/** What a camera reads to join a network. */
export const wifiQr = (ssid: string, password = ''): string =>
  password ? `WIFI:T:WPA;S:${escaped(ssid)};P:${escaped(password)};;` : `WIFI:T:nopass;S:${escaped(ssid)};;`;
