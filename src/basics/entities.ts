const NAMED = new Map([
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['apos', "'"],
  ['nbsp', '\u00a0'],
  ['lrm', '\u200e'],
  ['rlm', '\u200f'],
]);

const character = (written: string, code: number): string =>
  code <= 0x10ffff ? String.fromCodePoint(code) : written;

/** The characters that web pages, guides and subtitles write as "&amp;" or "&#8230;"; others stay as they are. */
export const decodeEntities = (text: string): string =>
  text.replace(
    /&(?:([a-z]+)|#(\d+)|#x([\da-f]+));/gi,
    (written: string, name?: string, decimal?: string, hex?: string) =>
      name
        ? (NAMED.get(name.toLowerCase()) ?? written)
        : character(written, decimal ? Number(decimal) : Number.parseInt(hex ?? '', 16)),
  );
