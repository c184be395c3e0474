/*
 * Paints four wild places, forest, jungle, sky and space, from back to front, since later strokes
 * cover earlier ones. A scene lays its backdrop and light first, then its larger shapes, and ends
 * with small things such as a figure, a balloon or a station. Sizes follow w and h or are
 * multiplied by s, the short side divided by 600, so the proportions hold at other sizes. Chance
 * comes from the easel's one luck, so adding, dropping or reordering a draw changes what is
 * painted after it.
 */
import { addClouds, addFigure, addStars, addSun, type Easel, fillSky, glow, inLayers } from './brush';
import { type Colour, css, hex, mix, WHITE } from './colour';

export const forest = (easel: Easel) => {
  const { draw, w, h, s, luck, colours } = easel;
  fillSky(easel);
  const sunX = w * luck.between(0.3, 0.7);
  const sunY = h * luck.between(0.24, 0.42);
  glow(draw, sunX, sunY, Math.max(w, h) * 0.75, colours.light, colours.dark ? 0.6 : 0.85);
  if (colours.dark) addSun(easel, sunX, sunY, luck.between(30, 60));
  inLayers(colours, 5, (colour, depth) => {
    // The first factor is the width over the short side, so the number of trunks, and of draws,
    // depends on the shape of the canvas and not on its size. At 1280 by 720 it is 1.78: 39 trunks
    // at depth 0, 12 at depth 1.
    const count = Math.round((w / (600 * s)) * (22 - depth * 15));
    const width = (5 + depth * 34) * s;
    for (let n = 0; n < count; n++) {
      const x = ((n + luck.next()) / count) * w;
      const lean = luck.between(-0.02, 0.02) * h;
      const own = width * luck.between(0.5, 1.25);
      const bark = draw.createLinearGradient(x - own / 2, 0, x + own / 2, 0);
      // Stop 0 is the left edge of the trunk and stop 1 the right. A trunk left of the sun gets
      // side 1, so its right edge, which faces the sun, takes the lighter bark.
      const side = x < sunX ? 1 : 0;
      bark.addColorStop(side, css(mix(colour, colours.light, 0.28 * (1 - depth * 0.6))));
      bark.addColorStop(1 - side, css(colour));
      draw.fillStyle = bark;
      draw.beginPath();
      // Starts above the canvas so that no cut end shows. The lean moves just the top; the foot
      // stays centred on x.
      draw.moveTo(x - own * 0.36 + lean, -10);
      draw.lineTo(x + own * 0.36 + lean, -10);
      draw.lineTo(x + own * 0.5, h * (0.8 + depth * 0.2));
      draw.lineTo(x - own * 0.5, h * (0.8 + depth * 0.2));
      draw.fill();
      for (let b = 0; b < 3; b++) {
        const y = h * luck.between(0.02, 0.55);
        const reach = luck.between(24, 100) * s * (0.5 + depth) * luck.pick([-1, 1]);
        draw.strokeStyle = css(colour, 0.85);
        draw.lineWidth = own * 0.12;
        draw.beginPath();
        draw.moveTo(x, y);
        draw.quadraticCurveTo(x + reach * 0.6, y - 10 * s, x + reach, y - luck.between(10, 50) * s);
        draw.stroke();
      }
    }
    // The fog covers what is painted so far, so a layer is veiled by its own fog and by that of
    // later layers. Its strength falls from 0.46 at depth 0 to nothing at depth 1.
    const fog = draw.createLinearGradient(0, h * 0.35, 0, h);
    fog.addColorStop(0, css(colours.haze, 0));
    fog.addColorStop(1, css(mix(colours.haze, colours.light, 0.2), 0.46 * (1 - depth)));
    draw.fillStyle = fog;
    draw.fillRect(0, 0, w, h);
  });
  // The shafts come after the trunks so that light falls across them, and the figure after the
  // grass so that it stands in front.
  shafts(easel, sunX, sunY);
  floorOf(easel, hex('#4a6b3a'));
  addFigure(draw, w * luck.between(0.4, 0.6), h * 0.9, 104 * s, colours.near);
  if (colours.dark) {
    const x = w * luck.between(0.42, 0.58);
    glow(draw, x, h * 0.84, 130 * s, hex('#ffb84d'), 0.9);
  }
};

