import type {
  BaseItemDto,
  BaseItemPerson,
  ImageType,
  NameGuidPair,
} from '@jellyfin/sdk/lib/generated-client/models';
import { blurhashOf } from '../art/blurhash';
import { aspectOf } from '../art/look';
import { mayDelete } from './access';
import { dateText, md5 } from './ids';
import type { Library } from './library';
import { extensionOf, mediaSourceDto, mediaStreams, versionsOf } from './mediaSource';
import type { Item, User } from './model';
import type { Query } from './request';
import type { ServerState } from './state';
import { trickplayOf } from './trickplay';
import { userDataDto } from './userData';
import { withUsualTracks } from './usualTracks';

/** What a list was asked to carry. `fields` is null when everything is wanted. */
export type Wanted = {
  fields: ReadonlySet<string> | null;
  images: boolean;
  imageTypes: ReadonlySet<string> | null;
  imageLimit: number;
  userData: boolean;
};

export const EVERYTHING: Wanted = {
  fields: null,
  images: true,
  imageTypes: null,
  imageLimit: 99,
  userData: true,
};

export const wantedOf = (query: Query): Wanted => {
  const types = query.list('enableImageTypes');
  return {
    fields: new Set(query.list('fields').map((field) => field.toLowerCase())),
    images: query.flag('enableImages') ?? true,
    imageTypes: types.length ? new Set(types.map((type) => type.toLowerCase())) : null,
    imageLimit: query.number('imageTypeLimit') ?? 99,
    userData: query.flag('enableUserData') ?? true,
  };
};

const imageTag = (item: Item, type: ImageType) => md5(`${item.art?.seed} ${item.id} ${type}`);
const hasImage = (item: Item | undefined, type: ImageType) => item?.art?.has.includes(type) ?? false;

const pairs = (
  state: ServerState,
  kind: 'Genre' | 'MusicGenre' | 'MusicArtist' | 'Studio',
  names: readonly string[],
): NameGuidPair[] =>
  names.map((name) => ({ Name: name, Id: state.library.named(kind, name)?.id ?? md5(`${kind} ${name}`) }));

const isMusic = (item: Item) =>
  item.type === 'MusicAlbum' || item.type === 'Audio' || item.type === 'AudioBook';

