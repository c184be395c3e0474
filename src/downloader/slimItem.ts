import type { BaseItemDto, MediaStream } from '@jellyfin/sdk/lib/generated-client/models';
import { keptOf } from '@/downloads/userData';

// The copy of an item that a download keeps: with thousands of songs, each field counts.

const AS_THEY_ARE: (keyof BaseItemDto)[] = [
  'Id',
  'ServerId',
  'Name',
  'OriginalTitle',
  'Type',
  'MediaType',
  'IsFolder',
  'Overview',
  'RunTimeTicks',
  'HasLyrics',
  'ProductionYear',
  'PremiereDate',
  'OfficialRating',
  'CommunityRating',
  'Genres',
  'IndexNumber',
  'ParentIndexNumber',
  'ParentId',
  'SeriesId',
  'SeriesName',
  'SeasonId',
  'SeasonName',
  'Album',
  'AlbumId',
  'AlbumArtist',
  'AlbumArtists',
  'Artists',
  'ArtistItems',
  'Container',
  'PartCount',
  'ImageTags',
  'BackdropImageTags',
  'ImageBlurHashes',
  'AlbumPrimaryImageTag',
  'SeriesPrimaryImageTag',
  'ParentBackdropItemId',
  'ParentBackdropImageTags',
  'ParentThumbItemId',
  'ParentThumbImageTag',
  'PrimaryImageAspectRatio',
  'ChildCount',
  'Chapters',
  'MediaStreams',
  'MediaSources',
  'UserData',
  // By these a server that was set up anew finds its items again.
  'ProviderIds',
  'Path',
  'Trickplay',
];

const OF_STREAMS: (keyof MediaStream)[] = [
  'Type',
  'Index',
  'Codec',
  'Language',
  'DisplayTitle',
  'Title',
  'IsDefault',
  'IsForced',
  'IsTextSubtitleStream',
  'Height',
  'Width',
  'BitRate',
  'BitDepth',
  'SampleRate',
  'Channels',
  'VideoRangeType',
];

/** Only what is there, in the given order. */
function pick<T extends object>(from: T, fields: readonly (keyof T)[]): T {
  return Object.fromEntries(
    fields.flatMap((field) => (from[field] == null ? [] : [[field, from[field]]])),
  ) as T;
}

export function slimForDownload(item: BaseItemDto): BaseItemDto {
  const source = item.MediaSources?.[0];
  const streams = (source?.MediaStreams ?? item.MediaStreams ?? []).map((it) => pick(it, OF_STREAMS));
  const { UserData } = item;
  const copy: BaseItemDto = {
    ...item,
    IsFolder: item.IsFolder || undefined,
    Genres: item.Genres?.slice(0, 5),
    AlbumArtists: item.AlbumArtists?.slice(0, 3),
    Artists: item.Artists?.slice(0, 5),
    ArtistItems: item.ArtistItems?.slice(0, 3),
    Container: item.Container ?? source?.Container,
    BackdropImageTags: item.BackdropImageTags?.slice(0, 1),
    ParentBackdropImageTags: item.ParentBackdropImageTags?.slice(0, 1),
    Chapters: item.Chapters?.map((it) => pick(it, ['Name', 'StartPositionTicks'])),
    MediaStreams: streams,
    MediaSources: source && [
      {
        ...pick(source, [
          'Id',
          'Container',
          'Bitrate',
          'Size',
          'DefaultAudioStreamIndex',
          'DefaultSubtitleStreamIndex',
        ]),
        MediaStreams: streams,
      },
    ],
    UserData: UserData && {
      ...pick(UserData, [...keptOf(item), 'PlayedPercentage']),
      Key: UserData.Key ?? '',
      ItemId: UserData.ItemId ?? '',
    },
  };
  return pick(copy, AS_THEY_ARE);
}
