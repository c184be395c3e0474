import { type Canvas, createCanvas } from '@napi-rs/canvas';
import type { Art } from '../jellyfin/model';
import { chance } from '../seed/random';
import { type Easel, finish, glow, shade } from './brush';
import { css, hex, luminance, mix, WHITE } from './colour';
import { type Face, faceFor, MONO, SMALL, setText } from './lettering';
import { paintScene } from './still';

type Cover = {
  art: Art;
  easel: Easel;
  face: Face;
  name: (colour: string, place?: 'top' | 'bottom' | 'middle') => void;
};

const STYLES: ((cover: Cover) => void)[] = [
  // A place, and small type in a corner.
  ({ easel, name }) => {
    finish(easel, { corners: 0.3, grain: 0.14 });
    shade(easel, 0.5, 1.001, 0.7);
    name(css(WHITE, 0.95), 'bottom');
  },
  // Rings.
  ({ easel, name }) => {
    const { draw, w, luck, colours } = easel;
    const ground = mix(colours.near, colours.sky[0], 0.5);
    draw.fillStyle = css(ground);
    draw.fillRect(0, 0, w, w);
    const rings = luck.whole(7, 16);
    for (let n = rings; n > 0; n--) {
      draw.fillStyle = css(
        n % 2
          ? mix(colours.sky[1], colours.sky[2], n / rings)
          : mix(colours.light, colours.sky[2], n / rings),
      );
      draw.beginPath();
      draw.arc(w / 2, w * 0.4, (w * 0.32 * n) / rings, 0, Math.PI * 2);
      draw.fill();
    }
    finish(easel, { corners: 0.2, grain: 0.16 });
    name(css(WHITE), 'bottom');
  },
  // The scene cut into strips that slipped.
  ({ easel, name }) => {
    const { draw, w, luck } = easel;
    const scene = createCanvas(w, w);
    scene.getContext('2d').drawImage(draw.canvas, 0, 0);
    const strips = luck.whole(6, 18);
    for (let n = 0; n < strips; n++) {
      const at = (n / strips) * w;
      const slip = Math.sin(n * luck.between(0.4, 0.6)) * w * 0.16;
      for (const x of [slip, slip - Math.sign(slip || 1) * w])
        draw.drawImage(scene, 0, at, w, w / strips + 1, x, at, w, w / strips + 1);
    }
    finish(easel, { corners: 0.3, grain: 0.16 });
    shade(easel, 0.4, -0.001, 0.6);
    name(css(WHITE, 0.95), 'top');
  },
  // A paper cover with a small picture.
  ({ easel, name }) => {
    const { draw, w, colours } = easel;
    const scene = createCanvas(w, w);
    scene.getContext('2d').drawImage(draw.canvas, 0, 0);
    const paper = mix(hex('#efe6d4'), colours.sky[2], 0.25);
    draw.fillStyle = css(paper);
    draw.fillRect(0, 0, w, w);
    draw.drawImage(scene, w * 0.2, w * 0.2, w * 0.6, w * 0.6, w * 0.2, w * 0.14, w * 0.6, w * 0.6);
    finish(easel, { corners: 0.12, grain: 0.12 });
    name(css(mix(colours.near, [0, 0, 0], 0.2)), 'bottom');
  },
  // Soft light, nothing else.
  ({ easel, name }) => {
    const { draw, w, luck, colours } = easel;
    draw.fillStyle = css(mix(colours.sky[0], colours.near, 0.3));
    draw.fillRect(0, 0, w, w);
    for (const colour of [colours.sky[1], colours.sky[2], colours.haze, colours.light])
      glow(draw, luck.next() * w, luck.next() * w, w * luck.between(0.5, 0.95), colour, 0.9);
    finish(easel, { corners: 0.1, grain: 0.2 });
    const pale = luminance(mix(colours.sky[1], colours.sky[2], 0.5)) > 0.68;
    name(css(pale ? mix(colours.near, [0, 0, 0], 0.3) : WHITE, 0.96), 'middle');
  },
  // Bars of sound.
  ({ easel, name }) => {
    const { draw, w, luck, colours } = easel;
    const ground = luck.next() < 0.5 ? mix(colours.near, [0, 0, 0], 0.3) : mix(colours.sky[2], WHITE, 0.4);
    draw.fillStyle = css(ground);
    draw.fillRect(0, 0, w, w);
    const bars = luck.whole(14, 34);
    for (let n = 0; n < bars; n++) {
      const height = w * (0.08 + 0.5 * Math.abs(Math.sin(n * 0.5) * Math.cos(n * 0.17 + luck.next())));
      draw.fillStyle = css(mix(colours.sky[1], colours.light, n / bars));
      draw.fillRect(w * (0.1 + (0.8 * n) / bars), w * 0.45 - height / 2, (w * 0.8 * 0.62) / bars, height);
    }
    finish(easel, { corners: 0.15, grain: 0.14 });
    name(css(luminance(ground) > 0.5 ? colours.near : WHITE), 'bottom');
  },
];