export const itemDto = (state: ServerState, user: User, item: Item, wanted: Wanted): BaseItemDto => {
  const { library } = state;
  const asked = (field: string) => !wanted.fields || wanted.fields.has(field.toLowerCase());
  const dto: BaseItemDto = {
    Name: item.name,
    ServerId: state.id,
    Id: item.id,
    Type: item.collectionType === 'playlists' ? 'UserView' : item.type,
    // Real servers write this one even when it holds nothing.
    ChannelId: null,
    MediaType: item.mediaType,
    LocationType: item.missing ? 'Virtual' : 'FileSystem',
    IsFolder:
      item.folder || albumsOf(library, item).length > 0 ? true : NAMED.has(item.type) ? undefined : false,
    PremiereDate: item.premiere === undefined ? undefined : dateText(item.premiere),
    EndDate: item.ended === undefined ? undefined : dateText(item.ended),
    ProductionYear: item.year,
    OfficialRating: item.rated,
    CommunityRating: item.score || undefined,
    CriticRating: item.criticScore,
    RunTimeTicks: item.runTicks ?? (lengthOf(albumsOf(library, item)) || undefined),
    IndexNumber: item.index,
    ParentIndexNumber: item.parentIndex,
    CollectionType: item.collectionType,
    ExtraType: item.extra,
  };

  const series = library.get(item.seriesId);
  const season = library.get(item.seasonId);
  const album = library.get(item.albumId);
  const file = item.files?.[0];
  if (file?.video) {
    dto.Container = file.container;
    dto.VideoType = 'VideoFile';
    dto.AspectRatio = '16:9';
    dto.HasSubtitles = file.subtitles.length > 0 || undefined;
    dto.PartCount = item.partIds ? 1 + item.partIds.length : undefined;
    if (asked('Width')) dto.Width = file.video.width;
    if (asked('Height')) dto.Height = file.video.height;
  }
  if (item.type === 'Series') {
    dto.Status = item.status;
    dto.AirDays = item.airDays;
  }
  if (series) {
    dto.SeriesName = series.name;
    dto.SeriesId = series.id;
    dto.SeasonId = season?.id;
    dto.SeasonName = season?.name;
  }
  if (isMusic(item)) {
    dto.Artists = item.artists;
    dto.ArtistItems = pairs(state, 'MusicArtist', item.artists ?? []);
    dto.AlbumArtist = item.albumArtist;
    dto.AlbumArtists = item.albumArtist ? pairs(state, 'MusicArtist', [item.albumArtist]) : [];
    if (item.type !== 'MusicAlbum') {
      if (item.type === 'Audio') dto.Container = file?.container;
      dto.Album = album?.name ?? item.album;
      dto.AlbumId = album?.id;
      dto.HasLyrics = item.lyrics !== undefined;
    }
  }

  addImages(
    dto,
    item,
    { series, season, album, owner: library.get(item.ownerId) },
    wanted,
    asked('PrimaryImageAspectRatio'),
  );

  if (asked('Overview')) dto.Overview = item.overview;
  if (asked('Genres') && !NAMED.has(item.type)) {
    dto.Genres = item.genres ?? [];
    dto.GenreItems = pairs(
      state,
      isMusic(item) && item.type !== 'AudioBook' ? 'MusicGenre' : 'Genre',
      dto.Genres,
    );
  }
  if (asked('DateCreated')) dto.DateCreated = dateText(item.added);
  if (asked('ParentId')) dto.ParentId = item.parentId;
  if (asked('SortName')) dto.SortName = item.sortName;
  if (asked('Path')) dto.Path = pathOf(state, item);
  if (asked('Tags')) dto.Tags = item.tags ?? [];
  if (asked('Taglines')) dto.Taglines = item.taglines ?? [];
  if (asked('OriginalTitle')) dto.OriginalTitle = item.originalTitle;
  if (asked('ProviderIds')) dto.ProviderIds = item.providers ?? {};
  if (asked('CanDelete')) dto.CanDelete = mayDelete(user, item);
  if (asked('CanDownload'))
    dto.CanDownload = file !== undefined && user.policy.EnableContentDownloading === true;
  if (asked('Studios')) dto.Studios = pairs(state, 'Studio', item.studios ?? []);
  if (asked('People'))
    dto.People = (item.credits ?? []).map((credit) => personDto(library.get(credit.id), credit));
  if (asked('RemoteTrailers'))
    dto.RemoteTrailers =
      item.remoteTrailers?.map((trailer) => ({ Name: trailer.name, Url: trailer.url })) ?? [];
  if (asked('LocalTrailerCount') && !item.extra) dto.LocalTrailerCount = item.trailerIds?.length ?? 0;
  if (asked('SpecialFeatureCount') && !item.extra) dto.SpecialFeatureCount = item.featureIds?.length ?? 0;
  if (item.files) {
    if (asked('MediaSources'))
      dto.MediaSources = versionsOf(item).map((one) => ({
        ...withUsualTracks(state, user, item, mediaSourceDto(state, item, one)),
        // Here, unlike in the plan for a device, a format has one name.
        Container: extensionOf(one, item.type),
      }));
    if (asked('MediaStreams')) dto.MediaStreams = file && mediaStreams(file);
    // Of books and songs the server keeps none, whatever their files hold.
    if (file?.video && asked('Chapters'))
      dto.Chapters = (item.chapters ?? []).map((chapter, at) => ({
        StartPositionTicks: chapter.start,
        Name: chapter.name,
        ImageTag: md5(`${item.id} chapter ${at}`),
        ImagePath: `/config/chapters/${item.id}/${at}.jpg`,
        ImageDateModified: dateText(item.added),
      }));
    if (file?.video && asked('Trickplay')) dto.Trickplay = trickplayOf(item);
  }
  if (item.folder && (asked('ChildCount') || (item.type === 'Playlist' && item.entries?.length)))
    dto.ChildCount = childCount(state, item);
  if (item.folder && asked('RecursiveItemCount')) dto.RecursiveItemCount = library.playable(item).length;
  if (wanted.userData && !NO_USER_DATA.has(item.type))
    dto.UserData = userDataDto(state.userData, library, user, item, asked('RecursiveItemCount'));
  return dto;
};

/** An artist's folder holds his albums, and is as long as they are. */
const albumsOf = (library: Library, { type, name }: Item) =>
  type === 'MusicArtist' ? library.ofKind('MusicAlbum').filter((album) => album.albumArtist === name) : [];
const lengthOf = (items: readonly Item[]) => items.reduce((sum, { runTicks = 0 }) => sum + runTicks, 0);

