import { decodeEntities } from '@/basics/entities';
import { isNameLetter } from './decoding';

// The small texts inside a guide: attributes, names, titles and times.

/** A short text cut out of a long one keeps all of it in the memory: what is kept must be a copy. */
export const copied = (text: string): string => ` ${text}`.slice(1);

/** Entities once, and none in sections of character data. */
export function decodeXml(text: string): string {
  if (!text.includes('&') && !text.includes('<![CDATA[')) return text;
  let plain = '';
  let at = 0;
  for (;;) {
    const open = text.indexOf('<![CDATA[', at);
    const close = open < 0 ? -1 : text.indexOf(']]>', open);
    if (close < 0) return plain + decodeEntities(text.slice(at));
    plain += decodeEntities(text.slice(at, open)) + text.slice(open + 9, close);
    at = close + 3;
  }
}

const isBlank = (code: number) => code === 32 || code === 10 || code === 13 || code === 9;

type Attributes = { id?: string; channel?: string; start?: string; stop?: string };

/** The quoted attributes of an opening tag that are of use. */
export function attributesIn(text: string, from: number, to: number): Attributes {
  const found: Attributes = {};
  let at = from;
  for (let equals = text.indexOf('=', at); equals >= 0 && equals < to; equals = text.indexOf('=', at)) {
    let end = equals;
    while (end > at && isBlank(text.charCodeAt(end - 1))) end--;
    let start = end;
    while (start > at && isNameLetter(text.charCodeAt(start - 1))) start--;
    at = equals + 1;
    while (at < to && isBlank(text.charCodeAt(at))) at++;
    const quote = text.charCodeAt(at);
    if (quote !== 34 && quote !== 39) continue;
    const close = text.indexOf(quote === 34 ? '"' : "'", at + 1);
    if (close < 0 || close > to) break;
    const name = text.slice(start, end);
    if (name === 'channel' || name === 'start' || name === 'stop' || name === 'id')
      found[name] = decodeXml(text.slice(at + 1, close));
    at = close + 1;
  }
  return found;
}

/** Empty when there is no such child, or nothing in it. */
export function textOfChild(body: string, name: string): string {
  const open = body.indexOf(`<${name}`);
  const from = open < 0 ? -1 : body.indexOf('>', open);
  if (from < 0 || body.charCodeAt(from - 1) === 47) return '';
  const end = body.indexOf(`</${name}>`, from);
  return end < 0 ? '' : decodeXml(body.slice(from + 1, end)).trim();
}

/** The texts of all children of a name that hold one. */
export function* textsOf(body: string, name: string): Generator<string> {
  const close = `</${name}>`;
  for (let at = body.indexOf(`<${name}`); at >= 0; at = body.indexOf(`<${name}`, at)) {
    const end = body.indexOf(close, at);
    if (end < 0) return;
    const text = textOfChild(body.slice(at, end + close.length), name);
    if (text) yield text;
    at = end + close.length;
  }
}

const TIME = /^\s*(\d{4})(\d\d)(\d\d)(\d\d)(\d\d)(\d\d)?\s*(?:([+-])(\d\d):?(\d\d))?/;
const KNOWN_TIMES = 5000;
/** Guides name the same few times again and again. */
const times = new Map<string, number>();

/** ms since 1970, UTC where no offset says otherwise; not a number for a text that is no time. */
export function parseXmltvTime(text: string): number {
  const known = times.get(text);
  if (known !== undefined) return known;
  const parts = TIME.exec(text);
  if (!parts) return Number.NaN;
  const [year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0] = parts
    .slice(1, 7)
    .map((part) => Number(part ?? 0));
  const offset = (Number(parts[8] ?? 0) * 60 + Number(parts[9] ?? 0)) * 60_000;
  const time = Date.UTC(year, month - 1, day, hour, minute, second) - (parts[7] === '-' ? -offset : offset);
  if (times.size >= KNOWN_TIMES) times.clear();
  times.set(copied(text), time);
  return time;
}
