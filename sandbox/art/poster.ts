/*
 * Sets a title together with a painted scene: as a poster in one of several layouts, as a wide
 * thumb, or as a bare logo. paintPoster gathers canvas, face and luck in a Sheet and hands it to
 * one layout, which paints the scene, prepares the ground and then sets the title and the small
 * line. Text goes on last, so that shading and finishing do not cover it. Poster, logo and thumb
 * draw their face first from an equally seeded luck, which gives an item the same lettering on all
 * three.
 */
import { type Canvas, createCanvas } from '@napi-rs/canvas';
import type { Art } from '../jellyfin/model';
import { type Chance, chance } from '../seed/random';
import { type Draw, type Easel, finish, shade } from './brush';
import { css, hex, luminance, mix, WHITE } from './colour';
import { type Face, faceFor, fillWithText, SMALL, setText } from './lettering';
import { paintScene } from './still';

type Sheet = { art: Art; canvas: Canvas; draw: Draw; w: number; h: number; luck: Chance; face: Face };

/**
 * The height is a fraction of the sheet and the size a fraction of its width. The default caps the
 * text at 0.026 × 1.5 = 0.039 of the width, about 23px on a sheet 600 wide.
 */
const line = ({ art, draw, w, h }: Sheet, y: number, colour: string, size = 0.026) => {
  if (!art.line) return;
  draw.fillStyle = colour;
  // Hebrew and Arabic need a font of their own. A separate luck is used here, so the sheet's own
  // is not moved on.
  const plain = /[\u0590-\u06ff]/.test(art.line) ? faceFor(art.line, chance('')) : SMALL;
  setText(draw, art.line, plain, { x: w * 0.1, y: h * y, width: w * 0.8, height: h * 0.07 }, w * size * 1.5);
};

const fullScene = (sheet: Sheet): Easel => {
  const easel = paintScene(sheet.canvas, sheet.art.look, sheet.art.seed);
  finish(easel);
  return easel;
};

/** The scene moved up, its ground drawn out below: room for a title that hides nothing. */
const raisedScene = ({ art, draw, w, h }: Sheet): Easel => {
  // On a sheet of 400 by 600 the scene takes the upper 480 rows. Its row 478 is stretched from 479
  // down to the edge, and the scene drawn afterwards covers the overlap, so no seam opens between
  // them.
  const high = Math.round(h * 0.8);
  const easel = paintScene(createCanvas(w, high), art.look, art.seed);
  draw.drawImage(easel.draw.canvas, 0, high - 2, w, 1, 0, high - 1, w, h - high + 1);
  draw.drawImage(easel.draw.canvas, 0, 0);
  // The copy points at the sheet and its full height, so the finish covers the drawn-out ground as
  // well as the scene.
  const whole = { ...easel, draw, h };
  finish(whole);
  return whole;
};

