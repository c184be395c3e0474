import { Stack } from 'expo-router';
import { View } from 'react-native';
import { PlainGrid } from '@/browse/plainGrid';
import { ALL_CATEGORY } from '@/iptv/vod/catalogue';
import { useVodCategory, useVodLists, vod } from '@/iptv/vod/hooks';
import { playedFractionOf, positionOf } from '@/iptv/vod/lists';
import type { VodKind, VodLists, VodTitle } from '@/iptv/vod/records';
import { isTV } from '@/theme/flags';
import { spacing } from '@/theme/tokens';
import { Button } from '@/ui/button';
import { FadeInAfterLoad, GridSkeleton } from '@/ui/skeletons';
import { EmptyState } from '@/ui/states';
import { TvTitle } from '@/ui/tvPageFrame';
import { useLiveGroup } from '../links';
import { RefreshFailed, StatePage } from '../statePages';
import { openTile } from './links';
import { NoProvider } from './pageParts';
import { useVodProvider } from './provider';
import { KIND } from './texts';
import { tileOfItem } from './tiles';

type CategoryScreenProps = {
  kind: VodKind;
  providerId?: string;
  /** Or ALL_CATEGORY. */
  categoryId: string;
  name?: string;
};

const tilesOf = (kind: VodKind, titles: readonly VodTitle[], lists: VodLists) =>
  titles.map((title) =>
    tileOfItem(kind, title, kind === 'film' ? playedFractionOf(positionOf(lists, 'film', title.id)) : null),
  );

/** The titles of one category, or all of a kind. */
export function VodCategoryScreen({ kind, providerId, categoryId, name }: CategoryScreenProps) {
  const id = useVodProvider(providerId)?.id;
  const group = useLiveGroup();
  const { status, data: titles, error } = useVodCategory(id, kind, categoryId);
  const lists = useVodLists(id);
  const tiles = tilesOf(kind, titles, lists);
  const { title: kindTitle, all, icon } = KIND[kind];
  const title = name || (categoryId === ALL_CATEGORY ? all : kindTitle);
  const isLoading = !titles.length && (status === 'loading' || status === 'idle');
  const body = () => {
    if (!id) return <NoProvider kind={kind} />;
    if (status === 'error' && !titles.length)
      return (
        <StatePage failed icon="wifi.exclamationmark" title="This category did not load" text={error ?? ''}>
          <Button
            title="Try again"
            icon="arrow.clockwise"
            preferredFocus={isTV}
            onPress={() => void vod.refresh(id, kind)}
          />
        </StatePage>
      );
    if (isLoading) return <GridSkeleton shape="poster" title={title} />;
    return (
      <PlainGrid
        items={tiles}
        onPress={(tile) => openTile(group, id, tile)}
        ListHeaderComponent={
          isTV || error ? (
            <View style={{ gap: spacing.md }}>
              {isTV && <TvTitle title={title} />}
              {error && <RefreshFailed error={error} />}
            </View>
          ) : undefined
        }
        ListEmptyComponent={
          <EmptyState
            icon={icon}
            title="Nothing here yet"
            message="This category is empty at the provider."
          />
        }
      />
    );
  };
  return (
    <>
      <Stack.Screen options={{ title }} />
      <FadeInAfterLoad loading={!!id && isLoading}>{body()}</FadeInAfterLoad>
    </>
  );
}
