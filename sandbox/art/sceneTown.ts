/*
 * Paints built places: a city street, a lone house, a room and a stage. Walls and other large
 * surfaces go down first, and lit windows, glows and people follow on top. The city hands each
 * near enough building to a helper for its windows and then lets another paint the street, which
 * copies the finished picture and so has to run after the buildings. Screen blending is used for
 * light falling through a window or from a lamp and is undone before dark shapes are drawn, since
 * dark paint would not show under it.
 */
import {
  addBareTree,
  addClouds,
  addFigure,
  addRain,
  addStars,
  addSun,
  type Easel,
  fillRidge,
  fillSky,
  glow,
  inLayers,
} from './brush';
import { css, hex, mix } from './colour';

/**
 * map also hands hex the index, so a second parameter there would receive it.
 */
const LAMPS = ['#ffd48a', '#ffc46b', '#ffe6b8', '#cfe6ff'].map(hex);
const SIGNS = ['#ff3d7f', '#39e6ff', '#ffd23d', '#8c5bff', '#4dff9e'].map(hex);

export const city = (easel: Easel) => {
  const { draw, w, h, s, luck, colours } = easel;
  const ground = h * luck.between(0.74, 0.82);
  // Recognises a palette by its light alone: third channel above 240 and first below 90, as in
  // [57, 230, 255]. Changing a palette's light can therefore switch signs, stars and the amount of
  // rain.
  const neon = colours.light[2] > 240 && colours.light[0] < 90;
  fillSky(easel, ground);
  if (colours.dark && !neon) addStars(easel, ground * 0.5, 60);
  addSun(easel, w * luck.between(0.2, 0.8), ground * luck.between(0.22, 0.6), luck.between(24, 60));
  addClouds(easel, mix(colours.light, colours.haze, 0.5), { bottom: ground * 0.9, strength: 0.45 });
  inLayers(colours, 4, (colour, depth) => {
    // Starts left of the edge so the first building can be cut off, and moves on by each
    // building's own width at the end of the pass.
    for (let x = -30 * s; x < w; ) {
      const width = luck.between(28, 78) * s * (0.6 + depth * 0.9);
      // About one building in eight grows half as tall again and breaks the roofline.
      const height =
        ground * luck.between(0.16, 0.48) * (0.95 - depth * 0.1) * (luck.next() < 0.12 ? 1.5 : 1);
      const top = ground - height;
      const wall = draw.createLinearGradient(0, top, 0, ground);
      wall.addColorStop(0, css(colour));
      wall.addColorStop(1, css(mix(colour, colours.haze, 0.35 * (1 - depth))));
      draw.fillStyle = wall;
      // The extra unit of width closes hairline gaps between neighbours. The wall runs on past the
      // ground, where the street later covers it.
      draw.fillRect(x, top, width + 1, height + h);
      // The mast is 36 long but rises at most 34, so its foot stays inside the building.
      if (luck.next() < 0.3) draw.fillRect(x + width * 0.48, top - 34 * s * luck.next(), 2 * s, 36 * s);
      if (luck.next() < 0.25) draw.fillRect(x + width * 0.2, top - 12 * s, width * 0.4, 13 * s);
      if (depth > 0.2) windows(easel, x, top, width, ground, depth, colours.dark ? 0.42 : 0.16);
      // The draw comes last in the test, so it is only taken for near layers of a neon palette.
      if (neon && depth > 0.6 && luck.next() < 0.6) {
        const sign = luck.pick(SIGNS);
        const [sx, sy, sw, sh] = [
          x + width * 0.2,
          top + height * luck.between(0.2, 0.6),
          luck.between(7, 14) * s,
          luck.between(40, 120) * s,
        ];
        draw.fillStyle = css(sign);
        draw.fillRect(sx, sy, sw, sh);
        glow(draw, sx + sw / 2, sy + sh / 2, sh * 1.6, sign, 0.7);
      }
      // Only the nearest buildings leave gaps, through which the layers behind show.
      x += width + (depth > 0.8 ? luck.between(0, 10) * s : 0);
    }
  });
  // Must follow all layers, because it mirrors what is already on the canvas. The rain comes after
  // it and so is not mirrored.
  street(easel, ground);
  if (colours.dark) addRain(easel, mix(colours.light, colours.haze, 0.4), neon ? 120 : 220);
};

