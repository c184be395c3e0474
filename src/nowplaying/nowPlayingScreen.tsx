import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { type ReactNode, useDeferredValue, useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import Animated, { useAnimatedStyle, useReducedMotion, useSharedValue } from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useAudioStore } from '@/audio/store';
import { StatusBar } from '@/platform/colorScheme';
import { KeyInputView } from '@/platform/keyInput';
import { usePlayerStore } from '@/playback/store';
import { c } from '@/player/tokens';
import { useTurnFade } from '@/player/turnFade';
import { useWindowFrame } from '@/theme/layout';
import { font } from '@/theme/text';
import { darkTheme, ThemeContext } from '@/theme/theme';
import { iconSize, radius, spacing, type } from '@/theme/tokens';
import { Icon } from '@/ui/icon';
import { ToastHost } from '@/ui/toastHost';
import { Touchable } from '@/ui/touchable';
import { ArtBackground } from './artBackground';
import { BottomRow } from './bottomRow';
import { Cover } from './cover';
import { hearKeyboard } from './keyboard';
import { bottomPad, type NowPlayingLayout, nowPlayingSizes } from './layout';
import { minimize, usePresence } from './leaving';
import { LyricsPanel } from './lyricsPanel';
import { PullDown } from './pullDown';
import { QueuePanel } from './queuePanel';
import { openScreen, type Panel, setScreenState, useLyrics, useScreen, useShownPanel } from './screen';
import { Sheets } from './sheets';
import { TimeRow } from './timeRow';
import { CompactRow, TitleRow } from './titles';
import { Transport } from './transport';

