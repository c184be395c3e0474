import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { Text } from 'react-native';
import { useChildren } from '@/api/hooks';
import { entryKeys } from '@/playlists/rules';
import { TvScrollView } from '@/tvfocus/scroll';

export type PlaylistPageProps = {
  item: BaseItemDto;
  /** Loads the playlist itself again. */
  onRefresh: () => Promise<unknown>;
};

export function PlaylistPage({ item }: PlaylistPageProps) {
  const { data: entries = [] } = useChildren(item.Id, 'playlist');
  const keys = entryKeys(entries);
  return (
    <TvScrollView>
      {entries.map(({ Name }, at) => (
        <Text key={keys[at]}>{Name}</Text>
      ))}
    </TvScrollView>
  );
}