const LAYOUTS: Record<string, (sheet: Sheet) => void> = {
  /** The picture fills the sheet, the title stands at its foot. */
  foot: (sheet) => {
    const { art, draw, w, h, face, luck } = sheet;
    const { colours } = raisedScene(sheet);
    shade(sheet, 0.52, 1.001);
    draw.fillStyle = css(luck.next() < 0.5 ? WHITE : mix(colours.light, WHITE, 0.35));
    // The title's box ends at 0.66 + 0.225 = 0.885 of the height, just above the small line at
    // 0.905. Long titles grow upwards from that edge.
    setText(
      draw,
      art.title,
      face,
      { x: w * 0.07, y: h * 0.66, width: w * 0.86, height: h * 0.225, foot: true },
      w * 0.24,
    );
    line(sheet, 0.905, css(WHITE, 0.78));
  },

  /** The title hangs in the sky. */
  head: (sheet) => {
    const { art, draw, w, h, face } = sheet;
    const { colours } = fullScene(sheet);
    shade(sheet, 0.42, -0.001, 0.62, mix(colours.sky[0], [0, 0, 0], 0.5));
    shade(sheet, 0.8, 1.001, 0.7);
    draw.fillStyle = css(WHITE);
    setText(
      draw,
      art.title,
      face,
      { x: w * 0.07, y: h * 0.055, width: w * 0.86, height: h * 0.27 },
      w * 0.26,
    );
    line(sheet, 0.915, css(WHITE, 0.82));
  },

  /** A picture within a paper border. */
  frame: (sheet) => {
    const { art, draw, w, h, face } = sheet;
    // The picture has a canvas of its own and is finished there, which keeps its darkened corners
    // off the paper.
    const inner = createCanvas(Math.round(w * 0.84), Math.round(h * 0.66));
    const easel = paintScene(inner, art.look, art.seed);
    finish(easel, { corners: 0.2 });
    const paper = mix(hex('#f2ead9'), easel.colours.haze, 0.12);
    draw.fillStyle = css(paper);
    draw.fillRect(0, 0, w, h);
    draw.drawImage(inner, w * 0.08, w * 0.08);
    draw.fillStyle = css(mix(easel.colours.near, [0, 0, 0], 0.25));
    // On a sheet of 400 by 600 the picture ends at 32 + 396 = 428 and the title's box begins at
    // 443.
    setText(
      draw,
      art.title,
      face,
      { x: w * 0.08, y: w * 0.08 + h * 0.685, width: w * 0.84, height: h * 0.155 },
      w * 0.2,
    );
    line(sheet, 0.925, css(easel.colours.near, 0.75), 0.022);
  },

  /** The scene shows through the letters. */
  letters: (sheet) => {
    const { art, draw, w, h } = sheet;
    const easel = paintScene(sheet.canvas, art.look, art.seed);
    const scene = createCanvas(w, h);
    // The scene is copied because the sheet it was painted on is covered with the flat ground
    // below.
    scene.getContext('2d').drawImage(sheet.canvas, 0, 0);
    // The ground is set against the sky: light behind letters that show a dim scene, dark behind a
    // bright one.
    const dim = luminance(easel.colours.sky[1]) < 0.5;
    const ground = dim ? mix(easel.colours.light, WHITE, 0.45) : mix(easel.colours.near, [0, 0, 0], 0.3);
    const mask = createCanvas(w, h);
    const cut = mask.getContext('2d');
    cut.fillStyle = '#fff';
    // The word is cut into rows of two or three letters that fill the sheet.
    const rows = art.title.match(art.title.length < 5 ? /.{1,2}/g : /.{1,3}/g) ?? [art.title];
    // 'Moon' gives the rows 'Mo' and 'on'; 'Harbour' gives 'Har', 'bou' and a single 'r', which is
    // stretched to the full width.
    fillWithText(cut, rows, 'bebas-neue', { x: w * 0.07, y: w * 0.07, width: w * 0.86, height: h * 0.8 });
    // From here on drawing lands just where the letters already are, which cuts the scene to their
    // shape.
    cut.globalCompositeOperation = 'source-in';
    cut.drawImage(scene, 0, 0);
    draw.fillStyle = css(ground);
    draw.fillRect(0, 0, w, h);
    draw.drawImage(mask, 0, 0);
    finish(easel, { corners: 0.14 });
    line(sheet, 0.9, css(luminance(ground) > 0.5 ? easel.colours.near : WHITE, 0.85));
  },

  /** One flat colour with a round window. */
  window: (sheet) => {
    const { art, draw, w, h, face } = sheet;
    const easel = paintScene(sheet.canvas, art.look, art.seed);
    const scene = createCanvas(w, h);
    scene.getContext('2d').drawImage(sheet.canvas, 0, 0);
    const ground = mix(
      easel.colours.sky[1],
      easel.colours.dark ? easel.colours.near : WHITE,
      easel.colours.dark ? 0.45 : 0.3,
    );
    draw.fillStyle = css(ground);
    draw.fillRect(0, 0, w, h);
    // The clip has to end with the restore, or the title and line below the circle would be cut
    // away.
    draw.save();
    draw.beginPath();
    draw.arc(w / 2, h * 0.4, w * 0.4, 0, Math.PI * 2);
    draw.clip();
    // Both sides shrink to 0.88, so the scene keeps its proportions. On 400 by 600 it spans 24 to
    // 376 across, enough for the circle's 40 to 360.
    draw.drawImage(scene, w * 0.06, h * 0.02, w * 0.88, h * 0.88);
    draw.restore();
    finish(easel, { corners: 0.12 });
    const ink = luminance(ground) > 0.5 ? mix(easel.colours.near, [0, 0, 0], 0.3) : WHITE;
    draw.fillStyle = css(ink);
    setText(draw, art.title, face, { x: w * 0.08, y: h * 0.72, width: w * 0.84, height: h * 0.18 }, w * 0.18);
    line(sheet, 0.925, css(ink, 0.75), 0.022);
  },

  /** The title fills a coloured band above the picture. */
  band: (sheet) => {
    const { art, draw, w, h, face } = sheet;
    const inner = createCanvas(w, Math.round(h * 0.68));
    const easel = paintScene(inner, art.look, art.seed);
    finish(easel, { corners: 0.25 });
    // A dark scene gets a light band and a light scene a dark one; the ink is then chosen by how
    // bright the band came out.
    const ground = easel.colours.dark
      ? mix(easel.colours.light, easel.colours.sky[2], 0.12)
      : mix(easel.colours.near, easel.colours.sky[0], 0.12);
    draw.fillStyle = css(ground);
    draw.fillRect(0, 0, w, h);
    draw.drawImage(inner, 0, h * 0.32);
    const ink = luminance(ground) > 0.45 ? mix(easel.colours.near, [0, 0, 0], 0.3) : WHITE;
    draw.fillStyle = css(ink);
    setText(
      draw,
      art.title,
      face,
      { x: w * 0.07, y: h * 0.045, width: w * 0.86, height: h * 0.23, align: 'left' },
      w * 0.24,
    );
    // Darkens the foot of the picture, where the small line is set in white whatever the scene.
    shade({ ...sheet }, 0.8, 1.001, 0.65);
    line(sheet, 0.915, css(WHITE, 0.85));
  },
};

