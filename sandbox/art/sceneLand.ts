/*
 * Paints five kinds of open country on an easel's canvas, working from back to front: sky, sun or
 * night lights, clouds, bands of land, then whatever stands nearest. Each exported scene first
 * draws its horizon from luck and hangs the other heights on it, while sizes in s, w and h scale
 * with the picture. Since later paint covers earlier paint, the order of calls decides what hides
 * what. The scenes and their helpers share one canvas context and one source of luck, so adding or
 * moving a draw shifts the values that later steps receive.
 */
import {
  addClouds,
  addFigure,
  addPine,
  addSnow,
  addStars,
  addSun,
  type Easel,
  fillRidge,
  fillSky,
  glow,
  inLayers,
  ridge,
} from './brush';
import { type Colour, css, hex, mix, WHITE } from './colour';

/**
 * The share says how far the colour moves towards the light.
 */
const lit = (colour: Colour, light: Colour, share: number) => mix(colour, light, share);

/**
 * Ridges start high and tall at small depths and end low and flat. With h 1000 and horizon 700,
 * depth 0 gives a top of 210 and a height of 380, while depth 1 gives 574 and 220.
 */
export const mountain = (easel: Easel) => {
  const { draw, w, h, s, luck, colours } = easel;
  const horizon = h * luck.between(0.62, 0.72);
  const sunX = w * luck.between(0.2, 0.8);
  fillSky(easel, horizon);
  if (colours.dark) addStars(easel, horizon * 0.8, 120);
  addSun(easel, sunX, horizon * luck.between(0.22, 0.5), luck.between(18, 40));
  addClouds(easel, mix(colours.light, colours.haze, 0.4), { bottom: horizon * 0.9, strength: 0.55 });
  inLayers(colours, 5, (colour, depth, at) => {
    const line = ridge(luck, 128, 0.5 + at * 0.015);
    const top = horizon * (0.3 + depth * 0.52);
    const height = h * (0.38 - depth * 0.16);
    // The shading runs half a height past the ridge's own foot, so the colour still changes below
    // the lowest valleys.
    const slope = draw.createLinearGradient(0, top, 0, top + height * 1.5);
    slope.addColorStop(0, css(lit(colour, colours.light, 0.22 * (1 - depth))));
    slope.addColorStop(1, css(mix(colour, colours.haze, 0.55 * (1 - depth))));
    fillRidge(draw, line, w, h, top, height, slope);
    // Layers 1 and 2 carry snow. It needs the same line, top and height as the ridge just filled,
    // or it would float off the peaks, and it comes before the fog so that the fog veils it too.
    if (at > 0 && at < 3) snowCaps(easel, line, top, height, colours.dark ? 0.25 : 0.6);
    const fog = draw.createLinearGradient(0, top + height * 0.5, 0, top + height * 1.5);
    // Alpha 0 of the haze colour, not plain transparent, keeps the fade from passing through grey.
    // The next ridge is then painted over this fog, which leaves it lying between the layers.
    fog.addColorStop(0, css(colours.haze, 0));
    fog.addColorStop(1, css(colours.haze, 0.35 * (1 - depth)));
    draw.fillStyle = fog;
    draw.fillRect(0, top, w, h - top);
  });
  const ground = h * 0.99;
  for (let n = 0; n < 46; n++) {
    // Squaring the draw crowds the trees towards the two edges: 0.5 becomes 0.105 on the left or
    // 0.895 on the right. The band from 0.42 to 0.58 stays free of trunks, and that is where the
    // figure may stand.
    const side = luck.next() < 0.5 ? luck.next() ** 2 * 0.42 : 1 - luck.next() ** 2 * 0.42;
    addPine(
      draw,
      luck,
      side * w,
      ground + luck.between(-0.02, 0.06) * h,
      luck.between(50, 190) * s,
      css(colours.near),
    );
  }
  if (luck.next() < 0.6) addFigure(draw, w * luck.between(0.42, 0.58), h * 0.965, 62 * s, colours.near);
};

