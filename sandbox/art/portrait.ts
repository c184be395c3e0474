/*
 * Paints busts of invented people in front of a softly lit backdrop, alone or as a group. A seeded
 * luck passes through backdrop and then through each bust, so the same seed gives the same
 * picture, and an added or moved draw changes everything drawn after it. The backdrop's light
 * colour tints the lit side of each figure. Layers go on from back to front, and finish comes last
 * over the whole canvas.
 */
import { type Canvas, createCanvas } from '@napi-rs/canvas';
import type { Art } from '../jellyfin/model';
import { type Chance, chance } from '../seed/random';
import { type Draw, finish, glow } from './brush';
import { type Colour, css, hex, mix, paletteFor, WHITE } from './colour';
import type { Light } from './look';

const SKINS = ['#f3d3bd', '#e5b594', '#cf9873', '#b07a55', '#8a5a3c', '#643f2a', '#f0c9a8'].map(hex);
const HAIRS = ['#16120f', '#2b1d15', '#4a2d1b', '#7a4a26', '#b98a4a', '#a8401f', '#8f8c88', '#d9d4cb'].map(
  hex,
);
const CLOTHES = ['#22303f', '#6b2f36', '#2f4d46', '#c9b391', '#3c3350', '#1d1d22', '#a8653f', '#5a6f86'].map(
  hex,
);
const ROOMS: Light[] = ['dusk', 'blue', 'green', 'gold', 'fog', 'violet', 'dawn', 'red'];

type Hair = 'short' | 'long' | 'bun' | 'curls' | 'bob' | 'none' | 'scarf' | 'side';

