import { type Canvas, createCanvas, type SKRSContext2D } from '@napi-rs/canvas';
import { type Chance, chance } from '../seed/random';
import { type Colour, css, mix, type Palette, WHITE } from './colour';

export type Draw = SKRSContext2D;
/** Where and with what a scene is painted. `w` and `h` are its size, `s` its scale: the shorter side by 600. */
export type Easel = { draw: Draw; w: number; h: number; s: number; luck: Chance; colours: Palette };

const TILE = 256;

/** Soft noise that joins at its edges, made once: clouds, nebulae, stains. */
const noise = (cells: number, octaves: number, seed: string): Float32Array => {
  const out = new Float32Array(TILE * TILE);
  let total = 0;
  for (let octave = 0, level = 1; octave < octaves; octave++, cells *= 2, level *= 0.52) {
    const luck = chance(`${seed} ${octave}`);
    const grid = Float32Array.from({ length: cells * cells }, () => luck.next() * level);
    total += level;
    for (let y = 0; y < TILE; y++) {
      const gy = (y / TILE) * cells;
      const above = Math.floor(gy) * cells;
      const below = ((Math.floor(gy) + 1) % cells) * cells;
      const ty = smooth(gy % 1);
      for (let x = 0; x < TILE; x++) {
        const gx = (x / TILE) * cells;
        const left = Math.floor(gx);
        const right = (left + 1) % cells;
        const tx = smooth(gx % 1);
        const top = (grid[above + left] as number) * (1 - tx) + (grid[above + right] as number) * tx;
        const low = (grid[below + left] as number) * (1 - tx) + (grid[below + right] as number) * tx;
        out[y * TILE + x] = (out[y * TILE + x] as number) + top * (1 - ty) + low * ty;
      }
    }
  }
  return out.map((value) => value / total);
};
const smooth = (t: number) => t * t * (3 - 2 * t);

/** How dense each cloth is, by place. */
const CLOTHS = {
  thin: () => {
    const values = noise(4, 6, 'thin');
    return (at: number) => ((values[at] as number) - 0.5) * 2.8;
  },
  thick: () => {
    const values = noise(4, 6, 'thick');
    return (at: number) => ((values[at] as number) - 0.43) * 4;
  },
  grain: () => {
    const luck = chance('grain');
    return () => luck.next() * 0.5;
  },
};
type Cloth = keyof typeof CLOTHS;

const cloths = new Map<string, Canvas>();
/** A tile of cloud or grain in one colour. Clouds thin out towards its upper and lower edge. */
const cloth = (kind: Cloth, colour: Colour = WHITE): Canvas => {
  const key = `${kind} ${css(colour)}`;
  const known = cloths.get(key);
  if (known) return known;
  const canvas = createCanvas(TILE, TILE);
  const draw = canvas.getContext('2d');
  if (css(colour) === css(WHITE)) {
    const density = CLOTHS[kind]();
    const image = draw.createImageData(TILE, TILE);
    for (let at = 0; at < TILE * TILE; at++) {
      const edge =
        kind === 'grain' ? 1 : Math.min(1, 2.4 * Math.sin((Math.PI * Math.floor(at / TILE)) / TILE));
      image.data.fill(255, at * 4, at * 4 + 3);
      image.data[at * 4 + 3] = Math.max(0, Math.min(255, density(at) * edge * 255));
    }
    draw.putImageData(image, 0, 0);
  } else {
    draw.drawImage(cloth(kind), 0, 0);
    draw.globalCompositeOperation = 'source-in';
    draw.fillStyle = css(colour);
    draw.fillRect(0, 0, TILE, TILE);
  }
  if (cloths.size > 60) cloths.clear();
  cloths.set(key, canvas);
  return canvas;
};

