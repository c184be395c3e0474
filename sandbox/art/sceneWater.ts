/*
 * Paints the open sea and a coast. Both scenes lay down sky, sun and clouds first, then water from
 * the horizon down, and only then the things that stand in or beside it. The sun's horizontal
 * position goes to the water as well, so the glitter falls beneath the sun. Ship, boat, lighthouse
 * and beach are separate helpers that receive their place from the scene.
 */
import { addClouds, addFigure, addStars, addSun, type Easel, fillRidge, fillSky, glow, ridge } from './brush';
import { css, hex, mix, WHITE } from './colour';

/** Water that mirrors the sky, brightest under the light. */
const water = ({ draw, w, h, s, luck, colours }: Easel, horizon: number, sunX: number, calm = 1) => {
  // An opaque base from the horizon to the lower edge, with the sky's colours in reverse order:
  // the low sky colour lies nearest the horizon.
  const [top, middle, low] = colours.sky;
  const fill = draw.createLinearGradient(0, horizon, 0, h);
  fill.addColorStop(0, css(mix(low, middle, 0.35)));
  fill.addColorStop(0.35, css(mix(middle, top, 0.4)));
  fill.addColorStop(1, css(mix(top, colours.near, 0.55)));
  draw.fillStyle = fill;
  draw.fillRect(0, horizon, w, h - horizon);
  for (let n = 0; n < 620; n++) {
    // The power crowds strokes towards the horizon, where they are also shortest: a draw of 0.25
    // gives depth 0.125.
    const depth = luck.next() ** 1.5;
    const y = horizon + (h - horizon) * depth;
    const width = (5 + depth * 110) * s * luck.between(0.4, 1);
    const x = luck.next() * w;
    // Equals 1 below the sun and falls off to both sides. The path widens from 0.07 of the width
    // at the horizon to 0.24 at the lower edge; at one such distance from the sun the value is
    // 0.37.
    const lit = Math.exp(-(((x - sunX) / (w * (0.07 + depth * 0.17))) ** 2));
    // Where lit is 0.16 or less no stroke can take the light colour, while straight under the sun
    // about 84 in 100 do. For the rest, a larger calm makes the strokes stronger.
    draw.fillStyle =
      lit * luck.next() > 0.16
        ? css(colours.light, 0.2 + 0.6 * lit)
        : css(luck.next() < 0.5 ? colours.near : low, 0.1 + 0.12 * calm);
    draw.beginPath();
    draw.ellipse(x, y, width / 2, (0.5 + depth * 2.6) * s, 0, 0, Math.PI * 2);
    draw.fill();
  }
};

export const sea = (easel: Easel) => {
  const { w, h, s, luck, colours } = easel;
  const horizon = h * luck.between(0.48, 0.6);
  const sunX = w * luck.between(0.25, 0.75);
  fillSky(easel, horizon);
  if (colours.dark) addStars(easel, horizon, 150);
  addSun(easel, sunX, horizon * luck.between(0.45, 0.92), luck.between(26, 60));
  addClouds(easel, mix(colours.light, colours.haze, 0.45), {
    bottom: horizon,
    strength: 0.85,
    kind: 'thick',
    flat: 0.3,
  });
  water(easel, horizon, sunX);
  const x = w * luck.between(0.3, 0.7);
  // One draw picks the subject: 40 in 100 a ship, 35 a boat, 25 a lighthouse. The ship sits close
  // to the horizon, and the boat lower down, so it seems nearer.
  const kind = luck.next();
  if (kind < 0.4) ship(easel, x, horizon + h * 0.012, 120 * s);
  else if (kind < 0.75) rowingBoat(easel, x, horizon + h * luck.between(0.1, 0.18), 74 * s);
  else lighthouse(easel, w * luck.pick([0.2, 0.8]), horizon + h * 0.03, 150 * s);
};

/**
 * Here x is the middle, y the waterline and size about half the length.
 */
