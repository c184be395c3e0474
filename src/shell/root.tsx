import { router, Stack, useNavigationContainerRef } from 'expo-router';
import { useEffect } from 'react';
import { View } from 'react-native';
import { GestureHandlerRootView } from 'react-native-gesture-handler';
import { setUnauthorizedHandler } from '@/accounts/client';
import { useSession } from '@/accounts/session';
import { endDeadSession } from '@/accounts/unauthorized';
import { DataProvider } from '@/api/dataProvider';
import { holdNavigation } from '@/navigation/goTo';
import { useNoAccountStore } from '@/navigation/offlineMode';
import { TV_PAGE_BG } from '@/navigation/screenOptions';
import { keepFirstPage } from '@/platform/history';
import { hosts, useEntries } from '@/registry/faces';
import { tellSessionEnded } from '@/servers/accountFlows';
import { isTV } from '@/theme/flags';
import { useTheme } from '@/theme/theme';
import { mediaColors } from '@/theme/tokens';
import { boundaryLayout, PageBoundary } from '@/ui/pageBoundary';
import { ToastHost } from '@/ui/toastHost';
import { NOBODY, useSettledAccount } from './accountChange';
import { followIncomingLink } from './links';
import { useStartup } from './startup';
import { AppThemeProvider, TvSafeArea } from './themeProvider';

const FILL = { flex: 1 };

/** Everything below the account's provider is mounted anew for each account. */
export function RootLayout() {
  const session = useSession();
  const scope = session && { serverId: session.serverId, userId: session.userId };
  const account = scope ? `${scope.serverId}.${scope.userId}` : NOBODY;
  const settled = useSettledAccount(account);
  const navigation = useNavigationContainerRef();
  useEffect(() => holdNavigation(navigation), [navigation]);
  useEffect(() => {
    keepFirstPage(router);
    followIncomingLink();
  }, []);
  useEffect(() => {
    setUnauthorizedHandler(async (rejected) => {
      const ended = await endDeadSession(rejected);
      if (ended) tellSessionEnded(ended);
    });
    return () => setUnauthorizedHandler(null);
  }, []);
  if (!settled) return null;
  return (
    <GestureHandlerRootView style={FILL}>
      <DataProvider key={account} scope={scope}>
        <AppThemeProvider>
          <TvSafeArea>
            <PageBoundary>
              <Root signedIn={scope !== null} />
            </PageBoundary>
          </TvSafeArea>
        </AppThemeProvider>
      </DataProvider>
    </GestureHandlerRootView>
  );
}

const overTabs = {
  presentation: isTV ? 'fullScreenModal' : 'transparentModal',
  contentStyle: { backgroundColor: mediaColors.black },
  gestureEnabled: false,
} as const;

function Root({ signedIn }: { signedIn: boolean }) {
  const { c } = useTheme();
  const offlineOpen = useNoAccountStore(({ open }) => open);
  const sheets = useEntries(hosts);
  useStartup(signedIn);
  const backgroundColor = isTV ? TV_PAGE_BG : c.bg;
  return (
    <View style={[FILL, { backgroundColor }]}>
      <Stack
        screenOptions={{
          headerShown: false,
          contentStyle: { backgroundColor },
          ...(isTV && { animation: 'none' }),
        }}
        screenLayout={boundaryLayout}
      >
        <Stack.Protected guard={signedIn}>
          <Stack.Screen name="(tabs)" />
          <Stack.Screen name="add-account" options={{ presentation: 'modal' }} />
          <Stack.Screen name="extension-install" options={{ presentation: 'modal' }} />
          <Stack.Screen name="extension-panel" options={{ presentation: 'modal' }} />
          <Stack.Screen name="remote" options={{ presentation: 'modal' }} />
          <Stack.Screen name="share" />
        </Stack.Protected>
        <Stack.Protected guard={!signedIn}>
          <Stack.Screen name="sign-in" />
        </Stack.Protected>
        <Stack.Protected guard={signedIn || offlineOpen}>
          <Stack.Screen
            name="player"
            options={{
              ...overTabs,
              animation: isTV ? 'none' : 'fade',
              animationDuration: 240,
              autoHideHomeIndicator: true,
              navigationBarHidden: true,
              orientation: 'default',
            }}
          />
          <Stack.Screen
            name="now-playing"
            options={{ ...overTabs, animation: isTV ? 'none' : 'slide_from_bottom', animationDuration: 300 }}
          />
          <Stack.Screen name="offline" />
        </Stack.Protected>
      </Stack>
      {sheets
        .filter((host) => signedIn || !host.signedIn)
        .map(({ id, component: Host }) => (
          <Host key={id} />
        ))}
      <ToastHost />
    </View>
  );
}