/** Snow lies on the peaks and ends in tongues. */
const snowCaps = (
  { draw, w, luck }: Easel,
  line: readonly number[],
  top: number,
  height: number,
  strength: number,
) => {
  // Points span the full width, so the line needs at least two of them; one alone would divide by
  // zero.
  const step = w / (line.length - 1);
  const limit = 0.55;
  draw.fillStyle = css(WHITE, strength);
  // Each run of neighbouring points at or above the limit becomes one closed patch. The outline
  // follows the ridge to the right and comes back lower down.
  for (let from = 0; from < line.length; from++) {
    if ((line[from] as number) < limit) continue;
    let to = from;
    while (to + 1 < line.length && (line[to + 1] as number) >= limit) to++;
    draw.beginPath();
    // A path's first lineTo only sets the starting point, so no moveTo is needed.
    for (let at = from; at <= to; at++) draw.lineTo(at * step, top + (1 - (line[at] as number)) * height);
    for (let at = to; at >= from; at--) {
      // Thickness grows with the rise above the limit and is zero at the limit itself, so patches
      // taper out. Odd points may hang lower, which makes the tongues: a value of 0.95 on a height
      // of 300 gives 18 to 60 at odd points but 18 to 36 at even ones.
      const depth = ((line[at] as number) - limit) * height * luck.between(0.15, at % 2 ? 0.5 : 0.3);
      draw.lineTo(at * step, top + (1 - (line[at] as number)) * height + depth);
    }
    draw.closePath();
    draw.fill();
    // Skips the run just painted; without it each later point would start an overlapping patch.
    from = to;
  }
};

export const desert = (easel: Easel) => {
  const { draw, w, h, s, luck, colours } = easel;
  const horizon = h * luck.between(0.5, 0.6);
  fillSky(easel, horizon);
  const sunX = w * luck.between(0.25, 0.75);
  addSun(easel, sunX, horizon * luck.between(0.35, 0.8), luck.between(36, 78));
  addClouds(easel, mix(colours.light, colours.haze, 0.5), { bottom: horizon, strength: 0.3 });
  const sand = colours.dark ? mix(colours.haze, hex('#8a5a3a'), 0.4) : hex('#d98e4a');
  for (let at = 0; at < 5; at++) {
    const depth = at / 4;
    // The first dune lies slightly above the horizon and hides that edge, and the last lies three
    // quarters of the way down. With horizon 550 and h 1000 the crests go from 536.5 to 887.5.
    const crest = horizon + (h - horizon) * (depth ** 1.3 * 0.78 - 0.03);
    const swing = (h - horizon) * (0.05 + depth * 0.12);
    const from = luck.next() * 6;
    // Far dunes take more haze, 0.6 falling to 0.1, and near ones more of the near colour, 0
    // rising to 0.42.
    const colour = mix(mix(sand, colours.haze, 0.6 - depth * 0.5), colours.near, depth * 0.42);
    const peak = luck.between(0.25, 0.75);
    // Takes x as a share of the width and returns a canvas height. The bell curve lifts the sand
    // by a full swing at the peak, and the sine adds a small ripple that differs per dune.
    const y = (x: number) =>
      crest - swing * Math.exp(-(((x - peak) / 0.34) ** 2)) + Math.sin(x * 5 + from) * swing * 0.24;
    const side = (fill: Colour, until: (x: number) => number) => {
      draw.beginPath();
      draw.moveTo(0, h);
      // Steps of 0.02 add up with rounding errors, so the bound sits just above 1 to keep the last
      // point at the right edge.
      for (let x = 0; x <= 1.001; x += 0.02) draw.lineTo(x * w, until(x));
      draw.lineTo(w, h);
      draw.closePath();
      const shade = draw.createLinearGradient(0, crest - swing, 0, h);
      shade.addColorStop(0, css(fill));
      shade.addColorStop(1, css(mix(fill, colours.near, 0.5)));
      draw.fillStyle = shade;
      draw.fill();
    };
    // The lit body goes first; the shadow below is partly transparent and lets this gradient show
    // through.
    side(lit(colour, colours.light, 0.28), y);
    // The shadowed side begins at the crest and runs down in a curve.
    draw.beginPath();
    draw.moveTo(peak * w, y(peak));
    for (let x = peak; x <= 1.001; x += 0.02) draw.lineTo(x * w, y(x));
    draw.lineTo(w, y(1) + swing * 1.5);
    draw.bezierCurveTo(
      (peak + 0.3) * w,
      crest + swing * 1.5,
      (peak + 0.03) * w,
      crest + swing * 0.5,
      peak * w,
      y(peak),
    );
    draw.fillStyle = css(mix(colour, colours.near, 0.42), 0.62);
    draw.fill();
    // Drawn on the middle dune before the two nearer ones, which can then cover it. It gets this
    // dune's own curve, so the feet follow the sand.
    if (at === 2) caravan(easel, (x) => y(x), luck.whole(3, 7));
  }
  if (luck.next() < 0.5) addFigure(draw, w * luck.between(0.2, 0.8), h * 0.9, 110 * s, colours.near);
};

