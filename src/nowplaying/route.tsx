import { lazy, Suspense } from 'react';
import { View } from 'react-native';
import { useSession } from '@/accounts/session';
import { AddToPlaylistHost } from '@/playlists/addSheet';
import { isTV } from '@/theme/flags';
import { darkTheme, ThemeContext } from '@/theme/theme';
import { mediaColors } from '@/theme/tokens';
import { loadPlayer } from './load';

const Screen = lazy(async () => {
  const { NowPlayingScreen, TvNowPlaying } = await loadPlayer();
  return { default: isTV ? TvNowPlaying : NowPlayingScreen };
});

export function NowPlayingRoute() {
  const hasAccount = useSession() !== null;
  return (
    <Suspense fallback={<View style={{ flex: 1, backgroundColor: mediaColors.black }} />}>
      <Screen />
      {/* Above this screen, not below it. */}
      <ThemeContext value={darkTheme}>{hasAccount && <AddToPlaylistHost />}</ThemeContext>
    </Suspense>
  );
}
