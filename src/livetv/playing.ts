import { playMergedRequest, playRequest } from '@/iptv/liveRequests';
import type { ProviderChannel } from '@/iptv/merged';
import type { IptvChannel } from '@/iptv/records';
import { playOrder } from '@/iptv/vod/lists';
import { episodeRequest, filmRequest } from '@/iptv/vod/playing';
import type { VodEpisode, VodInfo, VodSeason, VodTitle } from '@/iptv/vod/records';
import { usePlayer } from '@/playback/player';

/** Plays a channel. The list is what the user zaps through. */
export function usePlayChannel() {
  const { playLive } = usePlayer();
  return (providerId: string, channels: readonly IptvChannel[], channel: IptvChannel): void =>
    playLive(playRequest(providerId, channels, channel));
}

/** The same with channels of several providers. */
export function usePlayMerged() {
  const { playLive } = usePlayer();
  return (channels: readonly ProviderChannel[], chosen: ProviderChannel): void =>
    playLive(playMergedRequest(channels, chosen));
}

export function useVodPlayer() {
  const { playVod } = usePlayer();
  return {
    playFilm: (providerId: string, film: VodTitle, info: VodInfo | null, start: number): void =>
      playVod(filmRequest(providerId, film, info, start)),
    /** The player goes on through all seasons, the specials last. */
    playEpisode: (
      providerId: string,
      series: VodTitle,
      seasons: readonly VodSeason[],
      episode: VodEpisode,
      start: number,
    ): void => playVod(episodeRequest(providerId, series, playOrder(seasons), episode, start)),
  };
}
