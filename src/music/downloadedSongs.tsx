import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { openItemMenu } from '@/actions/itemMenu';
import { RowList } from '@/browse/rowList';
import { TrackRow } from '@/browse/trackRow';
import { useDownloadedSongs } from '@/downloads/hooks';
import { downloadsSupported } from '@/downloads/lookups';
import { isTV } from '@/theme/flags';
import { EmptyState } from '@/ui/states';
import { usePlayAmong } from './playAmong';
import { SongsHeader } from './songsHeader';

const DOWNLOADED: BaseItemDto = { Name: 'Downloaded' };

/** The songs on this device; they need no server. */
export function DownloadedSongs() {
  if (downloadsSupported) return <DownloadedList />;
  return (
    <EmptyState
      icon="arrow.down.circle"
      title={isTV ? 'Downloads are not on TV' : 'Downloads are not on the web'}
      message="Use the iPhone, iPad, Android or Mac app to keep songs on the device."
    />
  );
}

function DownloadedList() {
  const songs = useDownloadedSongs().map(({ item }) => item);
  const play = usePlayAmong(songs, DOWNLOADED);
  if (!songs.length)
    return (
      <EmptyState
        icon="arrow.down.circle"
        title="No downloaded songs"
        message="Download a song, album or playlist to play it with no connection."
      />
    );
  return (
    <RowList
      items={songs}
      keyOf={({ Id }, index) => Id ?? String(index)}
      header={<SongsHeader count={songs.length} songs={async () => songs} context={DOWNLOADED} />}
      renderRow={(song, index) => (
        <TrackRow
          item={song}
          index={index}
          showArt
          queue="both"
          last={index === songs.length - 1}
          onPress={play}
          onLongPress={openItemMenu}
        />
      )}
    />
  );
}
