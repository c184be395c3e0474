import type { BaseItemDto, ImageType } from '@jellyfin/sdk/lib/generated-client/models';
import { pictureUrl, streamUrl } from '@/accounts/gatekeeper';
import type { ImageServer } from '@/accounts/session';
import type { TileShape } from '@/theme/layout';
import { type GeneratedArt, generatedArt } from './art';

export type ImageVariant = 'poster' | 'square' | 'landscape' | 'backdrop';

export const SHAPES: Record<TileShape, { variant: ImageVariant; aspect: number }> = {
  poster: { variant: 'poster', aspect: 2 / 3 },
  thumb: { variant: 'landscape', aspect: 16 / 9 },
  square: { variant: 'square', aspect: 1 },
  circle: { variant: 'square', aspect: 1 },
};

export function shapeFor(item: BaseItemDto): TileShape {
  switch (item.Type) {
    case 'Episode':
    case 'Video':
    case 'MusicVideo':
    case 'CollectionFolder':
    case 'UserView':
      return 'thumb';
    case 'MusicAlbum':
    case 'Audio':
    case 'Playlist':
    case 'MusicGenre':
    case 'Genre':
      return 'square';
    case 'MusicArtist':
    case 'Person':
      return 'circle';
    default:
      return 'poster';
  }
}

/** A list takes the shape that most of its pictures have. */
export function shapeForList(items: readonly BaseItemDto[], shape: TileShape): TileShape {
  if (items.length === 0 || (shape !== 'poster' && shape !== 'thumb')) return shape;
  const ratios = items.flatMap(({ PrimaryImageAspectRatio: ratio }) => (ratio && ratio > 0 ? [ratio] : []));
  if (ratios.length < Math.ceil(items.length / 2)) return shape;
  return ratios.filter((ratio) => ratio > 1.2).length > ratios.length / 2 ? 'thumb' : 'poster';
}

/** A title that no Jellyfin server has. It brings the addresses of its pictures with it. */
export type OutsideItem = BaseItemDto & { pictures: { poster?: string | null; backdrop?: string | null } };

type ImageRef = { itemId: string; type: ImageType; tag: string; index?: number };
export type ImageCandidate = ImageRef & { source: CandidateSource; blurhash?: string };

export type CandidateSource =
  | 'Primary'
  | 'Thumb'
  | 'Backdrop'
  | 'Chapter'
  | 'SeriesThumb'
  | 'SeriesPrimary'
  | 'AlbumPrimary'
  | 'ParentPrimary'
  | 'ParentBackdrop'
  | 'ParentThumb';

type Maybe<T> = T | null | undefined;

const ref = (itemId: Maybe<string>, type: ImageType, tag: Maybe<string>, index?: number): ImageRef | null =>
  itemId && tag ? { itemId, type, tag, ...(index !== undefined && { index }) } : null;

const FIND: Record<CandidateSource, (item: BaseItemDto) => ImageRef | null> = {
  Primary: (item) => ref(item.Id, 'Primary', item.ImageTags?.Primary),
  Thumb: (item) => ref(item.Id, 'Thumb', item.ImageTags?.Thumb),
  Backdrop: (item) => ref(item.Id, 'Backdrop', item.BackdropImageTags?.[0], 0),
  Chapter(item) {
    const index = item.Chapters?.findIndex((chapter) => chapter.ImageTag) ?? -1;
    return ref(item.Id, 'Chapter', item.Chapters?.[index]?.ImageTag, index);
  },
  SeriesThumb: (item) =>
    ref(item.ParentThumbItemId, 'Thumb', item.ParentThumbImageTag) ??
    ref(item.SeriesId, 'Thumb', item.SeriesThumbImageTag),
  SeriesPrimary: (item) => ref(item.SeriesId, 'Primary', item.SeriesPrimaryImageTag),
  AlbumPrimary: (item) => ref(item.AlbumId, 'Primary', item.AlbumPrimaryImageTag),
  ParentPrimary: (item) => ref(item.ParentPrimaryImageItemId, 'Primary', item.ParentPrimaryImageTag),
  ParentBackdrop: (item) => ref(item.ParentBackdropItemId, 'Backdrop', item.ParentBackdropImageTags?.[0], 0),
  ParentThumb: (item) => ref(item.ParentThumbItemId, 'Thumb', item.ParentThumbImageTag),
};

