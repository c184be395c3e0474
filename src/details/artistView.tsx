import { openItemMenu } from '@/actions/itemMenu';
import { useChildren } from '@/api/hooks';
import { useOnDemandArtistTop } from '@/api/musicHooks';
import { ItemRow } from '@/browse/itemRow';
import { RowHeader } from '@/browse/rowHeader';
import { TrackRow } from '@/browse/trackRow';
import { player } from '@/playback/player';
import { counted } from '@/ui/format';
import { LoadingState } from '@/ui/skeletons';
import { ErrorState } from '@/ui/states';
import { DetailScaffold } from './scaffold';
import { Block } from './sections';
import { mergeTopSongs } from './topSongs';
import type { DetailViewProps } from './videoViews';

export function ArtistDetail({ item, onRefresh }: DetailViewProps) {
  const albums = useChildren(item.Id, 'artistAlbums');
  const appearsOn = useChildren(item.Id, 'artistAppearsOn');
  const songs = useChildren(item.Id, 'artistSongs');
  const catalog = useOnDemandArtistTop(item.Id);

  const own = new Set(albums.data?.map(({ Id }) => Id));
  const appearances = appearsOn.data?.filter(({ Id }) => !own.has(Id));
  const topSongs = mergeTopSongs(catalog.data, songs.data ?? []);
  const isLoading = topSongs.length === 0 && (songs.isLoading || catalog.isLoading);
  const failed = songs.error && !songs.data;
  return (
    <DetailScaffold
      item={item}
      meta={['Artist', albums.data?.length ? counted(albums.data.length, 'album') : null]}
      playable
      onShuffle={() => player.play({ item, shuffle: true })}
      extraActions={[
        {
          icon: 'wand.and.stars',
          label: 'Instant mix',
          spare: true,
          onPress: () => player.instantMix(item),
        },
      ]}
      onRefresh={onRefresh}
      beforeRows={
        <>
          <ItemRow
            title="Albums"
            shape="square"
            items={albums.data}
            isLoading={albums.isLoading}
            error={albums.error}
            onRetry={() => void albums.refetch()}
          />
          <ItemRow title="Appears on" shape="square" items={appearances} />
          {(topSongs.length > 0 || isLoading || failed) && (
            <Block>
              <RowHeader title="Top songs" />
              {isLoading && <LoadingState rows={5} />}
              {failed && <ErrorState compact error={songs.error} onRetry={() => void songs.refetch()} />}
            </Block>
          )}
        </>
      }
      rows={topSongs}
      rowKey={({ Id }, index) => Id ?? String(index)}
      renderRow={(song, index) => (
        <TrackRow
          item={song}
          index={index}
          showArt
          last={index === topSongs.length - 1}
          queue="both"
          onPress={() => player.play({ item: song, list: topSongs, index, context: item })}
          onLongPress={openItemMenu}
        />
      )}
    />
  );
}
