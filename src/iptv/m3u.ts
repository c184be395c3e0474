import { fnv1a } from '@/basics/fnv1a';
import { pathOfUrl } from './addresses';
import { isNameLetter } from './decoding';
import type { IptvChannel } from './records';

// Playlists: up to 200,000 entries, written by anybody.

export type Playlist = {
  channels: IptvChannel[];
  guideUrls: string[];
  looksLikeM3u: boolean;
  /** False where it ends within the line of a channel: the provider broke off in the middle. */
  isWhole: boolean;
};

const MAX_CHANNELS = 200_000;
/** No line is longer. What comes without line ends is no playlist, and must not pile up. */
const MAX_LINE = 1024 * 1024;

const idFrom = (hash: number) => hash.toString(36);

/** Favourites hang on these ids: they must never change. */
export const hashId = (text: string): string => idFrom(fnv1a(text));

const EQUALS = 61;
const COMMA = 44;
const isBlank = (code: number) => code <= 32 || code === 0xa0;
const isQuote = (code: number) => code === 34 || code === 39;

/** `name=value` pairs, quoted or not; of a name given twice the first one counts. */
function parseAttributes(text: string): Map<string, string> {
  const found = new Map<string, string>();
  let at = 0;
  for (let equals = text.indexOf('='); equals >= 0; equals = text.indexOf('=', at)) {
    let end = equals;
    while (end > at && isBlank(text.charCodeAt(end - 1))) end--;
    let start = end;
    while (start > at && isNameLetter(text.charCodeAt(start - 1))) start--;
    at = equals + 1;
    if (start === end) continue;
    while (at < text.length && isBlank(text.charCodeAt(at))) at++;
    let from = at;
    if (isQuote(text.charCodeAt(at))) {
      from++;
      const close = text.indexOf(text.charAt(at), from);
      at = close < 0 ? text.length : close;
    } else while (at < text.length && !isBlank(text.charCodeAt(at)) && !isQuote(text.charCodeAt(at))) at++;
    const name = text.slice(start, end).toLowerCase();
    if (!found.has(name)) found.set(name, text.slice(from, at).trim());
    if (isQuote(text.charCodeAt(at))) at++;
  }
  return found;
}

/** The attributes, and the title behind the first comma that is in no quotes. */
function splitExtinf(text: string): { attributes: string; title: string } {
  let comma = -1;
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at);
    if (code === COMMA) {
      comma = at;
      break;
    }
    const before = at && isQuote(code) ? text.charCodeAt(at - 1) : 0;
    if (before !== EQUALS && !(before && isBlank(before))) continue;
    const close = text.indexOf(text.charAt(at), at + 1);
    if (close < 0) break;
    at = close;
  }
  if (comma < 0) comma = text.lastIndexOf(',');
  if (comma < 0) return { attributes: text, title: '' };
  return { attributes: text.slice(0, comma), title: text.slice(comma + 1).trim() };
}

function nameFromUrl(url: string): string {
  const segment = pathOfUrl(url).split('/').filter(Boolean).at(-1);
  try {
    return decodeURIComponent(segment ?? url);
  } catch {
    return segment ?? url;
  }
}

const numberOf = (text = ''): number | undefined => {
  const number = text ? Number.parseFloat(text) : Number.NaN;
  return Number.isFinite(number) ? number : undefined;
};

const NO_ATTRIBUTES: ReadonlyMap<string, string> = new Map();
type Hints = Readonly<{ group: string; userAgent: string }>;
type Entry = Hints & { name: string; attributes: ReadonlyMap<string, string> };
const NO_HINTS: Hints = { group: '', userAgent: '' };

export class M3uParser {
  looksLikeM3u = false;
  private readonly channels: IptvChannel[] = [];
  private readonly guideUrls = new Set<string>();
  /** How many channels have an id already, by its hash. */
  private readonly ids = new Map<number, number>();
  private isFirst = true;
  /** The beginning of a line whose end hasn't come. */
  private held: string[] = [];
  private heldLength = 0;
  private entry: Entry | null = null;
  /** What came before its entry. */
  private hints = NO_HINTS;

  constructor(private readonly maxChannels = MAX_CHANNELS) {}

  push(piece: string): void {
    const text = this.isFirst && piece.startsWith('\ufeff') ? piece.slice(1) : piece;
    if (piece) this.isFirst = false;
    let from = 0;
    for (let end = text.indexOf('\n'); end >= 0; end = text.indexOf('\n', from)) {
      if (this.heldLength) this.endHeld(text.slice(from, end));
      else this.onLine(text.slice(from, end).trim());
      from = end + 1;
    }
    if (from < text.length) this.hold(text.slice(from));
  }