const shafts = ({ draw, h, luck, colours }: Easel, x: number, y: number) => {
  draw.save();
  // Screen can only lighten, so rays that cross add up. The restore below puts the normal blend
  // back for the floor.
  draw.globalCompositeOperation = 'screen';
  for (let n = 0; n < 7; n++) {
    const angle = luck.between(-0.7, 0.7);
    const wide = luck.between(0.04, 0.13);
    const reach = h * 1.2;
    // Faint at the sun, strongest at 0.3 of the reach and gone at the end, so the straight far
    // edge of the wedge does not show.
    const ray = draw.createRadialGradient(x, y, 0, x, y, reach);
    ray.addColorStop(0, css(colours.light, 0.02));
    ray.addColorStop(0.3, css(colours.light, 0.14));
    ray.addColorStop(1, css(colours.light, 0));
    draw.fillStyle = ray;
    draw.beginPath();
    draw.moveTo(x, y);
    draw.lineTo(x + Math.sin(angle - wide) * reach, y + Math.cos(angle - wide) * reach);
    draw.lineTo(x + Math.sin(angle + wide) * reach, y + Math.cos(angle + wide) * reach);
    draw.fill();
  }
  draw.restore();
};

const floorOf = ({ draw, w, h, s, luck, colours }: Easel, green: Colour) => {
  for (let n = 0; n < 260; n++) {
    const x = luck.next() * w;
    const y = h * luck.between(0.9, 1.04);
    draw.strokeStyle = css(mix(colours.near, green, luck.next() * 0.4), 0.9);
    draw.lineWidth = luck.between(1, 4) * s;
    draw.beginPath();
    draw.moveTo(x, y);
    draw.quadraticCurveTo(
      x + luck.between(-14, 14) * s,
      y - 34 * s,
      x + luck.between(-46, 46) * s,
      y - luck.between(20, 66) * s,
    );
    draw.stroke();
  }
};

export const jungle = (easel: Easel) => {
  const { draw, w, h, s, luck, colours } = easel;
  fillSky(easel);
  const x = w * luck.between(0.35, 0.65);
  glow(draw, x, h * 0.4, Math.max(w, h) * 0.7, colours.light, 0.8);
  // A river runs towards the light.
  const river = draw.createLinearGradient(0, h * 0.5, 0, h);
  river.addColorStop(0, css(colours.light, 0.95));
  river.addColorStop(1, css(mix(colours.sky[1], colours.near, 0.4)));
  draw.fillStyle = river;
  draw.beginPath();
  // The river is 26 s wide at its far end, below the glow, and opens to 0.74 w at the bottom. The
  // path goes down the left bank and back up the right.
  draw.moveTo(x - 12 * s, h * 0.52);
  draw.bezierCurveTo(x + 90 * s, h * 0.64, x - 210 * s, h * 0.74, w * 0.12, h);
  draw.lineTo(w * 0.86, h);
  draw.bezierCurveTo(x + 40 * s, h * 0.78, x + 190 * s, h * 0.66, x + 14 * s, h * 0.52);
  draw.fill();
  const leaf = hex('#3f8f4a');
  inLayers(colours, 4, (colour, depth) => {
    const green = mix(colour, leaf, 0.55 * (1 - depth * 0.75));
    for (let n = 0; n < 15; n++) {
      const side = luck.next() < 0.5 ? -1 : 1;
      // The power pulls plants towards the edges: a draw of 0.5 becomes 0.35. With a limit of 0.34
      // w at depth 0 and 0.17 w at depth 1, the middle stays open for the river.
      const reach = luck.next() ** 1.5 * w * (0.34 - depth * 0.17);
      const px = side < 0 ? reach : w - reach;
      plant(easel, px, h * luck.between(0.1, 1.1), (80 + depth * 200) * s * luck.between(0.7, 1.2), green);
    }
  });
  addFigure(draw, w * luck.between(0.42, 0.58), h * 0.95, 90 * s, colours.near);
};

