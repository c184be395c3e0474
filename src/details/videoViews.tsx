import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { openItemMenu } from '@/actions/itemMenu';
import { useNextUp } from '@/api/homeHooks';
import { useEpisodes, useSeasons } from '@/api/hooks';
import { EpisodeRow } from '@/browse/episodeRow';
import { ItemRow } from '@/browse/itemRow';
import { RowHeader } from '@/browse/rowHeader';
import { useOpenItem } from '@/navigation/openItem';
import { isTV } from '@/theme/flags';
import { counted, episodeLabel, joined } from '@/ui/format';
import { LoadingState } from '@/ui/skeletons';
import { ErrorState } from '@/ui/states';
import { episodeFacts, filmFacts, seriesFacts } from './facts';
import { DetailScaffold } from './scaffold';
import { playLabelOf } from './seasons';
import { Block, CastAndSimilar, FailedBlock, SectionMessage, WholePicture } from './sections';
import { useTrailerAction } from './trailers';
import { TvSeasonEpisodes } from './tvSeasonEpisodes';

export type DetailViewProps = {
  item: BaseItemDto;
  /** Loads the item itself again. */
  onRefresh(): Promise<unknown>;
};

/** A film, and anything that has no page of its own. */
export function MovieDetail({ item, onRefresh }: DetailViewProps) {
  const trailer = useTrailerAction(item);
  const isPhoto = item.MediaType === 'Photo';
  return (
    <DetailScaffold
      item={item}
      meta={filmFacts(item)}
      playable={!isPhoto && item.MediaType !== 'Book'}
      extraActions={trailer.actions}
      footer={isPhoto ? <WholePicture item={item} /> : <CastAndSimilar item={item} />}
      sheets={trailer.sheet}
      onRefresh={onRefresh}
    />
  );
}

export function SeriesDetail({ item, onRefresh }: DetailViewProps) {
  const seasons = useSeasons(item.Id);
  const nextUp = useNextUp(item.Id);
  const trailer = useTrailerAction(item);
  const next = nextUp.data?.[0];
  const rows = isTV ? (
    <TvSeasonEpisodes
      series={item}
      seasons={seasons.data}
      seasonsError={seasons.error}
      onRetry={seasons.refetch}
      next={nextUp.isLoading ? null : next}
    />
  ) : (
    <>
      <ItemRow
        title="Next up"
        shape="thumb"
        items={next && [next]}
        isLoading={nextUp.isLoading}
        tileTitle={({ Name }) => Name}
        tileSubtitle={episodeLabel}
      />
      {seasons.error && !seasons.data ? (
        <FailedBlock title="Seasons" error={seasons.error} onRetry={seasons.refetch} />
      ) : (
        <ItemRow
          title="Seasons"
          shape="poster"
          items={seasons.data}
          isLoading={seasons.isLoading}
          hideWhenEmpty={false}
          tileTitle={({ Name }) => Name}
          tileSubtitle={({ ChildCount }) => (ChildCount ? counted(ChildCount, 'episode') : null)}
        />
      )}
    </>
  );
  return (
    <DetailScaffold
      item={item}
      meta={seriesFacts(item, seasons.data)}
      playable
      playLabel={playLabelOf(next)}
      extraActions={trailer.actions}
      footer={
        <>
          {rows}
          <CastAndSimilar item={item} />
        </>
      }
      sheets={trailer.sheet}
      onRefresh={onRefresh}
    />
  );
}

export function SeasonDetail({ item, onRefresh }: DetailViewProps) {
  const openItem = useOpenItem();
  const episodes = useEpisodes(item.SeriesId ?? item.ParentId ?? undefined, item.Id);
  const list = episodes.data;
  return (
    <DetailScaffold
      item={item}
      eyebrow={item.SeriesName}
      meta={[item.ProductionYear?.toString(), list && counted(list.length, 'episode')]}
      playable
      onRefresh={() => Promise.all([onRefresh(), episodes.refetch()])}
      beforeRows={
        <Block>
          <RowHeader title="Episodes" />
          {episodes.isLoading && <LoadingState rows={4} />}
          {episodes.error && !list && (
            <ErrorState compact error={episodes.error} onRetry={() => void episodes.refetch()} />
          )}
          {list?.length === 0 && <SectionMessage text="No episodes in this season." />}
        </Block>
      }
      rows={list}
      rowKey={({ Id }, index) => Id ?? String(index)}
      renderRow={(episode) => (
        <EpisodeRow item={episode} onPress={openItem} onLongPress={isTV ? undefined : openItemMenu} />
      )}
    />
  );
}

export function EpisodeDetail({ item, onRefresh }: DetailViewProps) {
  const episodes = useEpisodes(item.SeriesId ?? undefined, item.SeasonId ?? undefined);
  const others = episodes.data?.filter(({ Id }) => Id !== item.Id);
  const place = episodes.data?.findIndex(({ Id }) => Id === item.Id) ?? 0;
  return (
    <DetailScaffold
      item={item}
      eyebrow={joined(item.SeriesName, episodeLabel(item))}
      meta={episodeFacts(item)}
      playable
      footer={
        <>
          <ItemRow
            title={item.SeasonName || 'More episodes'}
            shape="thumb"
            items={others}
            // The one that follows, or the last.
            startAt={Math.max(0, Math.min(place, (others?.length ?? 0) - 1))}
            isLoading={episodes.isLoading}
            tileTitle={({ Name }) => Name}
            tileSubtitle={episodeLabel}
          />
          <CastAndSimilar item={item} similar={false} />
        </>
      }
      onRefresh={onRefresh}
    />
  );
}
