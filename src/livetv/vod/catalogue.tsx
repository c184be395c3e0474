import { router } from 'expo-router';
import { useState } from 'react';
import { View } from 'react-native';
import type { PlainTileData } from '@/browse/plainTile';
import { RowHeader } from '@/browse/rowHeader';
import { ALL_CATEGORY } from '@/iptv/vod/catalogue';
import { useVodCategories, useVodLists, vod } from '@/iptv/vod/hooks';
import { continueWatching, favouritesOf } from '@/iptv/vod/lists';
import type { VodKind } from '@/iptv/vod/records';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { TvFocusGuide } from '@/tvfocus/page';
import { Button } from '@/ui/button';
import { LoadingState } from '@/ui/skeletons';
import { toast } from '@/ui/toast';
import { providerFormHref, useLiveGroup } from '../links';
import { RefreshFailed, StatePage } from '../statePages';
import { CategoryList } from './categoryList';
import { vodCategoryHref } from './links';
import { PlainShelf } from './shelf';
import { KIND } from './texts';
import { tileOfFavourite, tileOfPosition } from './tiles';

type CatalogueProps = { kind: VodKind; id: string; onOpen(tile: PlainTileData): void };

/** What was begun, what is liked, and the provider's categories. */
export function Catalogue({ kind, id, onOpen }: CatalogueProps) {
  const { gutter, sectionGap } = useLayout();
  const group = useLiveGroup();
  const lists = useVodLists(id);
  const { status, data: categories, error } = useVodCategories(id, kind);
  const [inFavourites, setInFavourites] = useState(false);
  if (!categories.length && status === 'error') return <Failed kind={kind} id={id} error={error} />;
  if (!categories.length && status !== 'ready') return <LoadingState rows={8} />;

  const { title, all } = KIND[kind];
  const begun = continueWatching(lists, kind === 'film' ? 'film' : 'episode').map(tileOfPosition);
  const favourites = favouritesOf(lists, kind).map(tileOfFavourite);
  const forget = (tile: PlainTileData) => {
    vod.forget(id, kind === 'film' ? 'film' : 'episode', tile.id);
    toast(`${tile.title} is no longer in Continue watching`, { icon: 'checkmark' });
  };
  return (
    <CategoryList
      categories={categories.length ? [{ id: ALL_CATEGORY, name: all }, ...categories] : []}
      onOpen={({ id: category, name }) => router.push(vodCategoryHref(group, kind, id, category, name))}
      note={`This provider has no ${title.toLowerCase()}.`}
      firstFocus={!begun.length && !favourites.length}
      header={
        <>
          {error && (
            <View style={{ marginHorizontal: gutter }}>
              <RefreshFailed error={error} />
            </View>
          )}
          {/* To a remote the search is nearer than a shelf that has been scrolled away beneath it. */}
          <TvFocusGuide trapUp={inFavourites && begun.length > 0}>
            <View onFocus={() => setInFavourites(false)}>
              <PlainShelf
                title="Continue watching"
                items={begun}
                firstFocus
                onPress={onOpen}
                onLongPress={forget}
              />
            </View>
            <View onFocus={() => setInFavourites(true)}>
              <PlainShelf title="Favourites" items={favourites} firstFocus={!begun.length} onPress={onOpen} />
            </View>
          </TvFocusGuide>
          <View style={{ marginTop: sectionGap }}>
            <RowHeader title="Categories" />
          </View>
        </>
      }
    />
  );
}

function Failed({ kind, id, error }: { kind: VodKind; id: string; error: string | null }) {
  const group = useLiveGroup();
  return (
    <StatePage
      failed
      icon="wifi.exclamationmark"
      title={`The ${KIND[kind].title.toLowerCase()} did not load`}
      text={error ?? ''}
    >
      <Button
        title="Try again"
        icon="arrow.clockwise"
        preferredFocus={isTV}
        onPress={() => void vod.refresh(id, kind)}
      />
      <Button
        variant="tonal"
        title="Edit provider"
        onPress={() => router.push(providerFormHref(group, { id }))}
      />
    </StatePage>
  );
}