/** Long leaves that spring from one point and bow down. */
const plant = ({ draw, luck, colours }: Easel, x: number, y: number, length: number, green: Colour) => {
  const leaves = luck.whole(6, 10);
  for (let n = 0; n < leaves; n++) {
    // Canvas y grows downwards, so negative angles point up. The leaves fan from right to left
    // within 0.06 and 0.94 of a half turn, and a jitter below one step keeps them in order.
    const angle = -Math.PI * (0.06 + (0.88 * (n + luck.next() * 0.6)) / leaves);
    const size = length * luck.between(0.7, 1.1);
    const tx = x + Math.cos(angle) * size;
    // The last term is the bow: a level leaf drops by half its size at the tip, an upright one not
    // at all.
    const ty = y + Math.sin(angle) * size + Math.abs(Math.cos(angle)) * size * 0.5;
    const cx = x + Math.cos(angle) * size * 0.5;
    const cy = y + Math.sin(angle) * size * 0.95;
    const wide = size * 0.1;
    const shade = draw.createLinearGradient(x, y, tx, ty);
    shade.addColorStop(0, css(mix(green, colours.near, 0.45)));
    shade.addColorStop(1, css(mix(green, colours.light, 0.16)));
    draw.fillStyle = shade;
    draw.beginPath();
    draw.moveTo(x, y);
    // The two curves share root and tip but bend to opposite sides, so the leaf is pointed at both
    // ends. A size of 100 puts the control points 20 apart and makes the leaf about 10 wide.
    draw.quadraticCurveTo(cx - Math.sin(angle) * wide, cy + Math.cos(angle) * wide, tx, ty);
    draw.quadraticCurveTo(cx + Math.sin(angle) * wide, cy - Math.cos(angle) * wide, x, y);
    draw.fill();
  }
};

export const sky = (easel: Easel) => {
  const { draw, w, h, s, luck, colours } = easel;
  fillSky(easel);
  if (colours.dark) addStars(easel, h * 0.7, 260);
  const sunX = w * luck.between(0.25, 0.75);
  addSun(easel, sunX, h * luck.between(0.3, 0.5), luck.between(38, 84));
  addClouds(easel, mix(colours.light, colours.haze, 0.3), { bottom: h * 0.6, strength: 0.5 });
  // Five banks, from 0.58 h to 0.98 h, with depth 0 to 1. They must go from top to bottom, as the
  // veil of a bank covers what lies below it.
  for (let at = 0; at < 5; at++) cloudBank(easel, h * (0.58 + at * 0.1), at / 4, sunX);
  const x = w * luck.between(0.3, 0.7);
  const y = h * luck.between(0.3, 0.46);
  if (luck.next() < 0.6) balloon(easel, x, y, 52 * s);
  else
    for (let n = 0; n < 11; n++) {
      const [bx, by, size] = [
        x + luck.between(-130, 130) * s,
        y + luck.between(-70, 70) * s,
        luck.between(5, 13) * s,
      ];
      draw.strokeStyle = css(colours.near, 0.85);
      draw.lineWidth = 1.8 * s;
      draw.beginPath();
      draw.moveTo(bx - size, by - size * 0.3);
      draw.quadraticCurveTo(bx - size * 0.4, by - size * 0.7, bx, by);
      draw.quadraticCurveTo(bx + size * 0.4, by - size * 0.7, bx + size, by - size * 0.3);
      draw.stroke();
    }
};

