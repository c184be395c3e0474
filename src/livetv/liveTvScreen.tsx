import { router, Stack } from 'expo-router';
import { useEffect } from 'react';
import { View } from 'react-native';
import { useTabBottomPadding } from '@/browse/tabBar';
import { SEARCH_ENTRY } from '@/iptv/browseColumn';
import { useFavouriteKeys, useLiveView, useMinute } from '@/iptv/hooks';
import { syncSoon } from '@/iptv/sync/runner';
import { useRootScreenOptions } from '@/navigation/screenOptions';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { scaled } from '@/theme/text';
import { spacing } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { BrowseColumn } from './browseColumn';
import { ChannelDetails } from './channelDetails';
import { ChannelList } from './channelList';
import { GroupChips, ProviderChips, RecentSearches } from './chipRows';
import { useFocusedChannel } from './focusedChannel';
import { Toolbar, TvHeader } from './header';
import { providersHref, useLiveGroup, vodHomeHref } from './links';
import { useSearching } from './searching';
import type { LiveTvSection } from './sections';
import { ChannelsFailed, ChannelsLoading, NoProviders, RefreshFailed } from './statePages';
import { type Browsing, useBrowsing } from './useBrowsing';

const DETAILS_WIDTH = scaled(290);
const COLUMN_GAP = scaled(spacing.lg);

/** The channels of one provider, or what the user likes and watches of all of them. */
export function LiveTvScreen() {
  const view = useLiveView();
  const isRoot = useLiveGroup() === '(live)';
  const rootOptions = useRootScreenOptions();
  useEffect(syncSoon, []);
  return (
    <>
      <Stack.Screen
        options={{ ...(isRoot && rootOptions), headerLargeTitleEnabled: false, title: 'Live TV' }}
      />
      {view === null ? <NoProviders /> : <Channels view={view} />}
    </>
  );
}

function Channels({ view }: { view: string }) {
  const search = useSearching();
  const browsing = useBrowsing(view, search);
  const now = useMinute();
  const group = useLiveGroup();
  const { bp, gutter } = useLayout();
  const bottom = useTabBottomPadding(isTV ? spacing.xxl : undefined);
  const wide = isTV || bp !== 'compact';
  const { data, isMerged, providerId, providers, nameOf } = browsing;
  const hasChannels = data.channels.length > 0;
  const isLoading = !isMerged && data.status === 'loading' && !hasChannels;
  const hasFailed = !isMerged && data.status === 'error' && !hasChannels;
  const openSection = ({ kind }: LiveTvSection) => {
    if (providerId) router.push(vodHomeHref(group, kind, providerId));
  };
  const list = isLoading ? (
    <ChannelsLoading name={nameOf(view)} />
  ) : hasFailed ? (
    <ChannelsFailed browsing={browsing} />
  ) : (
    <ChannelList browsing={browsing} search={search} now={now} wide={wide} bottom={bottom} />
  );
  const head = { browsing, inset: gutter };
  return (
    <View style={{ flex: 1, gap: scaled(spacing.sm), paddingTop: isTV ? u(20) : spacing.xs }}>
      <View style={{ paddingHorizontal: gutter }}>
        {isTV ? (
          <TvHeader browsing={browsing} search={search} />
        ) : (
          <Toolbar browsing={browsing} search={search} wide={wide} />
        )}
      </View>
      {!wide && providers.length > 1 && <ProviderChips {...head} />}
      {!wide && <RecentSearches view={view} search={search} inset={gutter} />}
      {!wide && <GroupChips key={view} {...head} isSearching={search.isOn} onSection={openSection} />}
      {!isMerged && data.error && hasChannels && (
        <View style={{ paddingHorizontal: gutter }}>
          <RefreshFailed error={data.error} />
        </View>
      )}
      <View
        style={{
          flex: 1,
          flexDirection: 'row',
          gap: COLUMN_GAP,
          // A row's own padding brings its number or logo in line with what is above.
          paddingHorizontal: wide ? gutter : gutter - spacing.sm,
        }}
      >
        {wide && (
          <BrowseColumn
            view={view}
            entries={browsing.entries}
            selected={search.isOn ? SEARCH_ENTRY : browsing.group}
            beside={hasFailed ? 'failure' : browsing.items.length ? 'channels' : 'nothing'}
            bottom={bottom}
            searchRef={search.entry}
            onSearch={isTV ? search.open : search.focusField}
            onGroup={browsing.chooseGroup}
            onSection={openSection}
            onProviders={() => router.push(providersHref(group))}
          />
        )}
        {list}
        {isTV && !isLoading && !hasFailed && <FocusedDetails browsing={browsing} now={now} />}
      </View>
    </View>
  );
}

function FocusedDetails({ browsing: { view, isMerged, nameOf }, now }: { browsing: Browsing; now: number }) {
  const row = useFocusedChannel(view);
  const favourites = useFavouriteKeys();
  const { safe } = useLayout();
  return (
    <ChannelDetails
      row={row}
      providerLabel={isMerged && row ? nameOf(row.providerId) : undefined}
      now={now}
      favourite={!!row && favourites.has(row.key)}
      style={{ width: DETAILS_WIDTH, marginBottom: safe.y }}
    />
  );
}
