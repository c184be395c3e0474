import { dictionary, GUIDE_SCHEMA_VERSION, type IptvGuide, type Programme } from './records';
import { attributesIn, copied, parseXmltvTime, textOfChild, textsOf } from './xmltvTexts';
import { NO_TITLE, shortened } from './xtream';

// Guides: often hundreds of megabytes, of which the app needs a few hours of its own channels. This reads them as
// they come and looks for two kinds of elements only.

export type ProgrammeCollector = {
  from: number;
  to: number;
  add(guideId: string, start: number, stop: number, title: string): void;
};

export type XmltvOptions = {
  from: number;
  to: number;
  maxPerChannel?: number;
  /** Wanted guide ids, all without it. Those found by name are added while reading. */
  keep?: Set<string> | null;
  /** Lower-cased names of channels that have no guide id. */
  matchNames?: ReadonlySet<string>;
  /** Gets the titled programmes of a window of its own. */
  collect?: ProgrammeCollector;
};

export type XmltvResult = {
  guide: IptvGuide;
  /** The guide id of each display name, lower-cased. */
  names: Map<string, string>;
  looksLikeXmltv: boolean;
  /** Its end came: some providers break off in the middle as if that were all. */
  isWhole: boolean;
};

/** No element is longer. One that doesn't end is given up, and what follows it is read. */
const MAX_ELEMENT = 1024 * 1024;
const MAX_DESCRIPTION = 400;
/** Longer than any tag that is looked for. */
const MAX_STUB = 16;

/** Looks for a text, each stretch only once. */
class Finder {
  private text = '';
  private found = -1;

  constructor(private readonly wanted: string) {}

  begin(text: string): void {
    this.text = text;
    this.found = -2;
  }
  /** Positions must not go back. */
  from(at: number): number {
    if (this.found === -2 || (this.found >= 0 && this.found < at))
      this.found = this.text.indexOf(this.wanted, at);
    return this.found;
  }
}

/** What follows the name in an opening tag. */
const endsName = (code: number) =>
  code === 32 || code === 62 || code === 9 || code === 10 || code === 13 || code === 47;

class Elements {
  readonly start: Finder;
  readonly end: Finder;

  constructor(readonly name: string) {
    this.start = new Finder(`<${name}`);
    this.end = new Finder(`</${name}>`);
  }
  next(text: string, from: number): number {
    let at = this.start.from(from);
    while (at >= 0 && !endsName(text.charCodeAt(at + this.name.length + 1))) at = this.start.from(at + 1);
    return at;
  }
}

export class XmltvWindowParser {
  readonly names = new Map<string, string>();
  looksLikeXmltv = false;
  isWhole = false;
  private readonly lists = dictionary<Programme[]>();
  private carry = '';
  private readonly channels = new Elements('channel');
  private readonly programmes = new Elements('programme');
  private readonly bracket = new Finder('>');

  constructor(private readonly options: XmltvOptions) {}

  push(piece: string): void {
    const text = this.carry + piece;
    this.looksLikeXmltv ||= /<tv[\s>]/.test(text);
    this.isWhole ||= text.includes('</tv>');
    for (const finder of [this.channels.start, this.channels.end, this.programmes.start, this.programmes.end])
      finder.begin(text);
    this.bracket.begin(text);
    this.carry = text.slice(this.readElements(text));
  }

  end(): IptvGuide {
    this.carry = '';
    const { from, to } = this.options;
    return { schemaVersion: GUIDE_SCHEMA_VERSION, from, to, channels: this.lists };
  }

  /** Tells from where on the text is still needed. */
  private readElements(text: string): number {
    let at = 0;
    for (;;) {
      const programme = this.programmes.next(text, at);
      const channel = this.channels.next(text, at);
      const isProgramme = programme >= 0 && (channel < 0 || programme < channel);
      const start = isProgramme ? programme : channel;
      if (start < 0) break;
      const tagEnd = this.bracket.from(start);
      const elements = isProgramme ? this.programmes : this.channels;
      let bodyEnd = tagEnd;
      if (tagEnd >= 0 && text.charCodeAt(tagEnd - 1) !== 47) {
        // An element that was never closed ends where the next one begins.
        const close = elements.end.from(tagEnd);
        const follower = this.nextStart(text, tagEnd);
        bodyEnd = follower >= 0 && (close < 0 || follower < close) ? follower : close;
      }
      if (bodyEnd < 0) {
        if (text.length - start <= MAX_ELEMENT) return start;
        at = start + 1;
        continue;
      }
      if (isProgramme) this.onProgramme(text, start, tagEnd, bodyEnd);
      else this.onChannel(text, start, tagEnd, bodyEnd);
      at = bodyEnd;
    }
    const stub = text.lastIndexOf('<');
    return stub >= at && text.length - stub < MAX_STUB ? stub : text.length;
  }

  private nextStart(text: string, from: number): number {
    const programme = this.programmes.next(text, from);
    const channel = this.channels.next(text, from);
    return programme < 0 || channel < 0 ? Math.max(programme, channel) : Math.min(programme, channel);
  }

  private onChannel(text: string, start: number, tagEnd: number, bodyEnd: number): void {
    this.looksLikeXmltv = true;
    const id = attributesIn(text, start, tagEnd).id;
    if (!id) return;
    const { keep, matchNames } = this.options;
    for (const label of textsOf(text.slice(tagEnd + 1, bodyEnd), 'display-name')) {
      const name = label.toLowerCase();
      if (!this.names.has(name)) this.names.set(name, copied(id));
      if (matchNames?.has(name)) keep?.add(copied(id));
    }
  }

  private onProgramme(text: string, start: number, tagEnd: number, bodyEnd: number): void {
    this.looksLikeXmltv = true;
    const { from, to, keep, collect, maxPerChannel = 4 } = this.options;
    const tag = attributesIn(text, start, tagEnd);
    const id = tag.channel;
    if (!id || (keep && !keep.has(id))) return;
    const begins = parseXmltvTime(tag.start ?? '');
    const ends = parseXmltvTime(tag.stop ?? '');
    if (!(ends > begins)) return;
    const isCollected = !!collect && ends > collect.from && begins < collect.to;
    const isShown = ends > from && begins < to;
    if (!isCollected && !isShown) return;
    const body = text.slice(tagEnd + 1, bodyEnd);
    const title = textOfChild(body, 'title');
    if (isCollected && title) collect?.add(id, begins, ends, title);
    if (!isShown) return;

    this.lists[id] ??= [];
    const list = this.lists[id];
    let place = list.length;
    while (place > 0 && (list[place - 1]?.start ?? 0) >= begins) place--;
    if (place >= maxPerChannel || list[place]?.start === begins) return;
    const description = shortened(textOfChild(body, 'desc'), MAX_DESCRIPTION);
    const programme = { start: begins, stop: ends, title: copied(title || NO_TITLE) };
    list.splice(place, 0, description ? { ...programme, description: copied(description) } : programme);
    if (list.length > maxPerChannel) list.pop();
  }
}

export async function parseXmltv(texts: AsyncIterable<string>, options: XmltvOptions): Promise<XmltvResult> {
  const parser = new XmltvWindowParser(options);
  for await (const text of texts) parser.push(text);
  const guide = parser.end();
  const { names, looksLikeXmltv, isWhole } = parser;
  return { guide, names, looksLikeXmltv, isWhole };
}
