import { EpisodeContent } from '@/browse/episodeRow';
import { ListRow } from '@/browse/listRow';
import { PlainArt } from '@/browse/plainArt';
import { playedFractionOf } from '@/iptv/vod/lists';
import type { VodEpisode, VodPosition } from '@/iptv/vod/records';
import { isTV } from '@/theme/flags';
import { episodeLine } from './texts';

type VodEpisodeRowProps = {
  episode: VodEpisode;
  /** Of the show, for episodes without a picture of their own. */
  poster: string | undefined;
  saved: VodPosition | null;
  /** The play button of the page plays it. */
  isNext?: boolean;
  onPress(): void;
};

export function VodEpisodeRow({ episode, poster, saved, isNext = false, onPress }: VodEpisodeRowProps) {
  const { id, title, still, plot } = episode;
  const facts = episodeLine(episode);
  const fraction = playedFractionOf(saved);
  const isSeen = !!saved?.finished;
  return (
    <ListRow
      label={[
        title,
        facts,
        isSeen && 'watched',
        fraction !== null && `${Math.round(fraction * 100)} percent watched`,
      ]}
      onPress={onPress}
    >
      <EpisodeContent
        picture={(place) => (
          <PlainArt uri={still ?? poster} name={title} id={id} kind="episode" showTitle={false} {...place} />
        )}
        fraction={fraction}
        seen={isSeen}
        facts={facts}
        isNext={isNext}
        title={title}
        overview={plot}
        overviewLines={isTV ? 1 : 2}
      />
    </ListRow>
  );
}
