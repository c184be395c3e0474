import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { type ReactNode, useLayoutEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import Animated, { useAnimatedStyle, useReducedMotion, useSharedValue } from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useAudioStore } from '@/audio/store';
import { StatusBar } from '@/platform/colorScheme';
import { KeyInputView } from '@/platform/keyInput';
import { usePlayerStore } from '@/playback/store';
import { usePillRoom } from '@/player/metrics';
import { useTurnFade } from '@/player/turnFade';
import { useWindowFrame } from '@/theme/layout';
import { darkTheme, ThemeContext } from '@/theme/theme';
import { ToastHost } from '@/ui/toastHost';
import { ArtBackground } from './artBackground';
import { hearKeyboard } from './keyboard';
import { bottomPad, type NowPlayingLayout, nowPlayingSizes } from './layout';
import { Landscape, Stack, Wide } from './layouts';
import { usePresence } from './leaving';
import { PullDown } from './pullDown';
import { setScreenState, useScreen, useShownPanel } from './screen';
import { Sheets } from './sheets';

/** The full-screen player of music and audiobooks, on phones and tablets. */
export function NowPlayingScreen() {
  usePresence();
  const item = usePlayerStore(({ now, picked, owner }) => (owner === 'audio' ? (now?.item ?? picked) : null));
  const hears = useScreen((state) => state.sheet === null);
  const layout = useLayoutNow();
  const pillRoom = usePillRoom();
  if (!item) return null;
  return (
    <ThemeContext value={darkTheme}>
      <StatusBar style="light" animated />
      <KeyInputView enabled={hears} onKey={hearKeyboard} style={styles.fill}>
        <View style={styles.screen}>
          <ArtBackground item={item} />
          <Content item={item} layout={layout} />
        </View>
      </KeyInputView>
      <Sheets item={item} />
      <ToastHost overlay offset={pillRoom} />
    </ThemeContext>
  );
}

/** The sizes for the window as it is now, of which the screen's state knows, too. */
function useLayoutNow(): NowPlayingLayout {
  const { width, height } = useWindowFrame();
  const { top, bottom, left, right } = useSafeAreaInsets();
  const longForm = useAudioStore((state) => state.longForm);
  const layout = nowPlayingSizes({
    width,
    height,
    insetTop: top,
    insetBottom: bottom,
    insetLeft: left,
    insetRight: right,
    longForm,
  });
  const wide = layout.mode === 'wide';
  useLayoutEffect(() => setScreenState({ wide }), [wide]);
  return layout;
}

type Props = { item: BaseItemDto; layout: NowPlayingLayout };

/** Follows a finger that pulls it down, and hides while the screen turns. */
function Content({ item, layout }: Props) {
  const { bottom } = useSafeAreaInsets();
  const frame = useWindowFrame();
  const dragY = useSharedValue(0);
  const turn = useTurnFade(frame);
  const still = useReducedMotion();
  const { height } = frame;
  const moving = useAnimatedStyle(() => ({
    transform: [{ translateY: dragY.get() }],
    opacity: turn.get() * (still ? 1 - Math.min(0.6, dragY.get() / Math.max(1, height)) : 1),
  }));
  const panel = useShownPanel();
  const pull = (children: ReactNode, grows = false) => (
    <PullDown dragY={dragY} style={grows && styles.fill}>
      {children}
    </PullDown>
  );
  const Layout = { stack: Stack, wide: Wide, landscape: Landscape }[layout.mode];
  return (
    <Animated.View style={[styles.fill, { paddingBottom: bottomPad(bottom) }, moving]}>
      <Layout item={item} layout={layout} panel={panel} pull={pull} />
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  screen: { flex: 1, backgroundColor: '#000000', overflow: 'hidden' },
});