/** Clouds over a part of the picture, flatter towards the horizon. */
export const addClouds = (
  { draw, w, luck }: Easel,
  colour: Colour,
  {
    top = 0,
    bottom,
    strength = 0.7,
    kind = 'thin' as 'thin' | 'thick',
    flat = 0.35,
  }: { top?: number; bottom: number; strength?: number; kind?: 'thin' | 'thick'; flat?: number },
) => {
  const tile = cloth(kind, colour);
  const rows = 3;
  draw.save();
  draw.beginPath();
  draw.rect(0, top, w, bottom - top);
  draw.clip();
  for (let row = 0; row < rows; row++) {
    const depth = row / rows;
    const height = (bottom - top) * (1 - depth * 0.65) * 0.9;
    const width = Math.max(w * 1.6, height / flat) * (1 - depth * 0.3);
    draw.globalAlpha = strength * (1 - depth * 0.35);
    const x = -luck.next() * width;
    const y = bottom - (bottom - top) * (1 - depth * 0.7);
    draw.drawImage(tile, x, y, width, height);
    draw.drawImage(tile, x + width, y, width, height);
  }
  draw.restore();
};

export const fillSky = ({ draw, w, h, colours }: Easel, horizon = h) => {
  const [top, middle, low] = colours.sky;
  const sky = draw.createLinearGradient(0, 0, 0, horizon);
  sky.addColorStop(0, css(top));
  sky.addColorStop(0.55, css(middle));
  sky.addColorStop(1, css(low));
  draw.fillStyle = sky;
  draw.fillRect(0, 0, w, h);
};

export const glow = (draw: Draw, x: number, y: number, radius: number, colour: Colour, strength = 1) => {
  const light = draw.createRadialGradient(x, y, 0, x, y, radius);
  light.addColorStop(0, css(colour, strength));
  light.addColorStop(0.25, css(colour, strength * 0.45));
  light.addColorStop(0.6, css(colour, strength * 0.12));
  light.addColorStop(1, css(colour, 0));
  draw.save();
  draw.globalCompositeOperation = 'screen';
  draw.fillStyle = light;
  draw.fillRect(x - radius, y - radius, radius * 2, radius * 2);
  draw.restore();
};

/** Sun or moon with its light around it. */
export const addSun = (
  { draw, s, colours, luck }: Easel,
  x: number,
  y: number,
  size = luck.between(20, 58),
) => {
  const radius = size * s;
  glow(draw, x, y, radius * 9, colours.light, colours.dark ? 0.35 : 0.6);
  draw.fillStyle = css(colours.light, 0.96);
  draw.beginPath();
  draw.arc(x, y, radius, 0, Math.PI * 2);
  draw.fill();
  if (colours.dark) {
    // The moon's seas.
    draw.save();
    draw.clip();
    draw.globalAlpha = 0.16;
    draw.drawImage(cloth('thick', colours.sky[1]), x - radius * 2, y - radius * 2, radius * 4, radius * 4);
    draw.restore();
  }
};

export const addStars = ({ draw, w, luck, s }: Easel, bottom: number, count = 160) => {
  for (let n = 0; n < count; n++) {
    const y = luck.next() ** 1.4 * bottom;
    const size = luck.next() ** 6 * 2 * s + 0.5 * s;
    draw.fillStyle = css(WHITE, luck.between(0.2, 0.95) * (1 - (y / bottom) * 0.8));
    draw.fillRect(luck.next() * w, y, size, size);
  }
};

/** A skyline of mountains or hills, as heights across the picture. */
export const ridge = (luck: Chance, points: number, rough: number): number[] => {
  const line = new Array<number>(points + 1).fill(0);
  line[0] = luck.next();
  line[points] = luck.next();
  let reach = 0.5;
  for (let step = points; step > 1; step /= 2, reach *= rough)
    for (let at = step / 2; at < points; at += step)
      line[at] =
        ((line[at - step / 2] as number) + (line[at + step / 2] as number)) / 2 + (luck.next() - 0.5) * reach;
  const low = Math.min(...line);
  const range = Math.max(...line) - low || 1;
  return line.map((value) => (value - low) / range);
};

