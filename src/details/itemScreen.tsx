import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { Stack, useIsFocused } from 'expo-router';
import { type ComponentType, useEffect, useState } from 'react';
import { describeError } from '@/accounts/errors';
import { useApi } from '@/accounts/session';
import { refetchStale } from '@/api/cache';
import { useItem } from '@/api/hooks';
import { OtherServerDownloadDetail } from '@/downloadpages/otherServerDownload';
import { useOtherServerDownload } from '@/downloads/hooks';
import { downloadedItem } from '@/downloads/shelf';
import { itemSeed } from '@/navigation/openItem';
import { usePageParams } from '@/navigation/params';
import { detailScreenOptions } from '@/navigation/screenOptions';
import { onAppState } from '@/platform/appState';
import { useTheme } from '@/theme/theme';
import { FadeInAfterLoad } from '@/ui/skeletons';
import { ErrorState } from '@/ui/states';
import { AlbumDetail } from './albumView';
import { ArtistDetail } from './artistView';
import { BookDetail } from './bookView';
import { CollectionDetail } from './collectionView';
import { PageProblem, PartialItem } from './page';
import { PersonDetail } from './personView';
import { PlaylistDetail } from './playlistView';
import { PageSkeleton } from './scaffold';
import { type DetailViewProps, EpisodeDetail, MovieDetail, SeasonDetail, SeriesDetail } from './videoViews';

const VIEWS: Partial<Record<string, ComponentType<DetailViewProps>>> = {
  Series: SeriesDetail,
  Season: SeasonDetail,
  Episode: EpisodeDetail,
  MusicAlbum: AlbumDetail,
  MusicArtist: ArtistDetail,
  AudioBook: BookDetail,
  Playlist: PlaylistDetail,
  Person: PersonDetail,
  BoxSet: CollectionDetail,
  Folder: CollectionDetail,
  CollectionFolder: CollectionDetail,
  PhotoAlbum: CollectionDetail,
};

/** Everything about one item. What its tile knew of it shows at once. */
export function ItemScreen() {
  const { id, name } = usePageParams<{ id: string; name?: string }>();
  useFreshOnReturn();
  const elsewhere = useOtherServerDownload(id);
  const [seed] = useState(() => itemSeed(id));
  const { data, error, refetch, isPlaceholderData } = useItem(elsewhere ? undefined : id, seed);
  // Deleted, or taken from this account: what is remembered of it goes, unless it lies on the device.
  const isGone = !!error && describeError(error).kind === 'notFound' && !downloadedItem(id);
  const item = elsewhere?.item ?? (isGone ? undefined : (data ?? seed));
  const problem = !data && error ? { error, onRetry: refetch } : null;
  const { c } = useTheme();
  // A page that was drawn before has left buttons for its picture: white ones, and a menu.
  const plain = !item && error && { headerTintColor: c.accent, headerRight: undefined };
  return (
    <>
      <Stack.Screen options={{ ...detailScreenOptions, title: item?.Name ?? name ?? '', ...plain }} />
      <FadeInAfterLoad loading={!item}>
        {elsewhere ? (
          <OtherServerDownloadDetail {...elsewhere} />
        ) : item ? (
          <PartialItem value={isPlaceholderData}>
            <PageProblem value={problem}>
              <ItemView item={item} onRefresh={refetch} />
            </PageProblem>
          </PartialItem>
        ) : error ? (
          <ErrorState error={error} onRetry={() => void refetch()} />
        ) : (
          <PageSkeleton />
        )}
      </FadeInAfterLoad>
    </>
  );
}

/** A title that was sent to a TV is watched there while the phone lies dark, with this page in front. */
function useFreshOnReturn(): void {
  const { scope } = useApi();
  const isShown = useIsFocused();
  useEffect(() => {
    if (!isShown) return;
    return onAppState((state) => {
      if (state === 'active') void refetchStale(scope);
    });
  }, [isShown, scope]);
}

function ItemView({ item, onRefresh }: { item: BaseItemDto; onRefresh(): Promise<unknown> }) {
  const View = VIEWS[item.Type ?? ''] ?? MovieDetail;
  return <View item={item} onRefresh={onRefresh} />;
}
