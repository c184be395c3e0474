import { Stack } from 'expo-router';
import { useRef, useState } from 'react';
import {
  type LayoutChangeEvent,
  type NativeScrollEvent,
  type NativeSyntheticEvent,
  ScrollView,
  Text,
  View,
} from 'react-native';
import { LayoutAnimationConfig } from 'react-native-reanimated';
import { useSession } from '@/accounts/session';
import { useTabBottomPadding } from '@/browse/tabBar';
import { useDownloadLists } from '@/downloads/hooks';
import { downloadsSupported } from '@/downloads/lookups';
import { goBack } from '@/navigation/goTo';
import { OfflineBanner } from '@/navigation/offlineBanner';
import { useRootScreenOptions } from '@/navigation/screenOptions';
import { openTabRoot, useTabRootPlace } from '@/navigation/tabRoots';
import { useLayout } from '@/theme/layout';
import { font } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { spacing, type } from '@/theme/tokens';
import { Button } from '@/ui/button';
import { EmptyState } from '@/ui/states';
import { ExtensionDownloads, InProgress, ServerDownloads } from './sections';
import { StorageBar } from './storageBar';

/** All that is on this device, or on its way here. */
export function DownloadsScreen() {
  const { c } = useTheme();
  const hasAccount = useSession() !== null;
  const isPushed = useTabRootPlace('(saved)', 'downloads');
  const rootOptions = useRootScreenOptions({ bar: !hasAccount, background: c.bgGrouped });
  const ground = { backgroundColor: c.bgGrouped };
  const options = isPushed
    ? { headerShown: true, headerLargeTitleEnabled: false, headerStyle: ground, contentStyle: ground }
    : rootOptions;
  return (
    <>
      <Stack.Screen
        options={{ ...options, title: 'Downloads', ...(!hasAccount && { headerLeft: () => <SignInLink /> }) }}
      />
      {downloadsSupported ? (
        <Downloads hasAccount={hasAccount} />
      ) : (
        <EmptyState
          icon="arrow.down.circle"
          title="Downloads are not on the web"
          message="Use the iPhone or iPad app to keep movies, episodes and albums on the device."
        />
      )}
    </>
  );
}

function Downloads({ hasAccount }: { hasAccount: boolean }) {
  const styles = useStyles(makeStyles);
  const { gutter } = useLayout();
  const paddingBottom = useTabBottomPadding();
  const { inProgress, sections, extensions, appBytes } = useDownloadLists();
  const lengths = [
    inProgress.length,
    ...sections.map(({ groups }) => groups.length),
    ...extensions.map(({ records }) => records.length),
  ];
  const { shown, isWhole, scroll } = useRoom(lengths);
  const isSaved = sections.length + extensions.length > 0;
  const isTitled = sections.length > 1;
  return (
    <ScrollView
      {...scroll}
      contentContainerStyle={[styles.content, { paddingHorizontal: gutter, paddingBottom }]}
    >
      <View style={styles.banner}>
        <OfflineBanner flush />
      </View>
      <View style={styles.column}>
        {/* What is there as the page opens is there at once. */}
        <LayoutAnimationConfig skipEntering>
          <StorageBar appBytes={appBytes} />
          {!isSaved && !inProgress.length && (
            <EmptyState
              icon="arrow.down.circle"
              title="No downloads yet"
              message="Tap the download button on any movie, episode or album."
              action={
                hasAccount ? { title: 'Browse library', onPress: () => openTabRoot('library') } : undefined
              }
              style={styles.empty}
            />
          )}
          {inProgress.length > 0 && <InProgress records={inProgress} shown={shown(0)} />}
          {sections.map((section, at) => (
            <ServerDownloads
              key={section.serverId}
              section={section}
              titled={isTitled || !section.active}
              shown={shown(1 + at)}
            />
          ))}
          {extensions.map((section, at) => (
            <ExtensionDownloads
              key={section.extId}
              section={section}
              shown={shown(1 + sections.length + at)}
            />
          ))}
          {isSaved && isWhole && (
            <Text style={styles.footer}>
              Swipe left on a row to delete it. Downloads of every server play with no connection.
            </Text>
          )}
        </LayoutAnimationConfig>
      </View>
    </ScrollView>
  );
}

/** They fill the screen. */
const FIRST_ROWS = 12;
const MORE_ROWS = 8;

/**
 * Tells how many rows of each list to draw: a few more whenever less than two screens of them are left below, so that the
 * page opens at once and scrolls smoothly however much there is.
 */
function useRoom(lengths: readonly number[]) {
  const [room, setRoom] = useState(FIRST_ROWS);
  const seen = useRef({ top: 0, height: 0, content: 0 });
  const sum = (some: readonly number[]) => some.reduce((all, length) => all + length, 0);
  const isWhole = sum(lengths) <= room;
  const look = (change: Partial<typeof seen.current>) => {
    Object.assign(seen.current, change);
    const { top, height, content } = seen.current;
    if (!isWhole && height > 0 && content - top < 3 * height) setRoom(room + MORE_ROWS);
  };
  const scroll = {
    onLayout: ({ nativeEvent }: LayoutChangeEvent) => look({ height: nativeEvent.layout.height }),
    onContentSizeChange: (_: number, content: number) => look({ content }),
    onScroll: ({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) =>
      look({ top: nativeEvent.contentOffset.y }),
    scrollEventThrottle: 100,
  };
  return { shown: (list: number) => Math.max(0, room - sum(lengths.slice(0, list))), isWhole, scroll };
}

/** The way back to an account, for those who came here without one. */
const SignInLink = () => <Button variant="text" title="Sign in" onPress={goBack} />;

const WIDEST = 900;

const makeStyles = createStyles(({ c }) => ({
  content: { flexGrow: 1, alignItems: 'center', paddingTop: spacing.sm },
  banner: { width: '100%', maxWidth: WIDEST },
  column: { flexGrow: 1, width: '100%', maxWidth: WIDEST, gap: spacing.xxl },
  empty: { minHeight: 360 },
  footer: { ...font(type.footnote), color: c.text2, marginHorizontal: spacing.lg },
}));