/** Fills everything under a line of heights; `top` is where its highest point stands. */
export const fillRidge = (
  draw: Draw,
  line: readonly number[],
  w: number,
  h: number,
  top: number,
  height: number,
  fill: string | CanvasGradient,
) => {
  draw.beginPath();
  draw.moveTo(0, h);
  line.forEach((value, at) => {
    draw.lineTo((at / (line.length - 1)) * w, top + (1 - value) * height);
  });
  draw.lineTo(w, h);
  draw.closePath();
  draw.fillStyle = fill as string;
  draw.fill();
};
type CanvasGradient = ReturnType<Draw['createLinearGradient']>;

/** Layers that fade into the haze the farther they are; `paint` draws each, 0 being the farthest. */
export const inLayers = (
  colours: Palette,
  count: number,
  paint: (colour: Colour, depth: number, at: number) => void,
) => {
  for (let at = 0; at < count; at++) {
    const depth = count === 1 ? 1 : at / (count - 1);
    paint(mix(colours.haze, colours.near, 0.12 + 0.88 * depth ** 1.25), depth, at);
  }
};

/** A standing person seen from behind, by the ground point and the height. */
export const addFigure = (
  draw: Draw,
  x: number,
  y: number,
  height: number,
  colour: Colour,
  { coat = true, lean = 0 } = {},
) => {
  const u = height / 8;
  draw.save();
  draw.translate(x, y);
  draw.rotate(lean);
  draw.fillStyle = css(colour);
  draw.beginPath();
  draw.ellipse(0, -7.35 * u, 0.5 * u, 0.62 * u, 0, 0, Math.PI * 2);
  draw.fill();
  draw.beginPath();
  draw.moveTo(-0.22 * u, -6.9 * u);
  draw.bezierCurveTo(-1.25 * u, -6.5 * u, -1.15 * u, -5.6 * u, -1.05 * u, -3.6 * u);
  if (coat) {
    draw.lineTo(-1.25 * u, -1.7 * u);
    draw.lineTo(1.2 * u, -1.7 * u);
  } else {
    draw.lineTo(-0.8 * u, -3.4 * u);
    draw.lineTo(0.8 * u, -3.4 * u);
  }
  draw.lineTo(1.05 * u, -3.6 * u);
  draw.bezierCurveTo(1.15 * u, -5.6 * u, 1.25 * u, -6.5 * u, 0.22 * u, -6.9 * u);
  draw.closePath();
  draw.fill();
  const hip = coat ? 1.8 : 3.5;
  draw.fillRect(-0.72 * u, -hip * u, 0.6 * u, hip * u);
  draw.fillRect(0.12 * u, -hip * u, 0.6 * u, hip * u);
  draw.restore();
};

/** A conifer by its foot and height. */
export const addPine = (draw: Draw, luck: Chance, x: number, y: number, height: number, colour: string) => {
  draw.fillStyle = colour;
  draw.beginPath();
  const width = height * luck.between(0.16, 0.24);
  const tiers = 9;
  draw.moveTo(x, y - height);
  for (let tier = 1; tier <= tiers; tier++) {
    const reach = (tier / tiers) ** 0.9 * width * luck.between(0.8, 1.15);
    const drop = y - height + (tier / tiers) * height * 0.94;
    draw.lineTo(x + reach, drop);
    draw.lineTo(x + reach * 0.45, drop - height * 0.025);
  }
  draw.lineTo(x + height * 0.012, y);
  draw.lineTo(x - height * 0.012, y);
  for (let tier = tiers; tier >= 1; tier--) {
    const reach = (tier / tiers) ** 0.9 * width * luck.between(0.8, 1.15);
    const drop = y - height + (tier / tiers) * height * 0.94;
    draw.lineTo(x - reach * 0.45, drop - height * 0.025);
    draw.lineTo(x - reach, drop);
  }
  draw.closePath();
  draw.fill();
};