/** Where to look for an item's picture, best first. */
function chainFor(item: BaseItemDto, variant: ImageVariant): CandidateSource[] {
  const landscape = variant === 'landscape';
  if (variant === 'backdrop') {
    switch (item.Type) {
      case 'Episode':
        return ['Backdrop', 'Primary', 'ParentBackdrop', 'SeriesThumb', 'SeriesPrimary'];
      case 'Audio':
      case 'AudioBook':
        return ['Primary', 'AlbumPrimary', 'ParentPrimary', 'ParentBackdrop'];
      default:
        return ['Backdrop', 'ParentBackdrop', 'Thumb', 'ParentThumb', 'Primary', 'Chapter', 'SeriesPrimary'];
    }
  }
  switch (item.Type) {
    case 'Episode':
      return ['Primary', 'SeriesThumb', 'ParentBackdrop', 'SeriesPrimary'];
    case 'Season':
      return landscape
        ? ['Thumb', 'SeriesThumb', 'Backdrop', 'ParentBackdrop', 'Primary', 'SeriesPrimary']
        : ['Primary', 'SeriesPrimary', 'Thumb', 'SeriesThumb', 'ParentBackdrop'];
    case 'Audio':
    case 'AudioBook':
      return ['Primary', 'AlbumPrimary', 'ParentPrimary'];
    case 'MusicAlbum':
      return ['Primary', 'ParentPrimary', 'Backdrop'];
    case 'Movie':
    case 'Video':
    case 'Trailer':
    case 'MusicVideo':
    case 'Series':
    case 'BoxSet':
      return landscape
        ? ['Thumb', 'Backdrop', 'Chapter', 'Primary']
        : ['Primary', 'Thumb', 'Backdrop', 'Chapter'];
    default:
      return landscape
        ? ['Thumb', 'Backdrop', 'Primary', 'ParentThumb', 'ParentBackdrop']
        : ['Primary', 'Thumb', 'Backdrop', 'ParentPrimary'];
  }
}

function findImage(item: BaseItemDto, variant: ImageVariant): ImageCandidate | null {
  for (const source of chainFor(item, variant)) {
    const found = FIND[source](item);
    if (found) {
      const blurhash = item.ImageBlurHashes?.[found.type]?.[found.tag];
      return { source, ...found, ...(blurhash && { blurhash }) };
    }
  }
  return null;
}

const SIZE_STEP = 40;
const MAX_SIZE = 3840;

/** Sizes go up in steps, so that near sizes share one picture of the server's and one of the cache's. */
export function bucketSize(n: number | undefined): number {
  if (!n || !Number.isFinite(n) || n <= 0) return SIZE_STEP;
  return Math.min(MAX_SIZE, Math.ceil(n / SIZE_STEP) * SIZE_STEP);
}

type UrlServer = Pick<ImageServer, 'baseUrl' | 'key'>;

export function buildImageUrl(
  server: UrlServer,
  image: ImageRef & { width?: number; height?: number; quality?: number },
): string {
  const indexed = image.index !== undefined && (image.type === 'Backdrop' || image.type === 'Chapter');
  const path = `/Items/${encodeURIComponent(image.itemId)}/Images/${image.type}${indexed ? `/${image.index}` : ''}`;
  const query = [
    `tag=${encodeURIComponent(image.tag)}`,
    `fillWidth=${bucketSize(image.width)}`,
    ...(image.height === undefined ? [] : [`fillHeight=${bucketSize(image.height)}`]),
    `quality=${image.quality ?? 90}`,
  ];
  return pictureUrl(`${server.baseUrl}${path}?${query.join('&')}`, server.key);
}

function buildTrickplayUrl(
  server: UrlServer,
  sheet: { itemId: string; mediaSourceId: string; width: number; sheet: number },
): string {
  const path = `/Videos/${encodeURIComponent(sheet.itemId)}/Trickplay/${sheet.width}/${sheet.sheet}.jpg`;
  const query = `mediaSourceId=${encodeURIComponent(sheet.mediaSourceId)}`;
  return streamUrl(`${server.baseUrl}${path}?${query}`, server.key);
}

