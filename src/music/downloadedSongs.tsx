import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useDownloadedSongs } from '@/downloads/hooks';
import { downloadsSupported } from '@/downloads/lookups';
import { NoDownloads } from '@/saved/noDownloads';
import { EmptyState } from '@/ui/states';
import { SongList } from './songList';
import { SongsHeader } from './songsHeader';

const DOWNLOADED: BaseItemDto = { Name: 'Downloaded' };

/** The songs on this device; they need no server. */
export function DownloadedSongs() {
  return downloadsSupported ? <DownloadedList /> : <NoDownloads what="songs" />;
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