/**
 * Repeats are weights: three entries in eight are 'foot' and two are 'head'. 'letters' is absent
 * because it suits short titles alone.
 */
const PLAIN = ['foot', 'foot', 'foot', 'head', 'head', 'frame', 'window', 'band'];

export const paintPoster = (art: Art, width: number, height: number): Canvas => {
  const canvas = createCanvas(width, height);
  const luck = chance(`poster ${art.seed}`);
  const sheet: Sheet = {
    art,
    canvas,
    draw: canvas.getContext('2d'),
    w: width,
    h: height,
    luck,
    face: faceFor(art.title, luck),
  };
  // One word of up to seven characters, without spaces; accented letters and other scripts fail
  // the test and get a plain layout.
  const short = art.title.length <= 7 && /^[\w.!?]+$/.test(art.title);
  const layout = short && luck.next() < 0.8 ? 'letters' : luck.pick(PLAIN);
  // Titles over 60 characters go to 'foot' whatever was drawn.
  LAYOUTS[art.title.length > 60 ? 'foot' : layout]?.(sheet);
  return canvas;
};

/** The title alone, on nothing, with no room around it; within the given size. */
export const paintLogo = (art: Art, width: number, height: number): Canvas => {
  const sheet = createCanvas(width, height);
  const draw = sheet.getContext('2d');
  const luck = chance(`poster ${art.seed}`);
  draw.fillStyle = css(WHITE);
  draw.shadowColor = 'rgba(0,0,0,0.35)';
  draw.shadowBlur = height * 0.04;
  // Has to stay the first draw from this luck, as in paintPoster, or logo and poster would part in
  // typeface.
  const face = faceFor(art.title, luck);
  const room = { x: width * 0.03, y: height * 0.04, width: width * 0.94, height: height * 0.92 };
  const used = setText(draw, art.title, face, room);
  // The sheet is trimmed to the text plus its margins. With a width of 500 and text of 300 the
  // logo is 330 wide.
  const wide = Math.min(width, Math.ceil(used.width + width * 0.06));
  const high = Math.min(height, Math.ceil(used.bottom + height * 0.04));
  const canvas = createCanvas(wide, high);
  // The text is centred on the sheet, so half the difference centres it again: -85 moves the
  // middle from 250 to 165. Nothing shifts vertically, since the text starts at the top.
  canvas.getContext('2d').drawImage(sheet, (wide - width) / 2, 0);
  return canvas;
};

/** A wide picture that carries its title. */
export const paintThumb = (art: Art, width: number, height: number): Canvas => {
  const canvas = createCanvas(width, height);
  const sheet: Sheet = {
    art,
    canvas,
    draw: canvas.getContext('2d'),
    w: width,
    h: height,
    luck: chance(art.seed),
    face: faceFor(art.title, chance(`poster ${art.seed}`)),
  };
  finish(paintScene(canvas, art.look, `${art.seed} wide`));
  shade(sheet, 0.35, 1.001, 0.8);
  sheet.draw.fillStyle = css(WHITE);
  // The title rests on 0.36 + 0.46 = 0.82 of the height, which is 738 on a thumb 900 high, and
  // grows upwards from there.
  setText(
    sheet.draw,
    art.title,
    sheet.face,
    {
      x: width * 0.06,
      // A player's progress runs along the lower edge.
      y: height * 0.36,
      width: width * 0.62,
      height: height * 0.46,
      align: 'left',
      foot: true,
    },
    height * 0.24,
  );
  return canvas;
};