/**
 * Spaces count animals evenly along the curve y, which takes x as a share of the width. A count of
 * 7 ends at 0.5 + 6 * 0.055 = 0.83 at the furthest, still inside the picture.
 */
const caravan = ({ draw, w, s, luck, colours }: Easel, y: (x: number) => number, count: number) => {
  const from = luck.between(0.15, 0.5);
  draw.fillStyle = css(colours.near);
  for (let n = 0; n < count; n++) {
    const x = from + n * 0.055;
    const size = 11 * s;
    draw.save();
    // Moves the origin to the ground under this animal, so negative y is up. The restore at the
    // end of the pass keeps these moves from adding up.
    draw.translate(x * w, y(x));
    draw.beginPath();
    draw.ellipse(0, -size * 1.15, size, size * 0.42, 0, 0, Math.PI * 2);
    draw.ellipse(-size * 0.15, -size * 1.55, size * 0.42, size * 0.4, 0, 0, Math.PI * 2);
    draw.fill();
    // Legs reach a little below the ground line, so no gap shows under them.
    for (const leg of [-0.75, -0.45, 0.5, 0.78]) draw.fillRect(leg * size, -size, size * 0.13, size * 1.05);
    draw.beginPath();
    draw.moveTo(size * 0.7, -size * 1.1);
    draw.quadraticCurveTo(size * 1.5, -size, size * 1.4, -size * 2);
    draw.lineTo(size * 1.85, -size * 1.9);
    draw.lineTo(size * 1.6, -size * 1.65);
    draw.quadraticCurveTo(size * 1.6, -size * 0.8, size * 0.7, -size * 0.85);
    draw.fill();
    draw.restore();
  }
};

export const meadow = (easel: Easel) => {
  const { draw, w, h, s, luck, colours } = easel;
  const horizon = h * luck.between(0.5, 0.62);
  fillSky(easel, horizon);
  addSun(easel, w * luck.between(0.2, 0.8), horizon * luck.between(0.35, 0.85), luck.between(24, 46));
  addClouds(easel, mix(WHITE, colours.haze, 0.2), {
    bottom: horizon,
    strength: 0.8,
    kind: 'thick',
    flat: 0.5,
  });
  const grass = hex('#7ba63f');
  for (let at = 0; at < 4; at++) {
    const depth = at / 3;
    const top = horizon + (h - horizon) * depth * 0.6;
    const colour = mix(mix(grass, colours.haze, 0.55 - depth * 0.5), colours.near, depth * 0.45);
    // Array.from passes the callback only two arguments, so from keeps its default and acts as a
    // fixed phase for the layer. Luck is drawn for each point, which makes the wave slightly
    // uneven.
    const line = Array.from(
      { length: 33 },
      (_, n, from = at * 2.1) => 0.5 + 0.5 * Math.sin(from + n / luck.between(6.9, 7.1)),
    );
    const fill = draw.createLinearGradient(0, top, 0, h);
    fill.addColorStop(0, css(lit(colour, colours.light, 0.3)));
    fill.addColorStop(1, css(mix(colour, colours.near, 0.6)));
    fillRidge(draw, line, w, h, top - h * 0.04, h * 0.08, fill);
    // Placed after the second hill, so the two nearer hills can overlap its foot.
    if (at === 1) {
      const x = w * luck.between(0.2, 0.8);
      if (luck.next() < 0.5) cottage(easel, x, top + h * 0.01, 34 * s);
      else leafyTree(easel, x, top + h * 0.015, 150 * s);
    }
  }
  blades(easel);
  if (luck.next() < 0.55) kite(easel);
};

