import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { isObject } from '@/basics/guards';

/** What a queue keeps of a song: all that its screens show and its stream needs, and nothing more. */
export type SlimItem = BaseItemDto & { Id: string };

const firstOf = <T>(list: T[] | null | undefined, count: number): T[] | undefined =>
  list?.slice(0, count) ?? undefined;

/** Fields that are missing stay missing, so that a stored queue stays small. */
export function slimItem(item: BaseItemDto): SlimItem {
  const source = item.MediaSources?.[0];
  const primary = item.ImageTags?.Primary;
  const blurHash = primary && item.ImageBlurHashes?.Primary?.[primary];
  const youtube = Object.entries(item.ProviderIds ?? {}).find(
    ([name, id]) => name.toLowerCase() === 'youtube' && typeof id === 'string' && id,
  );
  const streams = source?.MediaStreams ?? item.MediaStreams ?? [];
  return {
    Id: item.Id ?? '',
    ServerId: item.ServerId,
    Name: item.Name,
    Type: item.Type,
    MediaType: item.MediaType,
    RunTimeTicks: item.RunTimeTicks,
    HasLyrics: streams.some(({ Type }) => Type === 'Lyric') || item.HasLyrics,
    IndexNumber: item.IndexNumber,
    ParentIndexNumber: item.ParentIndexNumber,
    ParentId: item.ParentId,
    Album: item.Album,
    AlbumId: item.AlbumId,
    AlbumArtist: item.AlbumArtist,
    AlbumArtists: firstOf(item.AlbumArtists, 3),
    Artists: firstOf(item.Artists, 5),
    ArtistItems: firstOf(item.ArtistItems, 3),
    Genres: firstOf(item.Genres, 5),
    ProductionYear: item.ProductionYear,
    Container: item.Container ?? source?.Container,
    ImageTags: primary ? { Primary: primary } : undefined,
    ImageBlurHashes: blurHash ? { Primary: { [primary]: blurHash } } : undefined,
    AlbumPrimaryImageTag: item.AlbumPrimaryImageTag,
    ProviderIds: youtube && Object.fromEntries([youtube]),
    ParentBackdropItemId: item.ParentBackdropItemId,
    ParentBackdropImageTags: firstOf(item.ParentBackdropImageTags, 1),
    Chapters: item.Chapters?.map(({ Name, StartPositionTicks }) => ({ Name, StartPositionTicks })),
    MediaSources: source && [
      {
        Id: source.Id,
        Container: source.Container,
        Bitrate: source.Bitrate,
        MediaStreams: firstOf(
          source.MediaStreams?.filter(({ Type }) => Type === 'Audio'),
          1,
        )?.map(({ Type, Codec, BitRate, BitDepth, SampleRate, Channels }) => ({
          Type,
          Codec,
          BitRate,
          BitDepth,
          SampleRate,
          Channels,
        })),
      },
    ],
    UserData: item.UserData && {
      IsFavorite: item.UserData.IsFavorite,
      Played: item.UserData.Played,
      PlaybackPositionTicks: item.UserData.PlaybackPositionTicks,
      PlayCount: item.UserData.PlayCount,
      Key: item.UserData.Key || '',
      ItemId: item.UserData.ItemId || '',
    },
  };
}

/** "Artist, Other Artist", else the album's artist. */
export const artistLine = ({ Artists, AlbumArtist }: BaseItemDto): string | null =>
  Artists?.filter(Boolean).join(', ') || AlbumArtist || null;

export const isAudioItemLike = (value: unknown): value is SlimItem =>
  isObject(value) && typeof value.Id === 'string';
