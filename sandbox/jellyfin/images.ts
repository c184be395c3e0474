import type { ImageType } from '@jellyfin/sdk/lib/generated-client/models';
import { createCanvas } from '@napi-rs/canvas';
import { aspectOf } from '../art/look';
import { paint } from '../art/picture';
import { stillOf } from '../art/still';
import { encoded, type Format } from '../art/store';
import { shotAt } from '../media/film';
import { sees } from './access';
import { accountOf, identifyCall } from './authorization';
import { type Item, TICKS } from './model';
import { type Call, pathId, type Query, queryOf, refuse } from './request';
import type { Routes } from './routes';
import type { ServerState } from './state';
import { sheet } from './trickplay';

const TYPES: ImageType[] = ['Primary', 'Backdrop', 'Thumb', 'Logo', 'Chapter', 'Banner', 'Art', 'Disc'];
/** Widths of the stored originals, which nothing enlarges. */
const ORIGINAL: Partial<Record<ImageType, number>> = {
  Primary: 1000,
  Backdrop: 1920,
  Thumb: 1280,
  Logo: 800,
  Chapter: 640,
};

/** The size that is sent: shrunk to fit or to cover, or exactly as asked. */
const sizeOf = (query: Query, width: number, aspect: number) => {
  const number = (name: string) => query.number(name) || undefined;
  const exact = [number('width'), number('height')] as const;
  if (exact[0] && exact[1]) return { width: exact[0], height: exact[1] };
  if (exact[0] || exact[1]) width = exact[0] ?? Math.round((exact[1] ?? 0) * aspect);
  const most = Math.min(number('maxWidth') ?? width, (number('maxHeight') ?? width / aspect) * aspect);
  const cover = Math.max(number('fillWidth') ?? 0, (number('fillHeight') ?? 0) * aspect) || width;
  const sent = Math.max(1, Math.round(Math.min(width, most, cover)));
  return { width: sent, height: Math.max(1, Math.round(sent / aspect)) };
};

const formatOf = (c: Call, query: Query, type: ImageType): Format => {
  const asked = query.text('format')?.toLowerCase();
  if (asked === 'webp' || asked === 'png') return asked;
  if (asked) return 'jpeg';
  // Only a browser that names WebP gets it.
  if (c.req.header('Accept')?.includes('image/webp')) return 'webp';
  return type === 'Logo' ? 'png' : 'jpeg';
};

/** Pictures need no token; one that is sent still hides what its user may not see. */
export const imageRoutes = (routes: Routes, state: ServerState) => {
  const send = async (c: Call) => {
    const type = TYPES.find((one) => one.toLowerCase() === c.req.param('type')) ?? refuse(400);
    const index = Number(c.req.param('index') ?? 0);
    const item = state.library.get(pathId(c));
    const viewer = accountOf(state, identifyCall(c).token)?.user;
    if (!item || (viewer && !sees(viewer, item))) return refuse(404, 'problem');
    const { art } = item;
    const chapter = type === 'Chapter' ? item.chapters?.[index] : undefined;
    if (!art || !(chapter || (art.has.includes(type) && index === 0)))
      return c.json(`${item.name} does not have an image of type ${type}`, 404);

    const query = queryOf(c);
    const aspect = aspectOf(art.style, type);
    const size = sizeOf(query, ORIGINAL[type] ?? 1000, aspect);
    const format = formatOf(c, query, type);
    const quality = Math.min(95, Math.max(10, query.number('quality') ?? 90));
    const data = await encoded(
      `${art.style} ${art.seed} ${art.look} ${type} ${index} ${size.width}x${size.height}`,
      format,
      quality,
      () => {
        const picture = chapter
          ? stillOf(art, item.name, shotAt(chapter.start / TICKS), size)
          : paint(art, type, size.width);
        // Logos are as large as their title.
        if (picture.height === size.height || type === 'Logo') return picture;
        const bent = createCanvas(size.width, size.height);
        bent.getContext('2d').drawImage(picture, 0, 0, size.width, size.height);
        return bent;
      },
    );
    return c.body(new Uint8Array(data), 200, {
      'Content-Type': `image/${format}`,
      'Cache-Control': query.text('tag') ? 'public, max-age=31536000' : 'public',
      Age: '2592000',
      Vary: 'Accept',
    });
  };
  routes.get('/Items/:id/Images/:type', send);
  routes.get('/Items/:id/Images/:type/:index', send);

  routes.get('/Users/:id/Images/:type', (c) => {
    const image = state.user(pathId(c))?.image;
    return image
      ? c.body(new Uint8Array(image.data), 200, { 'Content-Type': image.type })
      : c.json('No image', 404);
  });
};

export const trickplayRoutes = (routes: Routes, state: ServerState) => {
  routes.get('/Videos/:id/Trickplay/:width/:file{\\d+\\.jpg}', async (c) => {
    const item: Item = state.library.get(pathId(c)) ?? refuse(404);
    const data = await sheet(
      item,
      Number(c.req.param('width')),
      Number.parseInt(c.req.param('file') ?? '', 10),
    );
    return data ? c.body(new Uint8Array(data), 200, { 'Content-Type': 'image/jpeg' }) : refuse(404);
  });
};