/** A bust in soft light from one side. `u` is a tenth of its height. */
const bust = (draw: Draw, luck: Chance, x: number, foot: number, u: number, rim: Colour) => {
  // These picks are made before anything is painted, and their order is part of what a seed means:
  // swapping two of them gives every portrait another look.
  const skin = luck.pick(SKINS);
  const hair = luck.pick(HAIRS);
  const cloth = luck.pick(CLOTHES);
  // Listing 'short' twice weighs the pick towards it.
  const style = luck.pick<Hair>(['short', 'short', 'long', 'bun', 'curls', 'bob', 'none', 'scarf', 'side']);
  // With 1 the light falls from the left and with -1 from the right; the gradients, the nose and
  // the parting all follow this sign.
  const side = luck.next() < 0.5 ? -1 : 1;
  // The width and height are half measures from the centre of the head. The chin lies at 6.1 -
  // 1.86 = 4.24 units above the foot.
  const head = { x, y: foot - 6.1 * u, w: 1.42 * u, h: 1.86 * u };
  const shadow = mix(skin, [40, 20, 40], 0.34);

  const dark = css(hair);
  // Hair that hangs behind goes on first, so that shoulders, neck and face cover its middle. The
  // length is counted in units below the centre of the head.
  if (style === 'long' || style === 'bob' || style === 'scarf') {
    draw.fillStyle = style === 'scarf' ? css(mix(cloth, WHITE, 0.25)) : dark;
    const length = style === 'long' ? 4.2 : style === 'bob' ? 1.9 : 3;
    draw.beginPath();
    draw.moveTo(x - 1.75 * u, head.y + length * u);
    draw.bezierCurveTo(x - 2.4 * u, head.y - 1.4 * u, x - 1.4 * u, head.y - 2.6 * u, x, head.y - 2.5 * u);
    draw.bezierCurveTo(
      x + 1.4 * u,
      head.y - 2.6 * u,
      x + 2.4 * u,
      head.y - 1.4 * u,
      x + 1.75 * u,
      head.y + length * u,
    );
    draw.fill();
  }
  if (style === 'curls')
    for (let n = 0; n < 46; n++) {
      // The canvas's y axis points down, so angles from 0.88 to 2.12 half turns run over the crown
      // and a little below its ends on both sides.
      const angle = Math.PI * luck.between(0.88, 2.12);
      draw.fillStyle = css(mix(hair, rim, luck.next() * 0.14));
      draw.beginPath();
      draw.arc(
        x + Math.cos(angle) * 1.65 * u,
        head.y - 0.4 * u + Math.sin(angle) * 1.7 * u,
        luck.between(0.4, 0.7) * u,
        0,
        Math.PI * 2,
      );
      draw.fill();
    }
  if (style === 'bun') {
    draw.fillStyle = dark;
    draw.beginPath();
    draw.arc(x, head.y - 2.5 * u, 0.72 * u, 0, Math.PI * 2);
    draw.fill();
  }

  // Shoulders and neck.
  const body = draw.createLinearGradient(x - 3.4 * u * side, 0, x + 3.4 * u * side, 0);
  // The gradient starts on the lit side, so the first stop takes the tint of the light and the
  // last one sinks towards black.
  body.addColorStop(0, css(mix(cloth, rim, 0.28)));
  body.addColorStop(0.5, css(cloth));
  body.addColorStop(1, css(mix(cloth, [0, 0, 0], 0.45)));
  draw.fillStyle = body;
  draw.beginPath();
  draw.moveTo(x - 3.9 * u, foot);
  draw.bezierCurveTo(x - 3.8 * u, foot - 2.9 * u, x - 1.9 * u, foot - 3.1 * u, x - 0.75 * u, foot - 3.7 * u);
  draw.lineTo(x + 0.75 * u, foot - 3.7 * u);
  draw.bezierCurveTo(x + 1.9 * u, foot - 3.1 * u, x + 3.8 * u, foot - 2.9 * u, x + 3.9 * u, foot);
  draw.fill();
  // The neck starts above the chin, and the face painted later hides its upper end. All of it is
  // in the shadow colour, which sets it apart from the face.
  draw.fillStyle = css(shadow);
  draw.beginPath();
  draw.moveTo(x - 0.66 * u, head.y + 0.9 * u);
  draw.lineTo(x + 0.66 * u, head.y + 0.9 * u);
  draw.lineTo(x + 0.82 * u, foot - 3.55 * u);
  draw.quadraticCurveTo(x, foot - 2.5 * u, x - 0.82 * u, foot - 3.55 * u);
  draw.fill();

  // The head, half in shadow.
  const face = () => {
    // Only lays the path, from the chin up one side, over the crown and down the other; the caller
    // fills it.
    draw.beginPath();
    draw.moveTo(x, head.y + head.h);
    draw.bezierCurveTo(
      x - head.w * 0.72,
      head.y + head.h * 0.98,
      x - head.w,
      head.y + head.h * 0.35,
      x - head.w,
      head.y - head.h * 0.2,
    );
    draw.bezierCurveTo(
      x - head.w,
      head.y - head.h * 1.22,
      x + head.w,
      head.y - head.h * 1.22,
      x + head.w,
      head.y - head.h * 0.2,
    );
    draw.bezierCurveTo(
      x + head.w,
      head.y + head.h * 0.35,
      x + head.w * 0.72,
      head.y + head.h * 0.98,
      x,
      head.y + head.h,
    );
  };
  draw.fillStyle = css(shadow);
  // Ears come before the face, which covers their inner halves.
  for (const ear of [-1, 1]) {
    draw.beginPath();
    draw.ellipse(x + ear * head.w * 0.99, head.y + 0.12 * u, 0.24 * u, 0.42 * u, 0, 0, Math.PI * 2);
    draw.fill();
  }
  const light = draw.createLinearGradient(x - head.w * side, 0, x + head.w * side, 0);
  light.addColorStop(0, css(mix(skin, rim, 0.28)));
  light.addColorStop(0.45, css(skin));
  light.addColorStop(1, css(shadow));
  draw.fillStyle = light;
  face();
  draw.fill();

  // Features go on before the front hair, so the fringe can fall over them. A beard is possible
  // with just these three styles.
  features(draw, luck, head, u, { skin, hair, side, beard: ['short', 'none', 'side'].includes(style) });

  // The hair in front.
  draw.save();
  face();
  draw.lineWidth = 0.3 * u;
  draw.strokeStyle = dark;
  draw.fillStyle = style === 'scarf' ? css(mix(cloth, WHITE, 0.25)) : dark;
  if (style !== 'none') {
    draw.beginPath();
    // The parting moves 0.55 of the half width towards the shaded side, or stays in the middle.
    const part = style === 'side' || style === 'bob' ? side * 0.55 : 0;
    // A bob hangs lower on the forehead: 0.3 of the half height above the centre instead of 0.46.
    const fringe = head.y - head.h * (style === 'bob' ? 0.3 : 0.46);
    draw.moveTo(x - head.w * 1.12, head.y - head.h * 0.05);
    draw.bezierCurveTo(
      x - head.w * 1.2,
      head.y - head.h * 1.4,
      x + head.w * 1.2,
      head.y - head.h * 1.4,
      x + head.w * 1.12,
      head.y - head.h * 0.05,
    );
    draw.quadraticCurveTo(x + head.w * 0.92, fringe - 0.2 * u, x + part * head.w, fringe - 0.42 * u);
    draw.quadraticCurveTo(x - head.w * 0.92, fringe - 0.2 * u, x - head.w * 1.12, head.y - head.h * 0.05);
    draw.fill();
  }
  draw.restore();
};

