import { useState } from 'react';
import { View } from 'react-native';
import { RowHeader } from '@/browse/rowHeader';
import { SeasonPicker } from '@/details/seasonPicker';
import { Block } from '@/details/sections';
import { useEnsureTitle, useVodInfo, useVodLists, useVodTitle, vod } from '@/iptv/vod/hooks';
import { playedFractionOf, positionOf, resumeAt, seriesTarget } from '@/iptv/vod/lists';
import type { VodEpisode, VodInfo, VodTitle } from '@/iptv/vod/records';
import type { VodEntry } from '@/iptv/vod/store';
import { spacing } from '@/theme/tokens';
import { playEpisode } from '../playing';
import { startOver, useFavouriteAction, VodDetail } from './detail';
import { VodEpisodeRow } from './episodeRow';
import { MissingTitle } from './missingTitle';
import { NoProvider } from './pageParts';
import { useVodProvider } from './provider';

export function SeriesDetailScreen({ id, providerId }: { id: string; providerId?: string }) {
  const provider = useVodProvider(providerId);
  return provider ? <Series id={id} providerId={provider.id} /> : <NoProvider kind="series" />;
}

function Series({ id, providerId }: { id: string; providerId: string }) {
  const listed = useVodTitle(providerId, 'series', id);
  const details = useVodInfo(providerId, 'series', id);
  const listStatus = useEnsureTitle(providerId, 'series', !listed);
  const name = listed?.name ?? details.data?.name;
  if (name) {
    const series = { categoryId: '', ...listed, id, name, poster: listed?.poster ?? details.data?.poster };
    return <SeriesPage providerId={providerId} series={series} details={details} />;
  }
  const isSettled = listStatus === 'ready' || listStatus === 'error';
  const problem = () => {
    if (!isSettled) return null;
    if (details.status === 'error') return details.error ?? 'This series did not load.';
    if (details.status !== 'ready') return null;
    return listStatus === 'error'
      ? 'This series did not load.'
      : "This series is not in the provider's list any more.";
  };
  return (
    <MissingTitle
      kind="series"
      problem={problem()}
      onRetry={() => void vod.reloadInfo(providerId, 'series', id)}
    />
  );
}

type SeriesPageProps = { providerId: string; series: VodTitle; details: VodEntry<VodInfo | null> };

function SeriesPage({ providerId, series, details }: SeriesPageProps) {
  const lists = useVodLists(providerId);
  const favourite = useFavouriteAction(providerId, 'series', series);
  const [picked, setPicked] = useState<number>();
  const seasons = details.data?.seasons ?? [];
  const target = seriesTarget(seasons, lists);
  const wanted = picked ?? target?.episode.season;
  const season = seasons.find(({ number }) => number === wanted) ?? seasons[0];
  const play = (episode: VodEpisode, from: number) => playEpisode(providerId, series, seasons, episode, from);
  return (
    <VodDetail
      kind="series"
      title={series}
      details={details}
      failure="The seasons did not load."
      note={
        details.data && !seasons.length ? 'This series has no episodes at the provider yet.' : details.error
      }
      primary={
        target && {
          label: target.label,
          progress: playedFractionOf(positionOf(lists, 'episode', target.episode.id)),
          onPress: () => play(target.episode, target.start),
        }
      }
      actions={[
        ...(target && target.start > 0 ? [startOver(() => play(target.episode, 0))] : []),
        favourite,
        {
          icon: 'arrow.clockwise',
          label: 'Reload',
          onPress: () => void vod.reloadInfo(providerId, 'series', series.id),
        },
      ]}
      beforeRows={
        season && (
          <Block>
            {seasons.length > 1 ? (
              <View style={{ marginBottom: spacing.md }}>
                <SeasonPicker
                  seasons={seasons.map(({ number, name }) => ({ id: String(number), name }))}
                  current={String(season.number)}
                  onPick={(number) => setPicked(Number(number))}
                />
              </View>
            ) : (
              <RowHeader title={season.name} />
            )}
          </Block>
        )
      }
      rows={season?.episodes}
      rowKey={({ id }) => id}
      renderRow={(episode) => (
        <VodEpisodeRow
          episode={episode}
          poster={series.poster}
          saved={positionOf(lists, 'episode', episode.id)}
          isNext={episode.id === target?.episode.id}
          onPress={() => play(episode, resumeAt(lists, 'episode', episode.id))}
        />
      )}
    />
  );
}