const leafyTree = ({ draw, luck, s, colours }: Easel, x: number, y: number, height: number) => {
  draw.fillStyle = css(colours.near);
  draw.beginPath();
  draw.moveTo(x - 7 * s, y);
  draw.lineTo(x - 3 * s, y - height * 0.5);
  draw.lineTo(x + 3 * s, y - height * 0.5);
  draw.lineTo(x + 7 * s, y);
  draw.fill();
  for (let n = 0; n < 44; n++) {
    const angle = luck.next() * Math.PI * 2;
    // The square root spreads the leaf clumps evenly over the crown; a plain draw would bunch them
    // in the middle.
    const reach = Math.sqrt(luck.next()) * height * 0.36;
    // Canvas y grows downwards, so a negative sine means the upper half. A clump straight above
    // the centre gets 0.4 of the light and those in the lower half none.
    const light = Math.max(0, -Math.sin(angle)) * 0.4;
    draw.fillStyle = css(mix(mix(colours.near, hex('#5f8a34'), 0.5), colours.light, light), 0.9);
    draw.beginPath();
    // The crown is a flattened oval about 0.68 of the height up. For a height of 150 its centres
    // reach down to about 59 above the foot, so they hide the trunk's top at 75.
    draw.arc(
      x + Math.cos(angle) * reach * 1.15,
      y - height * 0.68 + Math.sin(angle) * reach * 0.8,
      height * luck.between(0.06, 0.13),
      0,
      Math.PI * 2,
    );
    draw.fill();
  }
};

/**
 * Blades root on the lower edge of the canvas. The tip's range runs from -10 to 22, so most lean
 * right.
 */
const blades = ({ draw, w, h, s, luck, colours }: Easel) => {
  for (let n = 0; n < 420; n++) {
    const x = luck.next() * w;
    const height = luck.between(18, 74) * s;
    draw.strokeStyle = css(mix(colours.near, colours.light, luck.next() * 0.3), 0.75);
    draw.lineWidth = luck.between(0.8, 2.2) * s;
    draw.beginPath();
    draw.moveTo(x, h);
    draw.quadraticCurveTo(
      x + luck.between(-4, 8) * s,
      h - height * 0.6,
      x + luck.between(-10, 22) * s,
      h - height,
    );
    draw.stroke();
  }
};

const kite = ({ draw, w, h, s, luck, colours }: Easel) => {
  const x = w * luck.between(0.3, 0.7);
  const y = h * luck.between(0.14, 0.3);
  const foot = w * luck.between(0.3, 0.7);
  addFigure(draw, foot, h * 0.83, 74 * s, colours.near, { coat: false });
  draw.strokeStyle = css(colours.near, 0.5);
  draw.lineWidth = s;
  draw.beginPath();
  draw.moveTo(foot, h * 0.83 - 50 * s);
  // The control point lies straight above the holder, so the string leaves upwards and then bends
  // across to the kite. The kite is filled afterwards and covers the string's end.
  draw.quadraticCurveTo(foot, y + h * 0.2, x, y);
  draw.stroke();
  draw.fillStyle = '#d8452e';
  draw.beginPath();
  draw.moveTo(x, y - 34 * s);
  draw.lineTo(x + 24 * s, y);
  draw.lineTo(x, y + 42 * s);
  draw.lineTo(x - 24 * s, y);
  draw.closePath();
  draw.fill();
};

/**
 * Here x is the middle, y the ground line and size half the width of the walls. Without lamps only
 * the dark outline is painted.
 */
const cottage = ({ draw, colours }: Easel, x: number, y: number, size: number, lamps = true) => {
  draw.fillStyle = css(colours.near);
  draw.fillRect(x - size, y - size, size * 2, size);
  draw.beginPath();
  // The roof starts slightly below the wall's top, so no seam opens between them.
  draw.moveTo(x - size * 1.2, y - size * 0.95);
  draw.lineTo(x, y - size * 1.9);
  draw.lineTo(x + size * 1.2, y - size * 0.95);
  draw.closePath();
  draw.fill();
  draw.fillRect(x + size * 0.45, y - size * 1.9, size * 0.28, size * 0.7);
  if (!lamps) return;
  draw.fillStyle = '#ffcf7a';
  for (const side of [-0.55, 0.2]) draw.fillRect(x + side * size, y - size * 0.7, size * 0.34, size * 0.36);
  glow(draw, x, y - size * 0.5, size * 4, hex('#ffb45a'), 0.5);
};

