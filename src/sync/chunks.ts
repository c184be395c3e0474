// One long text, spread over several entries of a text-to-text map.

export type TextMap = Record<string, string>;

const SYNC_CHUNK_CHARS = 200_000;
const MAX_CHUNKS = 64;

export type ChunkCodec = {
  partsKey: string;
  chunkKey(index: number): string;
  isKey(key: string): boolean;
  encode(text: string): TextMap;
  /** Null unless the whole text is there. */
  decode(map: Readonly<Record<string, unknown>> | null | undefined): string | null;
  /** The map with this text in place of an earlier one. */
  withText(map: Readonly<Record<string, unknown>> | null | undefined, text: string): TextMap;
};

export function chunkCodec(prefix: string, size: number = SYNC_CHUNK_CHARS): ChunkCodec {
  const partsKey = `${prefix}.parts`;
  const chunkKey = (index: number) => `${prefix}.${index}`;
  const isKey = (key: string) =>
    key === partsKey || (key.startsWith(`${prefix}.`) && /^\d+$/.test(key.slice(prefix.length + 1)));

  function encode(text: string): TextMap {
    const count = Math.max(1, Math.ceil(text.length / size));
    const map: TextMap = {};
    for (let i = 0; i < count; i++)
      map[chunkKey(i)] = text.slice(cut(text, i * size), cut(text, (i + 1) * size));
    map[partsKey] = String(count);
    return map;
  }

  return {
    partsKey,
    chunkKey,
    isKey,
    encode,
    decode(map) {
      const count = Number(map?.[partsKey]);
      if (!map || !Number.isInteger(count) || count < 1 || count > MAX_CHUNKS) return null;
      const slices = Array.from({ length: count }, (_, i) => map[chunkKey(i)]);
      return slices.every((slice) => typeof slice === 'string') ? slices.join('') : null;
    },
    withText(map, text) {
      const others = Object.entries(map ?? {}).filter(
        (entry): entry is [string, string] => typeof entry[1] === 'string' && !isKey(entry[0]),
      );
      return { ...Object.fromEntries(others), ...encode(text) };
    },
  };
}

/** A cut never parts the two halves of a character: a server may refuse or replace half of one. */
const cut = (text: string, at: number) =>
  /^[\uD800-\uDBFF][\uDC00-\uDFFF]$/.test(text.slice(at - 1, at + 1)) ? at + 1 : at;