const ship = ({ draw, colours }: Easel, x: number, y: number, size: number) => {
  draw.fillStyle = css(colours.near);
  draw.beginPath();
  draw.moveTo(x - size, y - size * 0.2);
  draw.lineTo(x + size * 1.05, y - size * 0.24);
  draw.lineTo(x + size * 0.86, y);
  draw.lineTo(x - size * 0.9, y);
  draw.closePath();
  draw.fill();
  draw.fillRect(x - size * 0.55, y - size * 0.44, size * 1.1, size * 0.24);
  draw.fillRect(x - size * 0.4, y - size * 0.6, size * 0.7, size * 0.18);
  draw.fillRect(x - size * 0.1, y - size * 0.84, size * 0.18, size * 0.28);
  // The lamps run from -0.5 to 0.51 of size, within the lower deck's 0.55 on either side.
  for (let n = 0; n < 15; n++) {
    draw.fillStyle = css(hex('#ffd27a'), 0.9);
    draw.fillRect(x - size * 0.5 + n * size * 0.07, y - size * 0.36, size * 0.03, size * 0.04);
  }
  glow(draw, x, y - size * 0.3, size * 1.3, hex('#ffb45a'), 0.3);
};

const rowingBoat = ({ draw, colours, s }: Easel, x: number, y: number, size: number) => {
  // A faint oval under the hull ties the boat to the water.
  draw.fillStyle = css(colours.near, 0.35);
  draw.beginPath();
  draw.ellipse(x, y + size * 0.16, size * 1.1, size * 0.12, 0, 0, Math.PI * 2);
  draw.fill();
  draw.fillStyle = css(colours.near);
  draw.beginPath();
  draw.moveTo(x - size, y - size * 0.22);
  draw.quadraticCurveTo(x, y - size * 0.02, x + size, y - size * 0.22);
  draw.quadraticCurveTo(x + size * 0.6, y + size * 0.16, x, y + size * 0.16);
  draw.quadraticCurveTo(x - size * 0.6, y + size * 0.16, x - size, y - size * 0.22);
  draw.fill();
  // Stands inside the hull in the same colour, so the legs merge with the boat.
  addFigure(draw, x, y + size * 0.1, size * 1.15, colours.near);
  draw.strokeStyle = css(colours.near);
  draw.lineWidth = 3 * s;
  draw.beginPath();
  draw.moveTo(x - size * 0.1, y - size * 0.4);
  draw.lineTo(x + size * 1.2, y + size * 0.14);
  draw.stroke();
};

const lighthouse = ({ draw, luck, colours, w, h }: Easel, x: number, y: number, size: number) => {
  draw.fillStyle = css(colours.near);
  draw.beginPath();
  // The rock reaches down to the canvas edge; y marks its flat top, where the tower stands.
  draw.moveTo(x - size * 0.8, h);
  draw.quadraticCurveTo(x - size * 0.7, y, x - size * 0.3, y);
  draw.lineTo(x + size * 0.35, y);
  draw.quadraticCurveTo(x + size * 0.8, y, x + size * 1.1, h);
  draw.fill();
  draw.beginPath();
  draw.moveTo(x - size * 0.14, y);
  draw.lineTo(x - size * 0.09, y - size);
  draw.lineTo(x + size * 0.09, y - size);
  draw.lineTo(x + size * 0.14, y);
  draw.fill();
  draw.fillRect(x - size * 0.13, y - size * 1.03, size * 0.26, size * 0.05);
  draw.fillRect(x - size * 0.07, y - size * 1.2, size * 0.14, size * 0.17);
  draw.beginPath();
  draw.moveTo(x - size * 0.1, y - size * 1.19);
  draw.lineTo(x, y - size * 1.32);
  draw.lineTo(x + size * 0.1, y - size * 1.19);
  draw.fill();
  // The middle of the lamp room, from which both beams and the glow start.
  const lamp = y - size * 1.11;
  draw.save();
  draw.globalCompositeOperation = 'screen';
  for (const way of [1, -1]) {
    // Each beam fades to nothing at 0.8 of the width, so its far end shows no hard edge.
    const beam = draw.createLinearGradient(x, lamp, x + way * w * 0.8, lamp);
    beam.addColorStop(0, css(hex('#fff0b8'), 0.75));
    beam.addColorStop(1, css(hex('#fff0b8'), 0));
    draw.fillStyle = beam;
    draw.beginPath();
    draw.moveTo(x, lamp);
    draw.lineTo(x + way * w * 0.8, lamp - h * luck.between(0.05, 0.1));
    draw.lineTo(x + way * w * 0.8, lamp + h * 0.03);
    draw.closePath();
    draw.fill();
  }
  draw.restore();
  glow(draw, x, lamp, size * 0.8, hex('#fff0b8'), 0.9);
};