/**
 * Lays a grid of panes that grow with depth, from 3 * s to 8 * s, and lights each with the chance
 * share. Unlit panes are left as bare wall.
 */
const windows = (
  { draw, s, luck }: Easel,
  x: number,
  top: number,
  width: number,
  ground: number,
  depth: number,
  share: number,
) => {
  const size = (3 + depth * 5) * s;
  // Rows stop two sizes above the ground. Across, a wall 60 wide with size 8 gets panes at 8,
  // 22.4, 36.8 and 51.2, the last ending at 57.6, still on the wall.
  for (let wy = top + size * 1.5; wy < ground - size * 2; wy += size * 2)
    for (let wx = x + size; wx < x + width - size; wx += size * 1.8) {
      if (luck.next() > share) continue;
      draw.fillStyle = css(luck.pick(LAMPS), luck.between(0.35, 0.95));
      draw.fillRect(wx, wy, size * 0.8, size * 1.1);
    }
};

/** A wet street that mirrors what stands above it. */
const street = ({ draw, w, h, s, luck, colours }: Easel, ground: number) => {
  const depth = h - ground;
  draw.save();
  draw.globalAlpha = 0.5;
  // Together with the flip this sends y to 2 * ground - y. With ground 800 and h 1000, the strip
  // from 600 to 800 lands on 800 to 1000, and row 790 shows at 810.
  draw.translate(0, ground * 2);
  draw.scale(1, -1);
  // The source strip is read in the canvas's own pixels, without the transform, so w and h have to
  // be in those pixels for the mirror to line up.
  draw.drawImage(draw.canvas, 0, ground - depth, w, depth, 0, ground - depth, w, depth);
  draw.restore();
  // The wash thickens from 0.45 to 0.92, so the reflection fades towards the viewer.
  const wet = draw.createLinearGradient(0, ground, 0, h);
  wet.addColorStop(0, css(mix(colours.near, colours.haze, 0.3), 0.45));
  wet.addColorStop(1, css(colours.near, 0.92));
  draw.fillStyle = wet;
  draw.fillRect(0, ground, w, depth);
  const x = w * luck.between(0.35, 0.65);
  glow(draw, x, ground + depth * 0.2, 230 * s, colours.light, 0.45);
  addFigure(draw, x, ground + depth * 0.45, 112 * s, mix(colours.near, [0, 0, 0], 0.3));
  if (luck.next() < 0.5) {
    // An umbrella against the rain.
    draw.fillStyle = css(luck.pick(['#b3262e', '#d8a12e', '#1d1f2b'].map(hex)));
    draw.beginPath();
    // Going from PI to 0 passes over the top, which leaves a half circle open downwards at the
    // height given for the figure.
    draw.arc(x, ground + depth * 0.45 - 112 * s, 44 * s, Math.PI, 0);
    draw.fill();
  }
};