/** A bare tree, branching at random. */
export const addBareTree = (
  draw: Draw,
  luck: Chance,
  x: number,
  y: number,
  height: number,
  colour: string,
) => {
  draw.strokeStyle = colour;
  draw.lineCap = 'round';
  const grow = (x0: number, y0: number, angle: number, length: number, width: number, depth: number) => {
    const x1 = x0 + Math.sin(angle) * length;
    const y1 = y0 - Math.cos(angle) * length;
    draw.lineWidth = width;
    draw.beginPath();
    draw.moveTo(x0, y0);
    draw.quadraticCurveTo(
      x0 + Math.sin(angle) * length * 0.5 + luck.between(-0.08, 0.08) * length,
      y0 - Math.cos(angle) * length * 0.5,
      x1,
      y1,
    );
    draw.stroke();
    if (depth === 0) return;
    for (let branch = 0; branch < (depth > 3 ? 2 : 3); branch++)
      grow(
        x1,
        y1,
        angle + luck.between(-0.75, 0.75),
        length * luck.between(0.6, 0.82),
        width * 0.64,
        depth - 1,
      );
  };
  grow(x, y, luck.between(-0.08, 0.08), height * 0.26, height * 0.045, 6);
};

/** A darker band behind lettering, from where it begins to where it is strongest. */
export const shade = (
  { draw, w, h }: Pick<Easel, 'draw' | 'w' | 'h'>,
  from: number,
  to: number,
  strength = 0.85,
  colour: Colour = [4, 5, 10],
) => {
  const band = draw.createLinearGradient(0, from * h, 0, to * h);
  band.addColorStop(0, css(colour, 0));
  band.addColorStop(0.6, css(colour, strength * 0.7));
  band.addColorStop(1, css(colour, strength));
  draw.fillStyle = band;
  draw.fillRect(0, Math.min(from, to) * h, w, Math.abs(to - from) * h);
};

/** The look of film: darker corners and a fine grain. */
export const finish = ({ draw, w, h }: Easel, { corners = 0.42, grain = 0.09 } = {}) => {
  const shade = draw.createRadialGradient(
    w / 2,
    h * 0.46,
    Math.min(w, h) * 0.42,
    w / 2,
    h * 0.5,
    Math.hypot(w, h) * 0.58,
  );
  shade.addColorStop(0, 'rgba(0,0,0,0)');
  shade.addColorStop(1, `rgba(4,4,10,${corners})`);
  draw.fillStyle = shade;
  draw.fillRect(0, 0, w, h);
  draw.save();
  draw.globalCompositeOperation = 'overlay';
  draw.globalAlpha = grain;
  const tile = cloth('grain');
  for (let y = 0; y < h; y += TILE) for (let x = 0; x < w; x += TILE) draw.drawImage(tile, x, y);
  draw.restore();
};

/** Streaks of rain or flakes of snow. */
export const addRain = ({ draw, w, h, s, luck }: Easel, colour: Colour, count = 260) => {
  draw.lineCap = 'butt';
  for (let n = 0; n < count; n++) {
    const length = luck.between(14, 60) * s;
    const x = luck.next() * w * 1.1;
    const y = luck.next() * h;
    draw.strokeStyle = css(colour, luck.between(0.05, 0.28));
    draw.lineWidth = luck.between(0.6, 1.6) * s;
    draw.beginPath();
    draw.moveTo(x, y);
    draw.lineTo(x - length * 0.16, y + length);
    draw.stroke();
  }
};
export const addSnow = ({ draw, w, h, s, luck }: Easel, count = 220) => {
  for (let n = 0; n < count; n++) {
    const near = luck.next() ** 5;
    draw.fillStyle = css(WHITE, 0.25 + 0.55 * luck.next() * (1 - near * 0.6));
    draw.beginPath();
    draw.arc(luck.next() * w, luck.next() * h, (0.8 + near * 9) * s, 0, Math.PI * 2);
    draw.fill();
  }
};