export const snow = (easel: Easel) => {
  const { draw, w, h, s, luck, colours } = easel;
  const horizon = h * luck.between(0.52, 0.62);
  fillSky(easel, horizon);
  if (colours.dark) {
    addStars(easel, horizon, 200);
    aurora(easel, horizon);
  } else addSun(easel, w * luck.between(0.2, 0.8), horizon * luck.between(0.4, 0.85), luck.between(20, 38));
  addClouds(easel, colours.haze, { bottom: horizon, strength: 0.4 });
  for (let at = 0; at < 2; at++) {
    const colour = mix(colours.haze, colours.near, 0.2 + at * 0.25);
    fillRidge(draw, ridge(luck, 64, 0.5), w, h, horizon * (0.7 + at * 0.13), h * 0.16, css(colour));
  }
  for (let n = 0; n < 70; n++) {
    // One draw sets position, size and colour together, so lower trees are also larger and darker:
    // depth 0 stands on the horizon at 30 * s, depth 1 stands 0.05 of the height lower at 90 * s.
    const depth = luck.next();
    const colour = css(mix(colours.haze, colours.near, 0.35 + depth * 0.5));
    addPine(draw, luck, luck.next() * w, horizon + depth * h * 0.05, (30 + depth * 60) * s, colour);
  }
  // Gradient coordinates belong to the canvas, so the three banks can share this one and each
  // takes the shade of its own height.
  const bank = draw.createLinearGradient(0, horizon, 0, h);
  const white = mix(WHITE, colours.sky[1], colours.dark ? 0.55 : 0.12);
  bank.addColorStop(0, css(mix(white, colours.light, 0.35)));
  bank.addColorStop(1, css(mix(white, colours.sky[0], 0.45)));
  for (let at = 0; at < 3; at++) {
    const line = Array.from({ length: 33 }, (_, n) => 0.5 + 0.5 * Math.sin(at * 2.4 + n / 7));
    fillRidge(draw, line, w, h, horizon + at * (h - horizon) * 0.28, h * 0.06, bank);
  }
  if (luck.next() < 0.55) cottage(easel, w * luck.between(0.25, 0.75), horizon + h * 0.09, 36 * s);
  else tracks(easel, horizon);
  // Comes last so that the flakes fall in front of everything.
  addSnow(easel);
};

const tracks = ({ draw, w, h, s, luck, colours }: Easel, horizon: number) => {
  const x = w * luck.between(0.38, 0.62);
  addFigure(draw, x, horizon + h * 0.16, 70 * s, colours.near);
  draw.fillStyle = css(colours.sky[0], 0.3);
  for (let n = 0; n < 26; n++) {
    const depth = n / 26;
    draw.beginPath();
    // At depth 1 the horizon cancels out and y is 1.005 * h, so the trail heads for the lower edge
    // whatever the horizon. The power spaces the prints wider as they come nearer.
    const y = horizon + h * 0.165 + (h * 0.84 - horizon) * depth ** 1.4;
    draw.ellipse(
      x + Math.sin(depth * 3) * w * 0.09 + (n % 2 ? 1 : -1) * (3 + depth * 12) * s,
      y,
      (2 + depth * 8) * s,
      (1 + depth * 4) * s,
      0,
      0,
      Math.PI * 2,
    );
    draw.fill();
  }
};

const aurora = ({ draw, w, luck }: Easel, horizon: number) => {
  draw.save();
  // Screen can only brighten what lies beneath, and the restore below brings back normal painting
  // for the clouds and land.
  draw.globalCompositeOperation = 'screen';
  const colour = luck.pick([hex('#3cf2a0'), hex('#59d9ff'), hex('#c779ff')]);
  const from = luck.next() * 6;
  for (let n = 0; n < 90; n++) {
    const x = (n / 90) * w * 1.1;
    const y = horizon * (0.42 + 0.16 * Math.sin(from + n / 13) + 0.05 * Math.sin(n / 4));
    const height = horizon * (0.3 + 0.1 * Math.sin(n / 6));
    const ray = draw.createLinearGradient(0, y - height, 0, y);
    ray.addColorStop(0, css(colour, 0));
    ray.addColorStop(0.85, css(colour, 0.2));
    ray.addColorStop(1, css(colour, 0));
    draw.fillStyle = ray;
    // Strips are w / 38 wide but only about w / 82 apart, so they overlap and blend into a
    // curtain.
    draw.fillRect(x, y - height, w / 38, height);
  }
  draw.restore();
};