type Head = { x: number; y: number; w: number; h: number };

const features = (
  draw: Draw,
  luck: Chance,
  { x, y, w, h }: Head,
  u: number,
  { skin, hair, side, beard }: { skin: Colour; hair: Colour; side: number; beard: boolean },
) => {
  // Lines are mixed from the skin itself, so they suit light and dark faces alike.
  const ink = css(mix(skin, [30, 14, 20], 0.82));
  const soft = css(mix(skin, [70, 30, 40], 0.4));
  draw.lineCap = 'round';
  for (const eye of [-1, 1]) {
    const ex = x + eye * w * 0.42;
    draw.strokeStyle = css(mix(hair, skin, 0.2));
    draw.lineWidth = 0.13 * u;
    draw.beginPath();
    draw.moveTo(ex - 0.3 * u, y - 0.22 * u);
    draw.quadraticCurveTo(ex, y - 0.4 * u, ex + 0.3 * u, y - 0.24 * u);
    draw.stroke();
    draw.fillStyle = ink;
    draw.beginPath();
    draw.ellipse(ex, y + 0.08 * u, 0.13 * u, 0.16 * u, 0, 0, Math.PI * 2);
    draw.fill();
  }
  draw.strokeStyle = soft;
  draw.lineWidth = 0.1 * u;
  draw.beginPath();
  draw.moveTo(x + side * 0.06 * u, y + 0.15 * u);
  // The nose is a single stroke that bows towards the shaded side.
  draw.quadraticCurveTo(x + side * 0.26 * u, y + 0.66 * u, x - side * 0.02 * u, y + 0.72 * u);
  draw.stroke();
  draw.strokeStyle = css(mix(skin, [150, 40, 50], 0.55));
  draw.lineWidth = 0.14 * u;
  const smile = luck.between(-0.02, 0.16) * u;
  draw.beginPath();
  draw.moveTo(x - 0.36 * u, y + 1.12 * u);
  // The middle of a quadratic curve moves half as far as its control point, hence the doubling: a
  // smile of 0.1 units puts the control point 0.2 lower and the middle of the mouth 0.1 lower.
  // Slightly negative values turn the corners down.
  draw.quadraticCurveTo(x, y + 1.12 * u + smile * 2, x + 0.36 * u, y + 1.12 * u);
  draw.stroke();
  // The draw stands before the beard test so that it happens for every face. The other way round,
  // styles without a beard would skip it and shift all later draws.
  if (luck.next() < 0.4 && beard) {
    draw.fillStyle = css(hair, 0.9);
    draw.beginPath();
    draw.moveTo(x - w * 0.93, y + h * 0.12);
    draw.bezierCurveTo(x - w * 0.8, y + h * 1.18, x + w * 0.8, y + h * 1.18, x + w * 0.93, y + h * 0.12);
    draw.quadraticCurveTo(x + w * 0.5, y + h * 0.52, x, y + h * 0.46);
    draw.quadraticCurveTo(x - w * 0.5, y + h * 0.52, x - w * 0.93, y + h * 0.12);
    draw.fill();
  }
  if (luck.next() < 0.24) {
    draw.strokeStyle = css([24, 22, 26], 0.9);
    draw.lineWidth = 0.08 * u;
    for (const eye of [-1, 1]) {
      draw.beginPath();
      draw.arc(x + eye * w * 0.42, y + 0.08 * u, 0.42 * u, 0, Math.PI * 2);
      draw.stroke();
    }
    draw.beginPath();
    // The bridge joins the inner rims. The half width is 1.42 units, so each rim ends 0.42 × 1.42
    // - 0.42, or about 0.18 units, from the middle.
    draw.moveTo(x - w * 0.42 + 0.42 * u, y + 0.05 * u);
    draw.lineTo(x + w * 0.42 - 0.42 * u, y + 0.05 * u);
    draw.stroke();
  }
};

