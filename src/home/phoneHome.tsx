import { router, Stack } from 'expo-router';
import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { useApi } from '@/accounts/session';
import { queryClient, queryKeys } from '@/api/cache';
import { useTabBottomPadding } from '@/browse/tabBar';
import { OfflineBanner } from '@/navigation/offlineBanner';
import { useHeaderEnd, useRootScreenOptions } from '@/navigation/screenOptions';
import { RefreshControl } from '@/platform/refreshControl';
import { homeButtons, homeCards, useEntries } from '@/registry/faces';
import type { HomeSectionEntry } from '@/registry/homeSections';
import { keep, kept } from '@/settings/keep';
import { useTheme } from '@/theme/theme';
import { sizes, spacing } from '@/theme/tokens';
import { Avatar } from '@/ui/avatar';
import { useOneByOne } from '@/ui/drawn';
import { usePullRefresh } from '@/ui/refresh';
import { Touchable } from '@/ui/touchable';
import { ProfileMenu } from './profileMenu';

/** At the very top what comes in there, such as the offline notice, is still to be seen. */
const KEEP_PLACE = { minIndexForVisible: 0, autoscrollToTopThreshold: 0 };

/** They fill the screen, also when some of them have nothing to show. */
const FIRST_SECTIONS = 5;

const HEIGHT_KEY = 'home.height';
const readHeight = (stored: unknown) => (typeof stored === 'number' ? stored : 0);

/** All rows in one list that the finger scrolls. */
export function PhoneHome({ sections }: { sections: readonly HomeSectionEntry[] }) {
  const { c } = useTheme();
  const { scope } = useApi();
  const cards = useEntries(homeCards);
  const [menuOpen, setMenuOpen] = useState(false);
  const count = useOneByOne(sections.length, FIRST_SECTIONS);
  const isWhole = count === sections.length;
  const [lastHeight] = useState(() => kept(HEIGHT_KEY, readHeight));
  const { refreshing, onRefresh } = usePullRefresh(() =>
    queryClient.invalidateQueries({ queryKey: queryKeys.all(scope) }),
  );
  return (
    <>
      <Stack.Screen
        options={{
          ...useRootScreenOptions({ bar: true }),
          title: 'Home',
          headerRight: () => <HeaderRow openMenu={() => setMenuOpen(true)} />,
        }}
      />
      <ScrollView
        refreshControl={<RefreshControl refreshing={refreshing} onRefresh={onRefresh} tint={c.text2} />}
        contentContainerStyle={{
          paddingBottom: useTabBottomPadding(),
          // Who scrolls at once isn't stopped by rows that are still to come.
          minHeight: isWhole ? undefined : lastHeight,
        }}
        onContentSizeChange={(_, height) => {
          if (isWhole) keep(HEIGHT_KEY, height);
        }}
        // A row that comes in late, above what the user looks at, moves nothing.
        maintainVisibleContentPosition={KEEP_PLACE}
      >
        <OfflineBanner entries />
        {cards.map(({ id, component: Card }) => (
          <Card key={id} />
        ))}
        {sections.slice(0, count).map(({ id, component: Section }, at) => (
          <View key={id} style={at === 0 && styles.first}>
            <Section />
          </View>
        ))}
      </ScrollView>
      <ProfileMenu visible={menuOpen} onClose={() => setMenuOpen(false)} />
    </>
  );
}

function HeaderRow({ openMenu }: { openMenu(): void }) {
  const { session } = useApi();
  const buttons = useEntries(homeButtons);
  return (
    <View style={[styles.header, useHeaderEnd()]}>
      {buttons.map(({ id, component: HeaderButton }) => (
        <HeaderButton key={id} />
      ))}
      <Touchable
        kind="icon"
        radius={sizes.avatarSmall / 2}
        hitSlop={spacing.sm}
        accessibilityRole="button"
        accessibilityLabel="Profile menu"
        accessibilityHint="Account, Together, Downloads, Settings and more"
        onPress={openMenu}
        onLongPress={() => router.push('/(tabs)/(home)/settings')}
      >
        <Avatar session={session} size={sizes.avatarSmall} />
      </Touchable>
    </View>
  );
}

const styles = StyleSheet.create({
  header: { flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  /** The header above leaves room enough. */
  first: { marginTop: -spacing.lg },
});