export const road = (easel: Easel) => {
  const { draw, w, h, s, luck, colours } = easel;
  const horizon = h * luck.between(0.54, 0.64);
  // The vanishing point, shared by the road, its lines and the poles.
  const end = w * luck.between(0.4, 0.6);
  fillSky(easel, horizon);
  addSun(
    easel,
    end + w * luck.between(-0.12, 0.12),
    horizon - h * luck.between(0.02, 0.12),
    luck.between(28, 52),
  );
  addClouds(easel, mix(colours.light, colours.haze, 0.35), {
    bottom: horizon,
    strength: 0.75,
    kind: 'thick',
    flat: 0.28,
  });
  fillRidge(
    draw,
    ridge(luck, 64, 0.45),
    w,
    h,
    horizon - h * 0.05,
    h * 0.06,
    css(mix(colours.haze, colours.near, 0.35)),
  );
  const field = draw.createLinearGradient(0, horizon, 0, h);
  field.addColorStop(0, css(mix(colours.haze, colours.near, 0.3)));
  field.addColorStop(1, css(colours.near));
  draw.fillStyle = field;
  draw.fillRect(0, horizon, w, h - horizon);
  // Fills a triangle from the vanishing point to two shares of the lower edge, so width shrinks
  // with distance by itself. The road must come before its edge lines.
  const lane = (from: number, to: number, fill: string) => {
    draw.beginPath();
    draw.moveTo(end, horizon);
    draw.lineTo(w * from, h);
    draw.lineTo(w * to, h);
    draw.closePath();
    draw.fillStyle = fill;
    draw.fill();
  };
  lane(0.1, 0.92, css(mix(colours.near, colours.haze, 0.24)));
  lane(0.13, 0.15, css(colours.light, 0.4));
  lane(0.87, 0.89, css(colours.light, 0.4));
  // The power packs the dashes towards the horizon: the first ends at 0.005 of the way down, the
  // last runs from 0.66 to 0.75. Starting at 0 would raise a negative number to a fractional power
  // and give NaN.
  for (let n = 1; n < 9; n++) {
    const near = (n / 9) ** 2.4;
    const far = ((n - 0.45) / 9) ** 2.4;
    // Runs from the vanishing point to 0.51 of the width, the middle of the road's 0.1 to 0.92.
    const x = (depth: number, side: number) => end + (w * (0.51 + side) - end) * depth;
    draw.beginPath();
    draw.moveTo(x(far, -0.008), horizon + (h - horizon) * far);
    draw.lineTo(x(far, 0.008), horizon + (h - horizon) * far);
    draw.lineTo(x(near, 0.008), horizon + (h - horizon) * near);
    draw.lineTo(x(near, -0.008), horizon + (h - horizon) * near);
    draw.fillStyle = css(colours.light, 0.75);
    draw.fill();
  }
  // The row of poles heads for a point just outside the left or right edge.
  const side = luck.next() < 0.5 ? -0.06 : 1.06;
  draw.strokeStyle = css(colours.near);
  for (let n = 1; n < 8; n++) {
    const depth = (n / 7.4) ** 2;
    const x = end + (w * side - end) * depth;
    const y = horizon + (h - horizon) * depth * 0.9;
    const height = (10 + 330 * depth) * s;
    // Far poles would be thinner than a pixel, so the width stops at 1.
    draw.lineWidth = Math.max(1, 8 * depth * s);
    draw.beginPath();
    draw.moveTo(x, y);
    draw.lineTo(x, y - height);
    draw.moveTo(x - height * 0.11, y - height * 0.92);
    draw.lineTo(x + height * 0.11, y - height * 0.92);
    draw.stroke();
  }
};
