import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useState } from 'react';
import { View } from 'react-native';
import { useEpisodes } from '@/api/hooks';
import { ItemRow } from '@/browse/itemRow';
import { useOpenItem } from '@/navigation/openItem';
import { player } from '@/playback/player';
import { useLayout } from '@/theme/layout';
import { isTvModern } from '@/theme/tvLook';
import { formatDuration } from '@/ui/format';
import { SeasonPicker } from './seasonPicker';
import { firstSeason } from './seasons';
import { FailedBlock } from './sections';

type TvSeasonEpisodesProps = {
  series: BaseItemDto;
  seasons?: readonly BaseItemDto[];
  seasonsError: unknown;
  onRetry(): unknown;
  /** The episode that comes next; null while that isn't known yet. */
  next: BaseItemDto | null | undefined;
};

/** A show's episodes on a TV, one season at a time. */
export function TvSeasonEpisodes({ series, seasons, seasonsError, onRetry, next }: TvSeasonEpisodesProps) {
  const { sectionGap } = useLayout();
  const openItem = useOpenItem();
  const [picked, setPicked] = useState<string>();
  const first = next !== null && seasons ? firstSeason(seasons) : undefined;
  const currentId = picked ?? next?.SeasonId ?? first?.Id;
  const episodes = useEpisodes(series.Id, currentId ?? undefined);

  if (seasonsError && !seasons)
    return <FailedBlock title="Episodes" error={seasonsError} onRetry={onRetry} />;
  if (seasons?.length === 0) return null;
  const several = !!seasons && seasons.length > 1;
  const current = seasons?.find(({ Id }) => Id === currentId);
  return (
    <View style={{ marginTop: several || !isTvModern ? sectionGap : 0 }}>
      {several && (
        <SeasonPicker
          seasons={seasons.map(({ Id, Name }) => ({ id: Id ?? '', name: Name || 'Season' }))}
          current={currentId}
          onPick={setPicked}
        />
      )}
      <ItemRow
        key={currentId}
        title={several ? 'Episodes' : (current?.Name ?? 'Episodes')}
        shape="thumb"
        items={next === null ? undefined : episodes.data}
        startAt={Math.max(0, episodes.data?.findIndex(({ Id }) => Id === next?.Id) ?? 0)}
        isLoading={episodes.isLoading || !currentId}
        error={episodes.error}
        onRetry={() => void episodes.refetch()}
        hideWhenEmpty={false}
        tileTitle={({ IndexNumber, Name }) => (IndexNumber == null ? Name : `${IndexNumber}. ${Name ?? ''}`)}
        tileSubtitle={({ RunTimeTicks }) => formatDuration(RunTimeTicks)}
        onPress={(episode) => player.play({ item: episode })}
        onLongPress={openItem}
      />
    </View>
  );
}
