import { type Canvas, createCanvas } from '@napi-rs/canvas';
import type { Art } from '../jellyfin/model';
import { chance } from '../seed/random';

/** One shot of a film, without any lettering. */
export const stillOf = (
  art: Art | undefined,
  name: string,
  shot: number,
  { width, height }: { width: number; height: number },
): Canvas => {
  const canvas = createCanvas(width, height);
  const draw = canvas.getContext('2d');
  const luck = chance(`${art?.seed ?? name} ${shot}`);
  const hue = luck.whole(0, 359);
  const sky = draw.createLinearGradient(0, 0, 0, height);
  sky.addColorStop(0, `hsl(${hue} 50% 20%)`);
  sky.addColorStop(1, `hsl(${(hue + 50) % 360} 60% 60%)`);
  draw.fillStyle = sky;
  draw.fillRect(0, 0, width, height);
  return canvas;
};
