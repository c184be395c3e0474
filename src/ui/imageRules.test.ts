import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, it } from 'vitest';
import { keyOf } from '@/accounts/keys';
import {
  bucketSize,
  buildUserImageUrl,
  imageCacheKey,
  imageSource,
  resolveImage,
  shapeForList,
} from './imageRules';

const server = { baseUrl: 'http://box:8096/jf', key: keyOf('to ken'), serverId: 'srv' };
const size = { width: 319, height: 478.5 };
const source = (item: BaseItemDto, variant: Parameters<typeof resolveImage>[1]) => {
  const found = resolveImage(item, variant, size, server);
  return found.kind === 'remote' ? found.source : null;
};

const film: BaseItemDto = {
  Id: 'f1',
  Type: 'Movie',
  Name: 'Tides',
  ImageTags: { Primary: 'p', Thumb: 't' },
  BackdropImageTags: ['b'],
  Chapters: [{}, { ImageTag: 'c' }],
  ImageBlurHashes: { Primary: { p: 'LKO2' } },
};
const episode: BaseItemDto = {
  Id: 'e1',
  Type: 'Episode',
  Name: 'One',
  SeriesId: 's1',
  SeriesThumbImageTag: 'st',
  SeriesPrimaryImageTag: 'sp',
  ParentBackdropItemId: 's1',
  ParentBackdropImageTags: ['pb'],
};

it('looks for the picture that suits the place, best first', () => {
  expect(source(film, 'poster')).toBe('Primary');
  expect(source(film, 'landscape')).toBe('Thumb');
  expect(source({ ...film, ImageTags: {} }, 'landscape')).toBe('Backdrop');
  expect(source({ ...film, ImageTags: {}, BackdropImageTags: [] }, 'landscape')).toBe('Chapter');
  expect(source(film, 'backdrop')).toBe('Backdrop');
  expect(source(episode, 'poster')).toBe('SeriesThumb');
  expect(source({ ...episode, SeriesThumbImageTag: null }, 'poster')).toBe('ParentBackdrop');
  expect(source(episode, 'backdrop')).toBe('ParentBackdrop');
});

it('asks for the picture in steps of size, with the token last', () => {
  expect(resolveImage(film, 'poster', size, server)).toEqual({
    kind: 'remote',
    source: 'Primary',
    blurhash: 'LKO2',
    uri: 'http://box:8096/jf/Items/f1/Images/Primary?tag=p&fillWidth=320&fillHeight=480&quality=90&ApiKey=to%20ken',
  });
  expect(resolveImage(film, 'backdrop', size, server)).toMatchObject({
    uri: expect.stringContaining('/Images/Backdrop/0?tag=b&'),
  });
  expect([undefined, 0, -4, Number.NaN, 1, 41, 9000].map(bucketSize)).toEqual([40, 40, 40, 40, 40, 80, 3840]);
});

it('falls back to the first frame of a trickplay sheet, then to generated art', () => {
  const sheet = { ThumbnailCount: 200, TileWidth: 10, TileHeight: 10 };
  const bare: BaseItemDto = { Id: 'f2', Type: 'Movie', Name: 'Bare' };
  const trickplay = { m0: { 320: sheet, 640: { ...sheet, ThumbnailCount: 0 } }, m1: { 320: sheet } };
  expect(resolveImage({ ...bare, Trickplay: trickplay }, 'poster', size, server)).toMatchObject({
    source: 'Trickplay',
    uri: expect.stringContaining('/Videos/f2/Trickplay/320/0.jpg?mediaSourceId=m1'),
    crop: { columns: 10, rows: 10 },
  });
  expect(resolveImage(bare, 'poster', size, server)).toMatchObject({ kind: 'generated', title: 'Bare' });
  expect(resolveImage(film, 'poster', size, null)).toMatchObject({ kind: 'generated', title: 'Tides' });
});

it('titles the art of an episode by its series, unless that has no name', () => {
  const bare: BaseItemDto = { Id: 'e2', Type: 'Episode', Name: 'Two' };
  expect(resolveImage({ ...bare, SeriesName: 'Tides' }, 'poster', size, null)).toMatchObject({
    title: 'Tides',
  });
  expect(resolveImage({ ...bare, SeriesName: '' }, 'poster', size, null)).toMatchObject({ title: 'Two' });
});

it('keeps pictures under a key without the token, and servers apart', () => {
  const uri = buildUserImageUrl(server, 'u 1', 't', 50);
  expect(imageSource(uri, server)).toEqual({
    uri,
    cacheKey: 'srv:/Users/u%201/Images/Primary?tag=t&fillWidth=80&fillHeight=80&quality=90',
  });
  expect(imageCacheKey(`${server.baseUrl}/a.jpg?ApiKey=x`, server)).toBe('srv:/a.jpg');
  expect(imageCacheKey(`${server.baseUrl}/a.jpg?ApiKey=x&b=1`, server)).toBe('srv:/a.jpg?b=1');
  expect(imageSource('file:///a.jpg', server)).toEqual({ uri: 'file:///a.jpg' });
  expect(imageCacheKey(`${server.baseUrl}er/a.jpg`, server)).toBeUndefined();
});

it('gives a list the shape of most of its pictures', () => {
  const items = (wide: number, tall: number, unknown = 0): BaseItemDto[] => [
    ...Array(wide).fill({ PrimaryImageAspectRatio: 1.78 }),
    ...Array(tall).fill({ PrimaryImageAspectRatio: 0.67 }),
    ...Array(unknown).fill({}),
  ];
  expect(shapeForList(items(4, 2), 'poster')).toBe('thumb');
  expect(shapeForList(items(3, 3), 'thumb')).toBe('poster');
  expect(shapeForList(items(2, 0, 8), 'poster')).toBe('poster');
  expect(shapeForList(items(4, 0), 'square')).toBe('square');
});
