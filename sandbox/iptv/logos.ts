/*
 * Paints a channel logo from nothing but its name and a width. The name seeds a source of chance,
 * which picks colours, typeface and layout in a fixed order, so an extra draw in between would
 * change the later choices. The plate is painted first, and on it go either a name with a large
 * number, the name alone, or a sign above the name.
 */
import { type Canvas, createCanvas } from '@napi-rs/canvas';
import type { Draw } from '../art/brush';
import { type Colour, css, hex, luminance, mix } from '../art/colour';
import { type Box, type Face, setText } from '../art/lettering';
import { type Chance, chance } from '../seed/random';

// Channel logos: a sign, a name, two colours. Each is a flat plate of its own, as providers send them.

const RATIO = 13 / 9;

/**
 * Background first, then the colour of sign and lettering.
 */
const PAIRS: [string, string][] = [
  ['#0b2545', '#f4d35e'],
  ['#e4572e', '#fff4e0'],
  ['#17301c', '#a7d676'],
  ['#5b2a86', '#ffc8dd'],
  ['#f7f3e8', '#c1272d'],
  ['#0f7173', '#f0f7ee'],
  ['#111318', '#ff5d5d'],
  ['#ffce1f', '#20160a'],
  ['#1f6feb', '#ffffff'],
  ['#f2f0fa', '#3a2fb5'],
  ['#8c1c3b', '#ffd9b8'],
  ['#102a2e', '#5ce1c6'],
  ['#ff8fa3', '#3d0c1c'],
  ['#e9f5f2', '#0a5c4d'],
  ['#2b2d42', '#f5a742'],
];

/**
 * The first face also sets the large numbers, whichever face the name gets.
 */
const FACES: Face[] = [
  { font: 'archivo-black', spacing: -0.03 },
  { font: 'unbounded', spacing: -0.03 },
  { font: 'syne', spacing: -0.01 },
  { font: 'league-gothic', upper: true, spacing: 0.02 },
  { font: 'bebas-neue', upper: true, spacing: 0.04 },
  { font: 'fraunces', spacing: -0.01 },
];

/**
 * `x` and `y` are the centre and `r` the reach. The caller has already set the fill to `ink`, so a
 * sign sets it only after changing it.
 */
type Sign = (draw: Draw, x: number, y: number, r: number, ink: Colour, ground: Colour, luck: Chance) => void;

/**
 * Fills with whatever colour is current.
 */
const disc = (draw: Draw, x: number, y: number, r: number) => {
  draw.beginPath();
  draw.arc(x, y, r, 0, Math.PI * 2);
  draw.fill();
};

const SIGNS: Sign[] = [
  // Waves from a mast.
  (draw, x, y, r, ink) => {
    draw.strokeStyle = css(ink);
    draw.lineWidth = r * 0.2;
    draw.lineCap = 'round';
    // Two arcs over the top of the mast, with radii of about 0.46 and 0.86 of `r`.
    for (const share of [0.42, 0.78]) {
      draw.beginPath();
      draw.arc(x, y + r * 0.3, r * share * 1.1, Math.PI * 1.2, Math.PI * 1.8);
      draw.stroke();
    }
    disc(draw, x, y + r * 0.36, r * 0.17);
  },
  // A sun over the sea.
  (draw, x, y, r, ink, ground) => {
    disc(draw, x, y, r * 0.82);
    draw.fillStyle = css(ground);
    // Stripes in the background colour cut the lower half of the sun. They thicken downwards, from
    // 0.05 to 0.11 of `r`.
    for (let n = 0; n < 4; n++) draw.fillRect(x - r, y + r * (0.08 + n * 0.21), r * 2, r * (0.05 + n * 0.02));
    draw.fillStyle = css(ink);
  },
  // A bird of two strokes.
  (draw, x, y, r) => {
    // The same wing twice, mirrored by the sign of `side`.
    for (const side of [-1, 1]) {
      draw.beginPath();
      draw.moveTo(x, y + r * 0.5);
      draw.quadraticCurveTo(x + side * r * 0.25, y - r * 0.5, x + side * r, y - r * 0.55);
      draw.quadraticCurveTo(x + side * r * 0.7, y + r * 0.1, x, y + r * 0.5);
      draw.fill();
    }
  },
  // Leaning bars.
  (draw, x, y, r, _ink, _ground, luck) => {
    const bars = luck.whole(3, 4);
    for (let n = 0; n < bars; n++) {
      const left = x - r * 0.9 + (n * r * 1.8) / bars;
      // All bars stand on one line and grow to the right: 0.7, 1.0 and 1.3 of `r`, then 1.6 if
      // there is a fourth.
      const high = r * (0.7 + n * 0.3);
      draw.beginPath();
      draw.moveTo(left + r * 0.18, y + r * 0.75 - high);
      draw.lineTo(left + r * 0.56, y + r * 0.75 - high);
      draw.lineTo(left + r * 0.38, y + r * 0.75);
      draw.lineTo(left, y + r * 0.75);
      draw.fill();
    }
  },
  // A ring that is open at one side.
  (draw, x, y, r, ink, _ground, luck) => {
    draw.strokeStyle = css(ink);
    draw.lineWidth = r * 0.3;
    draw.lineCap = 'butt';
    const from = luck.next() * Math.PI * 2;
    draw.beginPath();
    draw.arc(x, y, r * 0.66, from, from + Math.PI * 1.55);
    draw.stroke();
    // The arc leaves 0.45π open, about 1.41 radians, just before `from`. Going back 0.7 puts the
    // dot in the middle of that gap.
    disc(draw, x + Math.cos(from - 0.7) * r * 0.66, y + Math.sin(from - 0.7) * r * 0.66, r * 0.16);
  },
  // Hills.
  (draw, x, y, r, ink, ground) => {
    draw.beginPath();
    draw.moveTo(x - r, y + r * 0.6);
    draw.lineTo(x - r * 0.25, y - r * 0.7);
    draw.lineTo(x + r * 0.5, y + r * 0.6);
    draw.fill();
    // The second hill overlaps the first, so a blend with the background sets it apart.
    draw.fillStyle = css(mix(ink, ground, 0.35));
    draw.beginPath();
    draw.moveTo(x - r * 0.05, y + r * 0.6);
    draw.lineTo(x + r * 0.5, y - r * 0.2);
    draw.lineTo(x + r, y + r * 0.6);
    draw.fill();
    draw.fillStyle = css(ink);
  },
  // Four leaves.
  (draw, x, y, r) => {
    for (let n = 0; n < 4; n++) {
      const angle = (n * Math.PI) / 2 + Math.PI / 4;
      // Neighbouring centres are about 0.59 of `r` apart and each leaf is 0.72 wide, so the leaves
      // join.
      disc(draw, x + Math.cos(angle) * r * 0.42, y + Math.sin(angle) * r * 0.42, r * 0.36);
    }
  },
];