export const house = (easel: Easel) => {
  const { draw, w, h, s, luck, colours } = easel;
  const ground = h * luck.between(0.7, 0.78);
  fillSky(easel, ground);
  if (colours.dark) addStars(easel, ground, 150);
  const x = w * luck.between(0.4, 0.6);
  // The disc hangs 168 to 273 units of s above the ground and near the house, so the roofs can
  // stand against it.
  addSun(
    easel,
    x + w * luck.between(-0.2, 0.2),
    ground - 210 * s * luck.between(0.8, 1.3),
    luck.between(58, 110),
  );
  addClouds(easel, mix(colours.light, colours.haze, 0.5), { bottom: ground, strength: 0.6 });
  // The bell curve peaks at x, which puts the top of the hill under the house wherever that falls.
  fillRidge(
    draw,
    Array.from({ length: 33 }, (_, n) => Math.exp(-(((n / 32 - x / w) / 0.3) ** 2))),
    w,
    h,
    ground - h * 0.05,
    h * 0.12,
    css(colours.near),
  );
  // Just below the hill's crest, which sinks the base of the house into the ground.
  const top = ground - h * 0.045;
  const u = 30 * s;
  draw.fillStyle = css(colours.near);
  // All four numbers are in units of u, with at counted from x. Walls go one unit deeper than the
  // base, so none hangs free where the hill drops away. The roof overhangs by 0.3 on both sides.
  const gable = (at: number, width: number, height: number, roof: number) => {
    draw.fillRect(x + at * u, top - height * u, width * u, height * u + u);
    draw.beginPath();
    draw.moveTo(x + (at - 0.3) * u, top - height * u);
    draw.lineTo(x + (at + width / 2) * u, top - (height + roof) * u);
    draw.lineTo(x + (at + width + 0.3) * u, top - height * u);
    draw.fill();
  };
  // The three parts overlap in one colour and merge into a single outline; the last is the tower,
  // 7.6 units to its tip.
  gable(-2.6, 2.6, 3.6, 2.2);
  gable(-0.4, 3.4, 2.8, 1.5);
  gable(2.2, 1.5, 5, 2.6);
  draw.fillRect(x - 1.9 * u, top - 6.4 * u, 0.5 * u, 1.8 * u);
  // Pairs give the pane's left edge and its height above the base, in u. About three in ten stay
  // dark.
  for (const [wx, wy] of [
    [-1.7, 2.6],
    [-1.7, 1],
    [0.4, 1.9],
    [1.4, 1.9],
    [2.7, 4.2],
    [2.7, 2.6],
    [0.4, 0.6],
  ] as const) {
    if (luck.next() < 0.3) continue;
    draw.fillStyle = css(luck.pick(LAMPS));
    draw.fillRect(x + wx * u, top - (wy + 0.5) * u, 0.5 * u, 0.75 * u);
    glow(draw, x + (wx + 0.25) * u, top - wy * u, 2.6 * u, hex('#ffb45a'), 0.32);
  }
  for (const side of [0.08, 0.9])
    addBareTree(draw, luck, w * side, ground + h * 0.08, 300 * s, css(colours.near));
  if (luck.next() < 0.5)
    addFigure(
      draw,
      x + luck.between(-4, 4) * u,
      ground + h * 0.1,
      70 * s,
      mix(colours.near, colours.haze, 0.15),
    );
};

export const room = (easel: Easel) => {
  const { draw, w, h, s, luck, colours } = easel;
  const [top, middle] = colours.sky;
  const floor = h * 0.72;
  const wall = draw.createLinearGradient(0, 0, w, floor);
  wall.addColorStop(0, css(mix(top, middle, 0.45)));
  wall.addColorStop(1, css(mix(top, colours.near, 0.4)));
  draw.fillStyle = wall;
  draw.fillRect(0, 0, w, h);
  draw.fillStyle = css(mix(colours.near, top, 0.25));
  draw.fillRect(0, floor, w, h - floor);
  const size = 190 * s;
  const x = w * luck.between(0.3, 0.7);
  // Leaves the sill 0.55 of a size above the floor.
  const y = floor - size * 1.75;
  // A window, and what falls through it.
  const pane = draw.createLinearGradient(0, y, 0, y + size * 1.2);
  pane.addColorStop(0, css(mix(colours.sky[2], colours.light, 0.4)));
  pane.addColorStop(1, css(colours.light));
  draw.fillStyle = pane;
  draw.fillRect(x - size / 2, y, size, size * 1.2);
  draw.fillStyle = css(colours.near);
  // Ten bars divide the window into nine rows. n % 9 is zero for the first and last, which get the
  // thick edge of 9 instead of 4.
  for (let n = 0; n <= 9; n++)
    draw.fillRect(x - size * 0.54, y + (n * size * 1.2) / 9 - 2 * s, size * 1.08, (n % 9 ? 4 : 9) * s);
  draw.fillRect(x - 4 * s, y, 8 * s, size * 1.2);
  glow(draw, x, y + size * 0.6, size * 3.2, colours.light, 0.5);
  draw.save();
  draw.globalCompositeOperation = 'screen';
  const lean = luck.between(-1, 1) * size;
  // Stripes of light on the floor, one every 0.118 of its depth and 0.07 deep, so dark gaps are
  // left for the bars. They fade from 0.3 to 0.125 towards the viewer.
  for (let n = 0; n < 8; n++) {
    const a = floor + ((h - floor) * n) / 8.5;
    const b = a + (h - floor) * 0.07;
    // The centre starts under the window and slides sideways with the lean, up to 1.6 times as far
    // at the lower edge.
    const at = (depth: number) => x + lean * ((depth - floor) / (h - floor)) * 1.6;
    // Half the width of the stripe: at the wall it equals half the window, and it widens to 1.2
    // sizes in front.
    const spread = (depth: number) => size * (0.5 + ((depth - floor) / (h - floor)) * 0.7);
    draw.beginPath();
    draw.moveTo(at(a) - spread(a), a);
    draw.lineTo(at(a) + spread(a), a);
    draw.lineTo(at(b) + spread(b), b);
    draw.lineTo(at(b) - spread(b), b);
    draw.fillStyle = css(colours.light, 0.3 - n * 0.025);
    draw.fill();
  }
  draw.restore();
  const who = x + luck.pick([-0.75, 0.75]) * size;
  addFigure(draw, who, floor + (h - floor) * 0.22, 260 * s, mix(colours.near, [0, 0, 0], 0.4));
  draw.fillStyle = css(mix(colours.near, [0, 0, 0], 0.3));
  // Puts the chair on the other side of the window from the person. Its back goes on the side away
  // from the window.
  const chair = x - Math.sign(who - x) * size * 1.3;
  draw.fillRect(chair - 46 * s, floor - 40 * s, 92 * s, 18 * s);
  draw.fillRect(chair + Math.sign(chair - x) * 40 * s - 5 * s, floor - 150 * s, 10 * s, 190 * s);
  for (const leg of [-40, 32]) draw.fillRect(chair + leg * s, floor - 24 * s, 8 * s, 70 * s);
};

