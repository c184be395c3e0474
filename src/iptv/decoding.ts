// Texts of providers are mostly UTF-8, whatever they say. What isn't comes from old Windows machines.

/** What stands for the bytes from 0x80 to 0x9f there. */
const WINDOWS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ';
const UNREADABLE = '\ufffd';
/** Engines take no more arguments at once. */
const MOST_CODES = 4000;

/** How many bytes a character has that begins with this one; 0 where none can. */
const lengthOf = (byte: number): number =>
  byte < 0x80 ? 1 : byte < 0xc2 ? 0 : byte < 0xe0 ? 2 : byte < 0xf0 ? 3 : byte < 0xf5 ? 4 : 0;

/** The character at this place; null where the bytes are none. */
function characterAt(bytes: Uint8Array, at: number, length: number): number | null {
  if (!length) return null;
  let character = (bytes[at] ?? 0) & (length === 1 ? 0x7f : 0xff >> (length + 1));
  for (let next = at + 1; next < at + length; next++) {
    const byte = bytes[next] ?? 0;
    if ((byte & 0xc0) !== 0x80) return null;
    character = (character << 6) | (byte & 0x3f);
  }
  return character <= 0x10ffff ? character : null;
}

/** Character by character: those of UTF-8, and for all other bytes those of old Windows. */
function mixedText(bytes: Uint8Array): string {
  let text = '';
  let codes: number[] = [];
  for (let at = 0; at < bytes.length; ) {
    const byte = bytes[at] ?? 0;
    const length = lengthOf(byte);
    const character = characterAt(bytes, at, length);
    if (character === null) codes.push(byte < 0xa0 ? WINDOWS.charCodeAt(byte - 0x80) : byte);
    else if (character < 0x10000) codes.push(character);
    else codes.push(0xd7c0 + (character >> 10), 0xdc00 + (character & 0x3ff));
    at += character === null ? 1 : length;
    if (codes.length < MOST_CODES) continue;
    text += String.fromCharCode(...codes);
    codes = [];
  }
  return text + String.fromCharCode(...codes);
}

export function textOf(bytes: Uint8Array): string {
  const text = new TextDecoder().decode(bytes);
  return text.includes(UNREADABLE) ? mixedText(bytes) : text;
}

/** For bytes that come in pieces, which end anywhere. */
export class Decoding {
  private rest = new Uint8Array(0);

  push(piece: Uint8Array): string {
    const bytes = new Uint8Array(this.rest.length + piece.length);
    bytes.set(this.rest);
    bytes.set(piece, this.rest.length);
    let end = bytes.length;
    for (let back = 1; back <= Math.min(3, bytes.length); back++) {
      const byte = bytes[bytes.length - back] ?? 0;
      if ((byte & 0xc0) === 0x80) continue;
      if (lengthOf(byte) > back) end = bytes.length - back;
      break;
    }
    this.rest = bytes.slice(end);
    return textOf(bytes.subarray(0, end));
  }

  end(): string {
    return textOf(this.rest);
  }
}

/** Of an attribute: letters, digits and _ : . - */
export const isNameLetter = (code: number) =>
  (code >= 97 && code <= 122) ||
  (code >= 65 && code <= 90) ||
  (code >= 48 && code <= 58) ||
  code === 95 ||
  code === 46 ||
  code === 45;