const NAMED: ReadonlySet<string> = new Set(['Person', 'Genre', 'MusicGenre', 'Studio', 'MusicArtist']);
const NO_USER_DATA: ReadonlySet<string> = new Set(['Genre', 'MusicGenre', 'Studio']);

const childCount = (state: ServerState, item: Item): number | undefined => {
  if (item.type === 'MusicArtist') return albumsOf(state.library, item).length || undefined;
  // Views answer with a number that means nothing; it only has to look like one.
  if (item.type === 'CollectionFolder') return 1 + (state.now() % 9);
  return state.library.children(item.id).length;
};

const pathOf = (state: ServerState, item: Item): string => {
  const parent = state.library.get(item.parentId);
  const file = item.files?.[0];
  const name = item.type === 'Movie' && item.year ? `${item.name} (${item.year})` : item.name;
  return `${parent ? pathOf(state, parent) : '/media'}/${name}${file ? `.${extensionOf(file, item.type)}` : ''}`;
};

const personDto = (
  person: Item | undefined,
  credit: NonNullable<Item['credits']>[number],
): BaseItemPerson => {
  const tag = person && hasImage(person, 'Primary') ? imageTag(person, 'Primary') : undefined;
  return {
    Name: credit.name,
    Id: credit.id,
    Role: credit.role,
    Type: credit.kind,
    PrimaryImageTag: tag,
    ImageBlurHashes:
      tag && person?.art ? { Primary: { [tag]: blurhashOf(person.art, 'Primary') } } : undefined,
  };
};

type Above = { series?: Item; season?: Item; album?: Item; owner?: Item };

const addImages = (dto: BaseItemDto, item: Item, above: Above, wanted: Wanted, askedAspect: boolean) => {
  const show = (type: ImageType) =>
    wanted.images && (!wanted.imageTypes || wanted.imageTypes.has(type.toLowerCase()));
  const hashes: Record<string, Record<string, string>> = {};
  const tagOf = (owner: Item, type: ImageType): string => {
    const tag = imageTag(owner, type);
    if (owner.art) hashes[type] = { ...hashes[type], [tag]: blurhashOf(owner.art, type) };
    return tag;
  };

  if (wanted.images) {
    dto.ImageTags = {};
    dto.BackdropImageTags = [];
  }
  for (const type of item.art?.has ?? []) {
    if (!show(type)) continue;
    if (type === 'Backdrop') dto.BackdropImageTags = wanted.imageLimit > 0 ? [tagOf(item, type)] : [];
    else dto.ImageTags = { ...dto.ImageTags, [type]: tagOf(item, type) };
  }

  const { series, album } = above;
  const parent = series ?? album ?? above.owner;
  if (series && series !== item && hasImage(series, 'Primary') && show('Primary'))
    dto.SeriesPrimaryImageTag = tagOf(series, 'Primary');
  if (item.type === 'Audio' && album && hasImage(album, 'Primary') && show('Primary'))
    dto.AlbumPrimaryImageTag = tagOf(album, 'Primary');
  if (parent && parent !== item) {
    if (show('Thumb') && hasImage(parent, 'Thumb') && !hasImage(item, 'Thumb')) {
      dto.ParentThumbItemId = parent.id;
      dto.ParentThumbImageTag = tagOf(parent, 'Thumb');
    }
    if (show('Backdrop') && hasImage(parent, 'Backdrop') && !hasImage(item, 'Backdrop')) {
      dto.ParentBackdropItemId = parent.id;
      dto.ParentBackdropImageTags = [tagOf(parent, 'Backdrop')];
    }
    if (show('Logo') && hasImage(parent, 'Logo') && !hasImage(item, 'Logo')) {
      dto.ParentLogoItemId = parent.id;
      dto.ParentLogoImageTag = tagOf(parent, 'Logo');
    }
  }
  dto.ImageBlurHashes = hashes;

  // An episode or season without a picture of its own reports the shape of the series' poster.
  const borrowed =
    (item.type === 'Episode' || item.type === 'Season') &&
    !dto.ImageTags?.Primary &&
    hasImage(series, 'Primary');
  if (borrowed && series?.art) dto.PrimaryImageAspectRatio = aspectOf(series.art.style, 'Primary');
  else if (askedAspect && item.art && hasImage(item, 'Primary'))
    dto.PrimaryImageAspectRatio = aspectOf(item.art.style, 'Primary');
};
