/*
 * Caches encoded pictures as promises, so calls that come while one is still encoding share it and
 * paint nothing.
 */
import type { Canvas } from '@napi-rs/canvas';

export type Format = 'webp' | 'jpeg' | 'png';

/** Encoded pictures, the latest kept. */
const kept = new Map<string, Promise<Buffer>>();
let bytes = 0;
const LIMIT = 160_000_000;

export const encoded = (
  key: string,
  format: Format,
  quality: number,
  paint: () => Canvas,
): Promise<Buffer> => {
  const id = `${key} ${format} ${quality}`;
  const known = kept.get(id);
  if (known) return known;
  const canvas = paint();
  const made = format === 'png' ? canvas.encode('png') : canvas.encode(format, quality);
  kept.set(id, made);
  void made.then((data) => {
    bytes += data.length;
    // Past the limit the whole map is emptied, the newest picture included; callers keep the
    // promises they hold.
    if (bytes > LIMIT) {
      kept.clear();
      bytes = 0;
    }
  });
  return made;
};