/** Cumulus seen from above: small puffs heaped into banks, bright on top. */
const cloudBank = ({ draw, w, h, s, luck, colours }: Easel, y: number, depth: number, sunX: number) => {
  const body = mix(mix(WHITE, colours.haze, 0.45), colours.sky[1], 0.1 + depth * 0.35);
  const top = mix(body, colours.light, 0.65);
  for (let heap = 0; heap < 7; heap++) {
    const hx = luck.next() * w;
    const size = luck.between(70, 150) * s * (0.7 + depth * 0.8);
    for (let n = 0; n < 26; n++) {
      const side = luck.between(-1, 1);
      // The parabola caps the height at 1 in the middle of the heap, 0.75 half way out and 0 at
      // the ends, which gives a domed outline.
      const rise = (1 - side * side) * luck.next();
      const radius = size * luck.between(0.16, 0.34);
      const x = hx + side * size * 1.3;
      const cy = y - rise * size * 0.75 + size * 0.2;
      // Brightest towards the sun. With the sun on the right, side 0.6 gives 0.8 and side -0.6
      // gives 0.2; the middle of the heap gets 0.5.
      const facing = 0.5 + 0.5 * Math.sign(sunX - x) * side;
      const puff = draw.createRadialGradient(x, cy - radius * 0.3, 0, x, cy, radius);
      puff.addColorStop(0, css(mix(body, top, rise * 0.7 + facing * 0.3), 0.85));
      puff.addColorStop(0.6, css(mix(body, top, rise * 0.5), 0.55));
      puff.addColorStop(1, css(body, 0));
      draw.fillStyle = puff;
      draw.fillRect(x - radius, cy - radius, radius * 2, radius * 2);
    }
  }
  // Past its last stop a gradient keeps that colour, so the veil goes on down the canvas and hides
  // the undersides of the heaps.
  const veil = draw.createLinearGradient(0, y - 20 * s, 0, y + h * 0.12);
  veil.addColorStop(0, css(body, 0));
  veil.addColorStop(1, css(body, 0.85));
  draw.fillStyle = veil;
  draw.fillRect(0, y - 20 * s, w, h);
};

const balloon = ({ draw, luck, colours, s }: Easel, x: number, y: number, size: number) => {
  const cloth = luck.pick(['#c8402f', '#d99a2b', '#2f6f8c', '#7b3f8c'].map(hex));
  for (let n = 0; n < 7; n++) {
    // Seven strips divide the span from -1 to 1, so the right edge of one is the left edge of the
    // next. Strip 3 goes from -0.14 to 0.14.
    const from = -1 + (n * 2) / 7;
    // Even strips are pale. The darkening is least at strip 3, about 0.02, and grows to 0.37 at
    // the right end, which makes the cloth look round.
    draw.fillStyle = css(
      mix(n % 2 ? cloth : mix(cloth, WHITE, 0.75), colours.near, Math.abs(from + 0.2) * 0.4),
    );
    draw.beginPath();
    draw.moveTo(x, y - size * 1.15);
    draw.bezierCurveTo(
      x + from * size * 1.5,
      y - size,
      x + from * size * 1.3,
      y + size * 0.3,
      x + from * size * 0.25,
      y + size,
    );
    draw.lineTo(x + (from + 2 / 7) * size * 0.25, y + size);
    draw.bezierCurveTo(
      x + (from + 2 / 7) * size * 1.3,
      y + size * 0.3,
      x + (from + 2 / 7) * size * 1.5,
      y - size,
      x,
      y - size * 1.15,
    );
    draw.fill();
  }
  draw.strokeStyle = css(colours.near);
  draw.lineWidth = s;
  draw.beginPath();
  draw.moveTo(x - size * 0.22, y + size);
  draw.lineTo(x - size * 0.14, y + size * 1.35);
  draw.moveTo(x + size * 0.22, y + size);
  draw.lineTo(x + size * 0.14, y + size * 1.35);
  draw.stroke();
  draw.fillStyle = css(colours.near);
  draw.fillRect(x - size * 0.17, y + size * 1.33, size * 0.34, size * 0.26);
};

export const space = (easel: Easel) => {
  const { draw, w, h, s, luck, colours } = easel;
  const [top, middle, low] = colours.sky;
  draw.fillStyle = css(mix(top, [0, 0, 6], 0.72));
  draw.fillRect(0, 0, w, h);
  draw.save();
  // Screen lets the four clouds add light to the dark ground without hiding each other. It must
  // end before the stars and planets are drawn.
  draw.globalCompositeOperation = 'screen';
  for (const colour of [middle, low, colours.haze, mix(low, colours.light, 0.5)])
    addClouds(easel, colour, { top: -h * 0.6, bottom: h * 1.6, strength: 0.4, kind: 'thick', flat: 0.9 });
  draw.restore();
  addStars(easel, h * 1.5, 420);
  const size = luck.between(170, 330) * s;
  const x = w * luck.between(0.25, 0.75);
  const y = h * luck.between(0.32, 0.6);
  planet(easel, x, y, size, mix(middle, low, 0.6));
  if (luck.next() < 0.5) planet(easel, x + size * 1.35, y - size * 0.9, size * 0.17, colours.haze);
  station(easel, x - size * luck.between(0.3, 0.8), y + size * luck.between(0.5, 0.9), 46 * s);
};

