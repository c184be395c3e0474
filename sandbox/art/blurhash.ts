import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ImageType } from '@jellyfin/sdk/lib/generated-client/models';
import { encode } from 'blurhash';
import type { Art } from '../jellyfin/model';
import { paint } from './picture';

export const BLURHASH_FILE = join(import.meta.dirname, 'blurhashes.generated.json');

/** Worked out beforehand for everything seeded, since a long list needs hundreds; the rest on first use. */
const known = new Map<string, string>(Object.entries(JSON.parse(readFileSync(BLURHASH_FILE, 'utf8'))));

export const blurhashKey = (art: Art, type: ImageType) => `${art.style} ${art.look} ${art.seed} ${type}`;

export const drawBlurhash = (art: Art, type: ImageType): string => {
  const canvas = paint(art, type, 32);
  const { width, height } = canvas;
  const { data } = canvas.getContext('2d').getImageData(0, 0, width, height);
  return width > height ? encode(data, width, height, 4, 3) : encode(data, width, height, 3, 4);
};

export const blurhashOf = (art: Art, type: ImageType): string => {
  const key = blurhashKey(art, type);
  const found = known.get(key);
  if (found) return found;
  const made = drawBlurhash(art, type);
  known.set(key, made);
  return made;
};
