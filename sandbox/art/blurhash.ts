import type { ImageType } from '@jellyfin/sdk/lib/generated-client/models';
import { encode } from 'blurhash';
import type { Art } from '../jellyfin/model';
import { chance } from '../seed/random';
import { mix, type Palette } from './colour';
import { roomLight } from './portrait';
import { sceneLight } from './still';

/** From a picture's upper edge to its lower one. Painting each picture to learn this takes far too long. */
const bandsOf = ({ sky: [top, middle, low], haze, near }: Palette) => [
  top,
  middle,
  low,
  mix(low, haze, 0.5),
  mix(haze, near, 0.5),
  near,
];

const known = new Map<string, string>();

/** The colours of a picture's light, as a blur. */
export const blurhashOf = (art: Art, type: ImageType): string => {
  const portrait = art.style === 'person' || art.style === 'artist';
  const seed = type === 'Primary' ? art.seed : `${art.seed} wide`;
  const key = `${portrait ? art.style : art.look} ${seed}`;
  const found = known.get(key);
  if (found) return found;
  const { colours } = portrait ? roomLight(chance(key)) : sceneLight(art.look, seed);
  const bands = bandsOf(colours);
  const made = encode(Uint8ClampedArray.from(bands.flatMap((band) => [...band, 255])), 1, bands.length, 1, 4);
  known.set(key, made);
  return made;
};
