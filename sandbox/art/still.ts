import { type Canvas, createCanvas } from '@napi-rs/canvas';
import type { Art } from '../jellyfin/model';
import { chance } from '../seed/random';
import { type Easel, finish } from './brush';
import { paletteFor } from './colour';
import type { Light, Look, Scene } from './look';
import { desert, meadow, mountain, road, snow } from './sceneLand';
import { city, house, room, theatre } from './sceneTown';
import { coast, sea } from './sceneWater';
import { forest, jungle, sky, space } from './sceneWild';

const SCENES: Record<Scene, (easel: Easel) => void> = {
  coast,
  sea,
  city,
  mountain,
  forest,
  jungle,
  desert,
  meadow,
  snow,
  space,
  house,
  room,
  theatre,
  road,
  sky,
};

export type Size = { width: number; height: number };

/** The light that a scene begins with; `luck` goes on to its shapes. */
export const sceneLight = (look: Look, seed: string) => {
  const luck = chance(`${seed} ${look}`);
  return { luck, colours: paletteFor(look.split(' ')[1] as Light, luck.between(-14, 14)) };
};

/** Paints a place in its light; the same seed gives the same picture at every size. */
export const paintScene = (canvas: Canvas, look: Look, seed: string): Easel => {
  const { width: w, height: h } = canvas;
  const easel: Easel = {
    draw: canvas.getContext('2d'),
    w,
    h,
    s: Math.min(w, h) / 600,
    ...sceneLight(look, seed),
  };
  SCENES[look.split(' ')[0] as Scene](easel);
  return easel;
};

/** Other lights of the same story, for its further shots. */
const NEAR: Partial<Record<Light, Light[]>> = {
  dusk: ['dusk', 'night', 'gold', 'violet'],
  night: ['night', 'moon', 'blue', 'dusk'],
  day: ['day', 'gold', 'dawn', 'day'],
  rain: ['rain', 'night', 'storm', 'dusk'],
  violet: ['violet', 'night', 'dusk', 'blue'],
  gold: ['gold', 'dusk', 'day', 'dawn'],
};
const PLACES: Scene[] = ['house', 'road', 'room', 'forest', 'city', 'coast', 'mountain', 'meadow'];

/** One shot of a film: mostly its own place, now and then another. */
export const stillOf = (
  art: Art | undefined,
  name: string,
  shot: number,
  { width, height }: Size,
): Canvas => {
  const canvas = createCanvas(width, height);
  const seed = `${art?.seed ?? name} shot ${shot}`;
  const luck = chance(seed);
  const [scene, light] = (art?.look ?? 'sky dusk').split(' ') as [Scene, Light];
  const place = shot % 3 === 2 && scene !== 'space' ? luck.pick(PLACES) : scene;
  const lights = NEAR[light] ?? [light];
  finish(paintScene(canvas, `${place} ${shot === 0 ? light : luck.pick(lights)}`, seed));
  return canvas;
};