export const coast = (easel: Easel) => {
  const { draw, w, h, s, luck, colours } = easel;
  const horizon = h * luck.between(0.46, 0.56);
  const sunX = w * luck.between(0.25, 0.75);
  fillSky(easel, horizon);
  if (colours.dark) addStars(easel, horizon, 130);
  addSun(easel, sunX, horizon * luck.between(0.4, 0.9), luck.between(22, 48));
  addClouds(easel, mix(colours.light, colours.haze, 0.4), { bottom: horizon, strength: 0.6 });
  water(easel, horizon, sunX);
  // One choice of side governs the headlands, the lighthouse and the slope of the beach.
  const left = luck.next() < 0.5;
  for (let at = 0; at < 3; at++) {
    const depth = at / 2;
    // Headlands run out into the water from one side.
    const line = ridge(luck, 64, 0.5).map((value, n, all) => {
      // Measured from the side where the land begins, so one formula serves both.
      const x = left ? n / (all.length - 1) : 1 - n / (all.length - 1);
      // The land slopes to nothing at 0.72 of the width for the farthest headland and 0.52 for the
      // nearest. Past that point the product turns negative, and max holds it at zero.
      return Math.max(0, (0.55 + value * 0.45) * (1 - x / (0.72 - depth * 0.2)));
    });
    const foot = horizon + h * 0.012 + depth * h * 0.12;
    const height = h * (0.1 + depth * 0.2);
    // The clip keeps the headland above its foot, leaving the water below in view. Clips only ever
    // shrink, so without the restore the next headland, whose foot is lower, would be cut off.
    draw.save();
    draw.beginPath();
    draw.rect(0, 0, w, foot);
    draw.clip();
    fillRidge(
      draw,
      line,
      w,
      foot,
      foot - height,
      height,
      css(mix(colours.haze, colours.near, 0.3 + depth * 0.55)),
    );
    draw.restore();
  }
  if (luck.next() < 0.5)
    lighthouse(
      easel,
      w * (left ? luck.between(0.08, 0.2) : luck.between(0.8, 0.92)),
      horizon - h * 0.05,
      90 * s,
    );
  // Last, so that the sand covers the lower part of the lighthouse rock.
  beach(easel, left);
};

const beach = (easel: Easel, left: boolean) => {
  const { draw, w, h, s, luck, colours } = easel;
  const sand = mix(hex('#d9b98a'), colours.near, colours.dark ? 0.75 : 0.35);
  // Takes x as a share of the width. The waterline drops from 0.82 of the height on the land side
  // to 0.92 on the other, with a slight ripple.
  const edge = (x: number) => h * (0.82 + 0.1 * (left ? x : 1 - x)) + Math.sin(x * 9) * h * 0.008;
  // The foam is filled first, 0.012 of the height higher; the sand then covers all but that thin
  // rim.
  for (const [lift, colour] of [
    [h * 0.012, css(WHITE, 0.55)],
    [0, css(sand)],
  ] as const) {
    draw.beginPath();
    draw.moveTo(0, h);
    for (let x = 0; x <= 1.001; x += 0.02) draw.lineTo(x * w, edge(x) - lift);
    draw.lineTo(w, h);
    draw.fillStyle = colour;
    draw.fill();
  }
  const x = luck.between(0.3, 0.7);
  // The feet go below the waterline at that same x, which puts the figure on sand and not in the
  // water.
  addFigure(draw, x * w, edge(x) + 24 * s, 92 * s, colours.near);
  if (luck.next() < 0.45)
    addFigure(draw, (x + 0.07) * w, edge(x + 0.07) + 20 * s, 80 * s, colours.near, { coat: false });
};