export const theatre = (easel: Easel) => {
  const { draw, w, h, s, luck, colours } = easel;
  const [top, middle, low] = colours.sky;
  draw.fillStyle = css(mix(top, colours.near, 0.5));
  draw.fillRect(0, 0, w, h);
  const stage = h * 0.78;
  const fold = 46 * s;
  // Steps are at most 1.2 folds, the width of each strip, so no gap opens between the folds.
  for (let x = -fold; x < w + fold; x += fold * luck.between(0.7, 1.2)) {
    const cloth = draw.createLinearGradient(x, 0, x + fold, 0);
    cloth.addColorStop(0, css(mix(top, colours.near, 0.35)));
    cloth.addColorStop(0.45, css(mix(middle, low, 0.3)));
    cloth.addColorStop(1, css(mix(top, colours.near, 0.5)));
    draw.fillStyle = cloth;
    draw.fillRect(x, 0, fold * 1.2, stage);
  }
  // Darkens the curtain at the top and near the boards and leaves the middle clear.
  const shade = draw.createLinearGradient(0, 0, 0, stage);
  shade.addColorStop(0, css(colours.near, 0.75));
  shade.addColorStop(0.5, css(colours.near, 0));
  shade.addColorStop(1, css(colours.near, 0.5));
  draw.fillStyle = shade;
  draw.fillRect(0, 0, w, stage);
  const boards = draw.createLinearGradient(0, stage, 0, h);
  boards.addColorStop(0, css(mix(middle, colours.near, 0.45)));
  boards.addColorStop(1, css(colours.near));
  draw.fillStyle = boards;
  draw.fillRect(0, stage, w, h - stage);
  const x = w * luck.between(0.42, 0.58);
  draw.save();
  draw.globalCompositeOperation = 'screen';
  const from = w * luck.pick([0.1, 0.9]);
  const beam = draw.createLinearGradient(from, 0, x, stage);
  beam.addColorStop(0, css(colours.light, 0.65));
  beam.addColorStop(1, css(colours.light, 0.12));
  draw.fillStyle = beam;
  draw.beginPath();
  // The beam enters above the canvas 16 * s wide and ends 260 * s wide, inside the pool of light
  // drawn next.
  draw.moveTo(from - 8 * s, -10);
  draw.lineTo(from + 8 * s, -10);
  draw.lineTo(x + 130 * s, stage + 34 * s);
  draw.lineTo(x - 130 * s, stage + 34 * s);
  draw.fill();
  draw.fillStyle = css(colours.light, 0.5);
  draw.beginPath();
  draw.ellipse(x, stage + 40 * s, 134 * s, 26 * s, 0, 0, Math.PI * 2);
  draw.fill();
  draw.restore();
  // Painted after the restore, as a dark figure would vanish under screen blending.
  addFigure(draw, x, stage + 46 * s, 230 * s, mix(colours.near, [0, 0, 0], 0.35));
};