/** The light that a portrait begins with; `luck` goes on to its faces. */
export const roomLight = (luck: Chance) => ({
  luck,
  colours: paletteFor(luck.pick(ROOMS), luck.between(-20, 20)),
});

const backdrop = (canvas: Canvas, luck: Chance) => {
  const draw = canvas.getContext('2d');
  const { width: w, height: h } = canvas;
  // The room is drawn from luck before the glow and the figures, so its colours depend on the seed
  // alone.
  const { colours } = roomLight(luck);
  const fill = draw.createLinearGradient(0, 0, 0, h);
  fill.addColorStop(0, css(mix(colours.sky[1], colours.sky[0], 0.35)));
  fill.addColorStop(1, css(mix(colours.sky[0], colours.near, 0.45)));
  draw.fillStyle = fill;
  draw.fillRect(0, 0, w, h);
  glow(draw, w * luck.between(0.2, 0.8), h * 0.3, w * 0.9, mix(colours.sky[2], colours.light, 0.3), 0.75);
  // The scale is the shorter side over 600: a canvas of 300 by 450 gives 0.5.
  return { draw, w, h, s: Math.min(w, h) / 600, luck, colours };
};

export const paintPerson = (art: Art, width: number, height: number): Canvas => {
  const canvas = createCanvas(width, height);
  const luck = chance(`person ${art.seed}`);
  const easel = backdrop(canvas, luck);
  // The foot lies 1% below the canvas, so no gap shows under the shoulders. The centre of the head
  // comes to 1.01 - 6.1 × 0.092, about 0.45 of the height.
  bust(easel.draw, luck, width / 2, height * 1.01, height * 0.092, easel.colours.light);
  finish(easel, { corners: 0.35, grain: 0.1 });
  return canvas;
};

/** One to four people who play together. */
export const paintArtist = (art: Art, size: number): Canvas => {
  const canvas = createCanvas(size, size);
  const luck = chance(`artist ${art.seed}`);
  const easel = backdrop(canvas, luck);
  const count = luck.pick([1, 1, 2, 3, 4]);
  // Each row holds as many places as there are people, with the outer ones first. Later busts are
  // painted over earlier ones, so those nearer the middle stand in front.
  const places = [[0.5], [0.33, 0.68], [0.24, 0.76, 0.5], [0.2, 0.8, 0.38, 0.63]][count - 1] ?? [0.5];
  places.forEach((place, at) => {
    // Runs from 0 for the first person to 1 for the last: 0, 0.5, 1 for three. The lower bound of
    // 1 avoids dividing zero by zero for a single person.
    const front = at / Math.max(1, count - 1);
    bust(
      easel.draw,
      luck,
      size * place,
      size * (1.02 + front * 0.05),
      size * (count === 1 ? 0.105 : 0.078 + front * 0.008),
      easel.colours.light,
    );
  });
  finish(easel, { corners: 0.4, grain: 0.14 });
  return canvas;
};
