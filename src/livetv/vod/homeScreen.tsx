import { Stack } from 'expo-router';
import { View } from 'react-native';
import type { PlainTileData } from '@/browse/plainTile';
import { useVodCategories, useVodLists, vod } from '@/iptv/vod/hooks';
import { positionOf } from '@/iptv/vod/lists';
import type { VodKind } from '@/iptv/vod/records';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { createStyles, useStyles } from '@/theme/theme';
import { spacing } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { TvButtonRow } from '@/tvfocus/page';
import { LoadingPart } from '@/tvfocus/place';
import { SearchInput } from '@/ui/inlineSearch';
import { useSearchText } from '@/ui/searchInput';
import { TvTitle } from '@/ui/tvPageFrame';
import { HeaderAction } from '../header';
import { useLiveGroup } from '../links';
import { Catalogue } from './catalogue';
import { openTile } from './links';
import { NoProvider } from './pageParts';
import { useVodProvider } from './provider';
import { SearchResults } from './searchResults';
import { KIND } from './texts';

const SEARCH_DELAY_MS = 200;

/** Where one begins with a provider's films, or with its series. */
export function VodHomeScreen({ kind, providerId }: { kind: VodKind; providerId?: string }) {
  const id = useVodProvider(providerId)?.id;
  return (
    <>
      <Stack.Screen options={{ title: KIND[kind].title }} />
      {id ? <Home key={id} kind={kind} id={id} /> : <NoProvider kind={kind} />}
    </>
  );
}

function Home({ kind, id }: { kind: VodKind; id: string }) {
  const styles = useStyles(makeStyles);
  const { gutter } = useLayout();
  const group = useLiveGroup();
  const lists = useVodLists(id);
  const { status, refreshing, data } = useVodCategories(id, kind);
  const { query, hasText, fieldKey, inputProps, clear } = useSearchText(SEARCH_DELAY_MS);
  // On a TV the focus would go to the field, and bring the keyboard, before there is anything else.
  const hasTools = !isTV || data.length > 0 || status === 'ready' || status === 'error';
  const title = KIND[kind].title;
  const name = title.toLowerCase();
  const open = (tile: PlainTileData) =>
    openTile(group, id, tile, (episode) => positionOf(lists, 'episode', episode)?.seriesId);
  return (
    <View style={styles.page}>
      <TvButtonRow style={[styles.toolbar, { paddingHorizontal: gutter }]}>
        {isTV && <TvTitle title={title} />}
        {hasTools && (
          <>
            <SearchInput
              search={{ field: { key: fieldKey, inputProps }, hasText, clear }}
              placeholder={`Search ${name}`}
              style={styles.field}
            />
            <HeaderAction
              icon="arrow.clockwise"
              label={`Load the ${name} again`}
              busy={status === 'loading' || refreshing}
              onPress={() => void vod.refresh(id, kind)}
            />
          </>
        )}
      </TvButtonRow>
      <LoadingPart isLoading={!hasTools} style={styles.page}>
        {query ? (
          <SearchResults kind={kind} id={id} query={query} onOpen={open} />
        ) : (
          <Catalogue kind={kind} id={id} onOpen={open} />
        )}
      </LoadingPart>
    </View>
  );
}

const makeStyles = createStyles(() => ({
  page: { flex: 1 },
  toolbar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: isTV ? u(24) : spacing.sm,
    paddingTop: isTV ? u(20) : spacing.xs,
    paddingBottom: isTV ? u(12) : spacing.xs,
    ...(isTV && { minHeight: u(104) }),
  },
  field: isTV ? { width: u(760), marginLeft: 'auto' } : { flex: 1 },
}));