export function buildUserImageUrl(server: UrlServer, userId: string, tag: string, size: number): string {
  const side = bucketSize(size);
  const path = `/Users/${encodeURIComponent(userId)}/Images/Primary`;
  const query = `tag=${encodeURIComponent(tag)}&fillWidth=${side}&fillHeight=${side}&quality=90`;
  return pictureUrl(`${server.baseUrl}${path}?${query}`, server.key);
}

/** The URL without its token, so that pictures outlive a sign-in; under the server's id, so that servers never mix. */
export function imageCacheKey(uri: string, server: ImageServer | null): string | undefined {
  if (!server || !uri.startsWith(`${server.baseUrl}/`)) return undefined;
  const rest = uri
    .slice(server.baseUrl.length)
    .replace(/([?&])ApiKey=[^&]*&?/, '$1')
    .replace(/[?&]$/, '');
  return `${server.serverId || 'jellyfin'}:${rest}`;
}

export function imageSource(uri: string, server: ImageServer | null): { uri: string; cacheKey?: string } {
  const cacheKey = imageCacheKey(uri, server);
  return cacheKey ? { uri, cacheKey } : { uri };
}

/** A sheet of small frames: only its first tile is to be seen. */
type Crop = { columns: number; rows: number };

export type RemoteImage = {
  kind: 'remote';
  source: CandidateSource | 'Trickplay' | 'Download' | 'Outside';
  uri: string;
  blurhash?: string;
  crop?: Crop;
};

export type ResolvedImage = RemoteImage | ({ kind: 'generated' } & GeneratedArt);

const TRICKPLAY_TYPES = new Set<string | undefined>([
  'Movie',
  'Video',
  'Trailer',
  'MusicVideo',
  'Series',
  'BoxSet',
  'Episode',
]);

function findTrickplay(item: BaseItemDto, server: UrlServer): RemoteImage | null {
  if (!item.Id || !item.Trickplay || !TRICKPLAY_TYPES.has(item.Type)) return null;
  for (const [mediaSourceId, sheets] of Object.entries(item.Trickplay)) {
    const widths = Object.keys(sheets ?? {}).map(Number);
    const width = Math.max(0, ...widths.filter(Number.isFinite));
    const info = sheets?.[width];
    if (!info?.ThumbnailCount) continue;
    return {
      kind: 'remote',
      source: 'Trickplay',
      uri: buildTrickplayUrl(server, { itemId: item.Id, mediaSourceId, width, sheet: 0 }),
      crop: { columns: info.TileWidth || 1, rows: info.TileHeight || 1 },
    };
  }
  return null;
}

export function generatedImage(item: BaseItemDto): ResolvedImage {
  const title = (item.Type === 'Episode' && item.SeriesName) || item.Name;
  return { kind: 'generated', ...generatedArt(title, item.Type, item.CollectionType, item.Id) };
}

/** Other schemes could read files of this device. */
export const isWebPicture = (uri: string | null | undefined): uri is string => !!uri && /^https?:/i.test(uri);

function outsidePicture(item: OutsideItem, variant: ImageVariant): ResolvedImage {
  const { poster, backdrop } = item.pictures;
  const uri = (variant === 'backdrop' ? [backdrop, poster] : [poster, backdrop]).find(isWebPicture);
  return uri ? { kind: 'remote', source: 'Outside', uri } : generatedImage(item);
}

/** The picture for an item; `size` is in device pixels. */
export function resolveImage(
  item: BaseItemDto,
  variant: ImageVariant,
  size: { width: number; height: number },
  server: ImageServer | null,
): ResolvedImage {
  if ('pictures' in item) return outsidePicture(item as OutsideItem, variant);
  if (!server) return generatedImage(item);
  const found = findImage(item, variant);
  if (!found) return findTrickplay(item, server) ?? generatedImage(item);
  const { source, blurhash } = found;
  return {
    kind: 'remote',
    source,
    uri: buildImageUrl(server, { ...found, ...size }),
    ...(blurhash && { blurhash }),
  };
}

/** For the system's notice of what plays: other apps can read it, and the server gives item pictures without a token. */
export function pictureForOthers(
  item: BaseItemDto,
  variant: ImageVariant,
  size: { width: number; height: number },
  server: Omit<ImageServer, 'key'> | null,
): string | null {
  const image = resolveImage(item, variant, size, server && { ...server, key: null });
  return image.kind === 'remote' && !image.crop ? image.uri : null;
}