export const paintAlbum = (art: Art, size: number): Canvas => {
  const canvas = createCanvas(size, size);
  const luck = chance(`cover ${art.seed}`);
  const easel = paintScene(canvas, art.look, art.seed);
  const face = faceFor(art.title, luck);
  const name: Cover['name'] = (colour, place = 'bottom') => {
    const { draw } = easel;
    const align = luck.next() < 0.5 ? ('left' as const) : ('center' as const);
    const box = { x: size * 0.07, width: size * 0.86, align };
    const top = place === 'top' ? 0.06 : place === 'middle' ? 0.38 : 0.77;
    draw.fillStyle = colour;
    const { bottom } = setText(
      draw,
      art.title,
      face,
      { ...box, y: size * top, height: size * 0.12 },
      size * 0.11,
    );
    const plain = /[\u0590-\u06ff]/.test(art.line ?? '') ? face : luck.next() < 0.5 ? SMALL : MONO;
    setText(
      draw,
      art.line ?? '',
      plain,
      { ...box, y: bottom + size * 0.012, height: size * 0.05 },
      size * 0.036,
    );
  };
  luck.pick(STYLES)({ art, easel, face, name });
  return canvas;
};

/** Bound in cloth: a frame, the title, a picture like a window. */
export const paintBook = (art: Art, size: number): Canvas => {
  const canvas = createCanvas(size, size);
  const easel = paintScene(canvas, art.look, art.seed);
  const { draw, colours } = easel;
  const scene = createCanvas(size, size);
  scene.getContext('2d').drawImage(canvas, 0, 0);
  const cloth = mix(colours.sky[0], colours.near, 0.35);
  const gold = mix(hex('#e8c98a'), colours.light, 0.3);
  draw.fillStyle = css(cloth);
  draw.fillRect(0, 0, size, size);
  draw.strokeStyle = css(gold);
  draw.lineWidth = size * 0.006;
  draw.strokeRect(size * 0.05, size * 0.05, size * 0.9, size * 0.9);
  draw.strokeRect(size * 0.065, size * 0.065, size * 0.87, size * 0.87);
  draw.save();
  draw.beginPath();
  draw.arc(size / 2, size * 0.34, size * 0.2, Math.PI, 0);
  draw.lineTo(size * 0.7, size * 0.52);
  draw.lineTo(size * 0.3, size * 0.52);
  draw.closePath();
  draw.clip();
  draw.drawImage(scene, size * 0.2, size * 0.1, size * 0.6, size * 0.6);
  draw.restore();
  draw.stroke();
  finish(easel, { corners: 0.25, grain: 0.2 });
  draw.fillStyle = css(gold);
  setText(
    draw,
    art.title,
    faceFor(art.title, chance(art.seed)),
    { x: size * 0.12, y: size * 0.58, width: size * 0.76, height: size * 0.2 },
    size * 0.1,
  );
  setText(
    draw,
    art.line ?? '',
    SMALL,
    { x: size * 0.12, y: size * 0.83, width: size * 0.76, height: size * 0.05 },
    size * 0.036,
  );
  return canvas;
};
