/*
 * Turns an item's art and a picture type into a painted canvas. The height follows from the width
 * and the aspect, then the type decides for logos, backdrops and thumbs, and the art's style
 * decides for the rest. Plain scenes and library tiles are painted here, the others by the cover,
 * portrait and poster painters.
 */
import type { ImageType } from '@jellyfin/sdk/lib/generated-client/models';
import { type Canvas, createCanvas } from '@napi-rs/canvas';
import type { Art } from '../jellyfin/model';
import { chance } from '../seed/random';
import { finish } from './brush';
import { css, WHITE } from './colour';
import { paintAlbum, paintBook } from './cover';
import { faceFor, setText } from './lettering';
import { aspectOf } from './look';
import { paintArtist, paintPerson } from './portrait';
import { paintLogo, paintPoster, paintThumb } from './poster';
import { paintScene } from './still';

const scene = (art: Art, width: number, height: number): Canvas => {
  const canvas = createCanvas(width, height);
  // Thumbs use this same look and seed, so an item's thumb and backdrop show the same scene.
  finish(paintScene(canvas, art.look, `${art.seed} wide`));
  return canvas;
};

/** Libraries carry their name over a darkened picture. */
const library = (art: Art, width: number, height: number): Canvas => {
  const canvas = scene(art, width, height);
  const draw = canvas.getContext('2d');
  draw.fillStyle = 'rgba(6,7,14,0.42)';
  draw.fillRect(0, 0, width, height);
  draw.fillStyle = css(WHITE);
  // The fixed seed gives all libraries in the same script one typeface. The cap of a fifth of the
  // height keeps short names from filling the box.
  setText(
    draw,
    art.title,
    faceFor(art.title, chance('library')),
    { x: width * 0.1, y: height * 0.36, width: width * 0.8, height: height * 0.3 },
    height * 0.2,
  );
  return canvas;
};

/** Paints one of an item's pictures at a width. */
export const paint = (art: Art, type: ImageType, width: number): Canvas => {
  // A film's poster at width 300 has aspect 2/3 and so becomes 450 high. A logo may come back
  // smaller than this, since it is trimmed to its text.
  const height = Math.round(width / aspectOf(art.style, type));
  if (type === 'Logo') return paintLogo(art, width, height);
  if (type === 'Backdrop') return scene(art, width, height);
  if (type === 'Thumb') return paintThumb(art, width, height);
  switch (art.style) {
    case 'film':
    case 'series':
      return paintPoster(art, width, height);
    case 'album':
      return paintAlbum(art, width);
    case 'book':
      return paintBook(art, width);
    case 'artist':
      return paintArtist(art, width);
    case 'person':
      return paintPerson(art, width, height);
    case 'library':
      return library(art, width, height);
    default:
      return scene(art, width, height);
  }
};
