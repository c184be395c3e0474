/** A part of an MP4 file. All places are in bytes. */
export type Box = { type: string; at: number; body: number; end: number };

export const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
export const long = (data: DataView, at: number) => data.getUint32(at) * 2 ** 32 + data.getUint32(at + 4);
export const typeAt = (data: DataView, at: number) =>
  String.fromCharCode(...[0, 1, 2, 3].map((place) => data.getUint8(at + place)));

export function boxesIn(data: DataView, from: number, to: number): Box[] {
  const boxes: Box[] = [];
  for (let at = from; at + 8 <= to; ) {
    const end = at + Math.max(8, data.getUint32(at));
    boxes.push({ type: typeAt(data, at + 4), at, body: at + 8, end });
    at = end;
  }
  return boxes;
}
/** The first box at this path of types. */
export function find(data: DataView, { body, end }: Box, ...path: string[]): Box | undefined {
  const found = boxesIn(data, body, end).find(({ type }) => type === path[0]);
  return found && path.length > 1 ? find(data, found, ...path.slice(1)) : found;
}