const planet = ({ draw, luck, colours }: Easel, x: number, y: number, radius: number, colour: Colour) => {
  glow(draw, x, y, radius * 1.75, colour, 0.5);
  const ringed = luck.next() < 0.45;
  // Half 1 is the upper arc, from π to 2π, which passes behind the planet and so is drawn before
  // the disc. Half 0 is the lower arc and is drawn after it.
  const ring = (half: 0 | 1) => {
    draw.save();
    draw.translate(x, y);
    draw.rotate(-0.35);
    for (let n = 0; n < 9; n++) {
      draw.strokeStyle = css(mix(colours.light, colour, n / 9), 0.16 + 0.3 * luck.next());
      draw.lineWidth = radius * 0.035;
      draw.beginPath();
      draw.ellipse(
        0,
        0,
        radius * (1.35 + n * 0.06),
        radius * (0.3 + n * 0.014),
        0,
        half * Math.PI,
        (half + 1) * Math.PI,
      );
      draw.stroke();
    }
    draw.restore();
  };
  if (ringed) ring(1);
  draw.save();
  draw.beginPath();
  draw.arc(x, y, radius, 0, Math.PI * 2);
  // Trims the bands and the shade to the disc. The clip must be lifted before the front of the
  // ring, which reaches outside it.
  draw.clip();
  draw.fillStyle = css(colour);
  draw.fillRect(x - radius, y - radius, radius * 2, radius * 2);
  for (let n = 0; n < 16; n++) {
    draw.fillStyle = css(luck.next() < 0.5 ? colours.light : colours.near, luck.between(0.04, 0.2));
    const at = y - radius + luck.next() * radius * 2;
    draw.beginPath();
    draw.ellipse(x, at, radius * 1.2, luck.between(0.02, 0.11) * radius, -0.12, 0, Math.PI * 2);
    draw.fill();
  }
  // The inner circle sits up and to the left, which puts the bright spot there and lets the far
  // side, at the lower right, fall into near black.
  const shade = draw.createRadialGradient(
    x - radius * 0.5,
    y - radius * 0.55,
    radius * 0.2,
    x - radius * 0.1,
    y - radius * 0.1,
    radius * 1.35,
  );
  shade.addColorStop(0, css(colours.light, 0.5));
  shade.addColorStop(0.35, css(colour, 0));
  shade.addColorStop(0.85, 'rgba(2,2,10,0.88)');
  shade.addColorStop(1, 'rgba(1,1,6,0.97)');
  draw.fillStyle = shade;
  draw.fillRect(x - radius, y - radius, radius * 2, radius * 2);
  draw.restore();
  if (ringed) ring(0);
};

const station = ({ draw, colours }: Easel, x: number, y: number, size: number) => {
  draw.save();
  draw.translate(x, y);
  draw.rotate(-0.4);
  draw.fillStyle = css(mix(colours.light, [20, 24, 36], 0.45));
  draw.fillRect(-size, -size * 0.09, size * 2, size * 0.18);
  draw.fillRect(-size * 0.14, -size * 0.5, size * 0.28, size);
  draw.fillStyle = css(mix(colours.light, [30, 44, 90], 0.62));
  for (const side of [-1, 1])
    for (const row of [-1, 1])
      draw.fillRect(
        side * size * 0.72 - size * 0.24,
        row * size * 0.36 - size * 0.2,
        size * 0.48,
        size * 0.4,
      );
  draw.restore();
  glow(draw, x, y, size * 1.4, colours.light, 0.45);
};