  end(): Playlist {
    const hasLineEnd = !this.heldLength;
    if (!hasLineEnd) this.endHeld('');
    const { channels, looksLikeM3u } = this;
    // Some lists end with a heading, which has no address either.
    const isWhole = hasLineEnd || !this.entry;
    return { channels, guideUrls: [...this.guideUrls], looksLikeM3u, isWhole };
  }

  private hold(part: string): void {
    this.heldLength += part.length;
    if (this.heldLength > MAX_LINE) this.held = [];
    else this.held.push(part);
  }

  private endHeld(rest: string): void {
    this.hold(rest);
    const line = this.heldLength > MAX_LINE ? '' : this.held.join('');
    this.held = [];
    this.heldLength = 0;
    this.onLine(line.trim());
  }

  private onLine(line: string): void {
    if (!line) return;
    if (line.charCodeAt(0) !== 35) this.addChannel(line);
    else if (line.startsWith('#EXTINF:')) this.onEntry(line);
    else this.onDirective(line, line.slice(0, 12).toUpperCase());
  }

  private onEntry(line: string): void {
    this.looksLikeM3u = true;
    const { attributes: text, title } = splitExtinf(line.slice(8));
    const attributes = parseAttributes(text);
    const { group, userAgent } = this.hints;
    this.entry = { name: title || attributes.get('tvg-name') || '', attributes, group, userAgent };
    this.hints = NO_HINTS;
  }

  private onDirective(line: string, tag: string): void {
    if (tag.startsWith('#EXTINF:')) this.onEntry(line);
    else if (tag.startsWith('#EXTM3U')) {
      this.looksLikeM3u = true;
      const attributes = parseAttributes(line.slice(7));
      for (const name of ['url-tvg', 'x-tvg-url', 'tvg-url'])
        for (const url of attributes.get(name)?.split(',') ?? [])
          if (url.trim()) this.guideUrls.add(url.trim());
    } else if (tag.startsWith('#EXTGRP:')) {
      this.hint({ group: line.slice(8).trim() });
    } else if (tag.startsWith('#EXTVLCOPT:')) {
      const value = /^http-user-agent\s*=\s*(\S.*)$/i.exec(line.slice(11).trim())?.[1];
      if (value) this.hint({ userAgent: value.trim().replace(/^["']|["']$/g, '') });
    }
  }

  private hint(hint: Partial<Hints>): void {
    if (this.entry) Object.assign(this.entry, hint);
    else this.hints = { ...this.hints, ...hint };
  }

  private addChannel(url: string): void {
    const { entry, hints } = this;
    this.entry = null;
    if (this.channels.length >= this.maxChannels) return;
    const attributes = entry?.attributes ?? NO_ATTRIBUTES;
    const name = (entry?.name || nameFromUrl(url)).trim();
    const epgId = attributes.get('tvg-id');
    const userAgent = entry?.userAgent || hints.userAgent;
    const days = numberOf(
      attributes.get('catchup-days') ?? attributes.get('tvg-rec') ?? attributes.get('timeshift'),
    );
    // Most have all of these: an object that is made whole takes less time and room than one that grows.
    const channel: IptvChannel = {
      id: this.idOf(name, epgId ?? ''),
      name,
      group: attributes.get('group-title') || entry?.group || '',
      url,
      logo: attributes.get('tvg-logo') || attributes.get('logo') || undefined,
      number: numberOf(attributes.get('tvg-chno') ?? attributes.get('channel-number')),
      epgId: epgId || undefined,
    };
    if (userAgent) channel.userAgent = userAgent;
    if (days) channel.archiveDays = days;
    this.hints = NO_HINTS;
    this.channels.push(channel);
  }

  private idOf(name: string, epgId: string): string {
    const hash = fnv1a(epgId, fnv1a('|', fnv1a(name)));
    const count = this.ids.get(hash) ?? 0;
    this.ids.set(hash, count + 1);
    return count ? `${idFrom(hash)}-${count}` : idFrom(hash);
  }
}

export async function parseM3u(
  texts: AsyncIterable<string>,
  { maxChannels }: { maxChannels?: number } = {},
): Promise<Playlist> {
  const parser = new M3uParser(maxChannels);
  for await (const text of texts) parser.push(text);
  return parser.end();
}
