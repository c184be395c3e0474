import { playMergedRequest, playRequest } from '@/iptv/liveRequests';
import type { ProviderChannel } from '@/iptv/merged';
import type { IptvChannel } from '@/iptv/records';
import { playOrder } from '@/iptv/vod/lists';
import { episodeRequest, filmRequest } from '@/iptv/vod/playing';
import type { VodEpisode, VodInfo, VodSeason, VodTitle } from '@/iptv/vod/records';
import { player } from '@/playback/player';

/** Plays a channel. The list is what the user zaps through. */
export const playChannel = (
  providerId: string,
  channels: readonly IptvChannel[],
  channel: IptvChannel,
): void => player.playLive(playRequest(providerId, channels, channel));

/** The same with channels of several providers. */
export const playMerged = (channels: readonly ProviderChannel[], chosen: ProviderChannel): void =>
  player.playLive(playMergedRequest(channels, chosen));

export const playFilm = (providerId: string, film: VodTitle, info: VodInfo | null, start: number): void =>
  player.playVod(filmRequest(providerId, film, info, start));

/** The player goes on through all seasons, the specials last. */
export const playEpisode = (
  providerId: string,
  series: VodTitle,
  seasons: readonly VodSeason[],
  episode: VodEpisode,
  start: number,
): void => player.playVod(episodeRequest(providerId, series, playOrder(seasons), episode, start));
