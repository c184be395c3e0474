import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useDownloadedSongs } from '@/downloads/hooks';
import { downloadsSupported } from '@/downloads/lookups';
import { isTV } from '@/theme/flags';
import { EmptyState } from '@/ui/states';
import { SongList } from './songList';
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
  if (!songs.length)
    return (
      <EmptyState
        icon="arrow.down.circle"
        title="No downloaded songs"
        message="Download a song, album or playlist to play it with no connection."
      />
    );
  return (
    <SongList
      items={songs}
      header={<SongsHeader count={songs.length} songs={async () => songs} context={DOWNLOADED} />}
      context={DOWNLOADED}
    />
  );
}