/** Text in the middle of its box, where `setText` would begin at the top. */
const setMiddle = (draw: Draw, text: string, face: Face, box: Box) => {
  // A first pass on a throwaway canvas finds the height of the text without marking the logo. In a
  // box 100 high, text that takes 40 is then moved down by 30.
  const { top, bottom } = setText(createCanvas(1, 1).getContext('2d'), text, face, box);
  setText(draw, text, face, { ...box, y: box.y + (box.height - (bottom - top)) / 2 });
};

export const paintLogo = (name: string, width: number): Canvas => {
  const height = Math.round(width / RATIO);
  const canvas = createCanvas(width, height);
  const draw = canvas.getContext('2d');
  // Splits "Film 12" into "Film" and "12", or "Sport+" into "Sport" and "+". A name that is only a
  // number leaves the first part empty, so the whole name becomes the seed and the number layout
  // is not used.
  const numbered = /^(.*?)\s*(\d+|\+)$/.exec(name);
  // The channels of a family differ in their number only.
  const luck = chance(`logo ${numbered?.[1] || name}`);
  const [back, front] = luck.pick(PAIRS).map(hex) as [Colour, Colour];
  // One Arabic letter is enough to choose the Arabic face, and then no draw is spent on `FACES`.
  const face = /\p{Script=Arabic}/u.test(name) ? { font: 'amiri', line: 1.25 } : luck.pick(FACES);

  draw.beginPath();
  draw.roundRect(0, 0, width, height, height * 0.16);
  // Keeps all later painting inside the rounded plate, so its corners stay transparent.
  draw.clip();
  const light = draw.createLinearGradient(0, 0, width * 0.4, height);
  // The plate is lighter at the top left, with a different share of white for dark and light
  // backgrounds.
  light.addColorStop(0, css(mix(back, [255, 255, 255], luminance(back) < 0.5 ? 0.14 : 0.3)));
  light.addColorStop(1, css(back));
  draw.fillStyle = light;
  draw.fillRect(0, 0, width, height);
  draw.fillStyle = css(front);

  const margin = width * 0.09;
  // The draw is made only for names with a number, and the channels of a family share its result.
  if (numbered?.[1] && luck.next() < 0.8) {
    // The number leads.
    const number = { x: width * 0.56, y: height * 0.1, width: width * 0.36, height: height * 0.8 };
    setMiddle(draw, numbered[2] ?? '', FACES[0] as Face, number);
    const box = { x: margin, y: height * 0.28, width: width * 0.44, height: height * 0.44 };
    setMiddle(draw, numbered[1], face, { ...box, align: 'left' });
  } else if (name.length <= 7 && luck.next() < 0.5) {
    setMiddle(draw, name, face, {
      x: margin,
      y: height * 0.2,
      width: width - margin * 2,
      height: height * 0.6,
    });
  } else {
    luck.pick(SIGNS)(draw, width / 2, height * 0.34, height * 0.24, front, back, luck);
    // A sign may leave another fill behind, so the colour is set again for the name.
    draw.fillStyle = css(front);
    const box = { x: margin, y: height * 0.64, width: width - margin * 2, height: height * 0.27 };
    // The low box under the sign calls for tight lines, so this overrides the face's own line
    // height.
    setText(draw, name, { ...face, line: 1 }, box);
  }
  return canvas;
};