/** The full-screen player of music and audiobooks, on phones and tablets. */
export function NowPlayingScreen() {
  usePresence();
  const item = usePlayerStore(({ now, picked, owner }) => (owner === 'audio' ? (now?.item ?? picked) : null));
  const hears = useScreen((state) => state.sheet === null);
  const layout = useLayoutNow();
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
      <ToastHost overlay />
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
  useState(() => openScreen(wide));
  useEffect(() => setScreenState({ wide }), [wide]);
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
  // What the buttons mark changes at once, what they open as soon as there is time.
  const panel = useDeferredValue(useShownPanel());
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

type LayoutProps = Props & {
  panel: Panel;
  /** What the player can be pulled down by. */
  pull(children: ReactNode, grows?: boolean): ReactNode;
};

function Stack({ item, layout, panel, pull }: LayoutProps) {
  const width = { width: layout.contentWidth };
  const isOpen = panel !== 'none';
  return (
    <View style={styles.column}>
      {pull(
        <>
          <Header />
          {isOpen ? (
            <View style={width}>
              <CompactRow item={item} />
            </View>
          ) : (
            <>
              <View style={[styles.art, styles.fill]}>
                <Cover item={item} size={layout.artSize} />
              </View>
              <View style={width}>
                <TitleRow item={item} low={false} />
              </View>
            </>
          )}
        </>,
        !isOpen,
      )}
      {isOpen && (
        <View style={[styles.fill, styles.panel, width]}>
          <PanelContent panel={panel} />
        </View>
      )}
      <Controls layout={layout} />
    </View>
  );
}

function Wide({ item, layout, panel, pull }: LayoutProps) {
  const { top } = useSafeAreaInsets();
  return (
    <View style={styles.columns}>
      <View style={[styles.column, styles.centred, { width: layout.columnWidth }]}>
        {pull(
          <>
            <Header />
            <View style={[styles.art, { height: layout.artSize + 2 * spacing.md }]}>
              <Cover item={item} size={layout.artSize} />
            </View>
            <View style={{ width: layout.contentWidth }}>
              <TitleRow item={item} low={false} />
            </View>
          </>,
        )}
        <Controls layout={layout} />
      </View>
      <View style={[styles.side, { paddingTop: top + spacing.xl }]}>
        <PanelTabs />
        <PanelContent panel={panel} />
      </View>
    </View>
  );
}

function Landscape({ item, layout, panel, pull }: LayoutProps) {
  const { artSize, contentWidth, gap, pad } = layout;
  const square = { width: artSize, height: artSize };
  return (
    <View
      style={[
        styles.columns,
        styles.middle,
        { gap, paddingTop: pad.top, paddingLeft: pad.left, paddingRight: pad.right },
      ]}
    >
      {panel === 'none' ? (
        pull(<Cover item={item} size={artSize} />)
      ) : (
        <View style={square}>
          <PanelContent panel={panel} />
        </View>
      )}
      <View style={[styles.beside, { width: contentWidth, height: artSize }]}>
        <View style={styles.closeLine}>
          <CloseButton />
        </View>
        <TitleRow item={item} low />
        <Controls layout={layout} />
      </View>
    </View>
  );
}

function Header() {
  const { top } = useSafeAreaInsets();
  return (
    <View style={[styles.header, { paddingTop: top + spacing.sm }]}>
      <CloseButton />
      <View style={styles.grabber} />
      <View style={styles.close} />
    </View>
  );
}

const CloseButton = () => (
  <Touchable
    kind="icon"
    radius={radius.pill}
    hitSlop={8}
    accessibilityRole="button"
    accessibilityLabel="Close the player. Music keeps playing"
    onPress={minimize}
    style={styles.close}
  >
    <Icon name="chevron.down" size={iconSize.md} color={c.textOnMediaSecondary} weight="semibold" />
  </Touchable>
);

function Controls({ layout }: { layout: NowPlayingLayout }) {
  const low = layout.mode === 'landscape';
  return (
    <View style={[styles.controls, low && styles.lowControls, { width: layout.contentWidth }]}>
      <TimeRow />
      <Transport low={low} />
      <BottomRow low={low} />
    </View>
  );
}

function PanelContent({ panel }: { panel: Panel }) {
  const lyrics = useLyrics();
  const selected = useScreen((state) => state.selected);
  if (panel === 'lyrics' && lyrics) return <LyricsPanel lyrics={lyrics} />;
  if (panel !== 'queue') return null;
  return <QueuePanel selected={selected} onPick={() => setScreenState({ selected: null })} />;
}

function PanelTabs() {
  const hasLyrics = useLyrics() !== null;
  return (
    <View accessibilityRole="tablist" style={styles.tabs}>
      <PanelTab panel="queue" label="Up next" />
      {hasLyrics && <PanelTab panel="lyrics" label="Lyrics" />}
    </View>
  );
}

function PanelTab({ panel, label }: { panel: Panel; label: string }) {
  const active = useShownPanel() === panel;
  return (
    <Touchable
      kind="button"
      radius={TAB_HEIGHT / 2}
      hitSlop={6}
      accessibilityRole="tab"
      accessibilityLabel={label}
      accessibilityState={{ selected: active }}
      onPress={() => setScreenState({ panel })}
      style={[styles.tab, active && styles.activeTab]}
    >
      <Text style={[styles.tabText, active && styles.activeTabText]}>{label}</Text>
    </Touchable>
  );
}

const TAB_HEIGHT = 32;
const CLOSE_SIZE = 44;

const styles = StyleSheet.create({
  fill: { flex: 1 },
  screen: { flex: 1, backgroundColor: '#000000', overflow: 'hidden' },
  column: { flex: 1, alignItems: 'center' },
  centred: { flex: 0, justifyContent: 'center' },
  columns: { flex: 1, flexDirection: 'row' },
  middle: { alignItems: 'center', justifyContent: 'center' },
  art: { alignItems: 'center', justifyContent: 'center', minHeight: 140, marginVertical: spacing.md },
  panel: { marginTop: spacing.sm },
  side: { flex: 1, paddingHorizontal: spacing.xl, paddingBottom: spacing.lg },
  beside: { justifyContent: 'center' },
  header: {
    alignSelf: 'stretch',
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingHorizontal: spacing.sm,
    paddingBottom: spacing.sm,
  },
  grabber: { width: 40, height: 5, borderRadius: 3, backgroundColor: 'rgba(255,255,255,0.40)' },
  closeLine: { height: CLOSE_SIZE, marginLeft: -spacing.sm, alignItems: 'flex-start' },
  close: { width: CLOSE_SIZE, height: CLOSE_SIZE, alignItems: 'center', justifyContent: 'center' },
  controls: { gap: spacing.md, paddingTop: spacing.sm },
  lowControls: { gap: spacing.sm, paddingTop: 0 },
  tabs: { flexDirection: 'row', gap: spacing.sm, paddingBottom: spacing.sm },
  tab: {
    height: TAB_HEIGHT,
    justifyContent: 'center',
    paddingHorizontal: spacing.md,
    borderRadius: TAB_HEIGHT / 2,
    backgroundColor: 'rgba(255,255,255,0.10)',
  },
  activeTab: { backgroundColor: c.textOnMedia },
  tabText: { ...font(type.subheadline), fontWeight: '600', color: c.textOnMedia },
  activeTabText: { color: '#111114' },
});
