import { type ReactNode, useEffect, useState } from 'react';
import { type PointerEvent, StyleSheet, View } from 'react-native';
import Animated, {
  type SharedValue,
  useAnimatedStyle,
  useReducedMotion,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { StatusBar } from '@/platform/colorScheme';
import { KeyInputView } from '@/platform/keyInput';
import { OWNS_MEDIA_KEYS } from '@/platform/tv';
import { useShowsPause } from '@/playback/groupGates';
import { isLive, playerState, usePlayerStore } from '@/playback/store';
import { easing } from '@/theme/easing';
import { isTV } from '@/theme/flags';
import { useWindowFrame } from '@/theme/layout';
import { darkTheme, ThemeContext } from '@/theme/theme';
import { mediaColors, motion, spacing } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvFocusGuide } from '@/tvfocus/page';
import { useTvBack, useTvRemote } from '@/tvfocus/remote';
import { ToastHost } from '@/ui/toastHost';
import { Touchable } from '@/ui/touchable';
import { getEngine } from '@/video/engine';
import { VideoSurface } from '@/video/videoSurface';
import { SeekBubbles } from './bubbles';
import { Controls } from './controls';
import { ErrorCard } from './errorCard';
import { hearKeyboard } from './keyboard';
import { usePresence } from './leaving';
import { selectLive } from './live';
import { ZapBanner } from './liveParts';
import { transportSizes, usePillRoom, usePlayerInsets } from './metrics';
import { OptionSheets } from './optionSheets';
import { PromptArea, usePrompt } from './prompts';
import { hearRemote, pressKey } from './remoteKeys';
import { playerFocusOwner } from './remoteRules';
import { togglePlay, usePlayerScreen, wakeControls } from './screenState';
import { useRaised, useScreenTimers } from './screenTimers';
import { SubtitleOverlay } from './subtitleOverlay';
import { PeekLine } from './timeLine';
import { player, playerTvModern, pt } from './tokens';
import { TouchLayer } from './touchLayer';
import { BusySign } from './transport';
import { useTurnFade } from './turnFade';

export { videoSession } from '@/video/session';

/** The full-screen player of everything that has a picture. */
export function PlayerScreen() {
  usePresence();
  useScreenTimers();
  const controlsVisible = usePlayerScreen((state) => state.controlsVisible);
  const toastOffset = useToastOffset();
  const dragY = useSharedValue(0);
  const turn = useTurnFade(useWindowFrame());
  return (
    <ThemeContext value={darkTheme}>
      <StatusBar style="light" hidden={!controlsVisible} animated />
      <Frame dragY={dragY}>
        <Picture />
        {!isTV && <TouchLayer dragY={dragY} />}
        <Overlays turn={turn} />
        <ToastHost overlay offset={toastOffset} />
      </Frame>
      <OptionSheets />
    </ThemeContext>
  );
}

const TOAST_OFFSET = player.closeSize + 2 * spacing.sm + spacing.xxxl;

/** Toasts stand below the top bar, which has a row more in a narrow window, and there also below the pill. */
function useToastOffset(): number {
  const { narrow } = usePlayerInsets();
  const pillRoom = usePillRoom();
  return narrow ? TOAST_OFFSET + spacing.xxl + pillRoom : TOAST_OFFSET;
}

const MOUSE_WAKES_EVERY_MS = 400;

/** Follows a finger that pulls the player down, and hears keys, remote and mouse. */
function Frame({ dragY, children }: { dragY: SharedValue<number>; children: ReactNode }) {
  const hears = usePlayerScreen((state) => state.sheet === null);
  const { height } = useWindowFrame();
  const reduceMotion = useReducedMotion();
  const lastMove = useSharedValue(0);
  useTvRemote(hears, hearRemote);
  useTvBack(true, () => pressKey('back'));
  const dragged = useAnimatedStyle(() => ({
    transform: [{ translateY: dragY.get() }],
    opacity: reduceMotion ? 1 - Math.min(0.6, dragY.get() / Math.max(1, height)) : 1,
  }));
  const move = ({ nativeEvent: { pointerType } }: PointerEvent) => {
    const now = Date.now();
    if (pointerType === 'touch' || now - lastMove.get() < MOUSE_WAKES_EVERY_MS) return;
    lastMove.set(now);
    wakeControls();
  };
  return (
    <KeyInputView enabled={hears} onKey={hearKeyboard} style={styles.fill}>
      <Animated.View {...OWNS_MEDIA_KEYS} onPointerMove={move} style={[styles.frame, dragged]}>
        <TvFocusGuide trapFocus autoFocus style={styles.fill}>
          {children}
        </TvFocusGuide>
      </Animated.View>
    </KeyInputView>
  );
}

function Picture() {
  const fit = usePlayerScreen((state) => state.fit);
  const hasPicture = usePlayerStore(({ now }) => now?.kind !== 'audio');
  // It takes a device a moment, in which the title is still being asked for.
  useEffect(() => {
    if (playerState().owner === 'video') getEngine().prepare();
  }, []);
  return (
    <View style={[StyleSheet.absoluteFill, styles.untouched]}>
      {hasPicture && <VideoSurface fit={fit} style={styles.fill} />}
    </View>
  );
}

/** What lies over the picture, from the subtitles up to an error. */
function Overlays({ turn }: { turn: SharedValue<number> }) {
  const { side, bottom, narrow, low } = usePlayerInsets();
  const controlsVisible = usePlayerScreen((state) => state.controlsVisible);
  const promptFocused = usePlayerScreen((state) => state.promptFocused);
  const scrubbing = usePlayerScreen((state) => state.scrubbing);
  const seeking = usePlayerScreen((state) => state.tapSeek.phase === 'seeking');
  const live = usePlayerStore(({ now }) => isLive(now));
  const error = usePlayerStore(({ status }) => status === 'error');
  const prompt = usePrompt();
  const owner = playerFocusOwner({ controlsVisible, promptShown: prompt !== null, promptFocused, error });
  const turning = useAnimatedStyle(() => ({ opacity: turn.get() }));
  const raised = useRaised();
  const { height } = useWindowFrame();
  // The next-up card needs the place of the transport buttons.
  const crowded = low && prompt?.type === 'next';
  const controlsHeight = isTvModern ? u(playerTvModern.controlsHeight) : pt(low ? 96 : 132);
  const [promptTop, setPromptTop] = useState(height);
  const clearOfControls = bottom + (raised ? controlsHeight : spacing.xl);
  const clearOfPrompt = prompt?.type === 'next' || narrow ? height - promptTop + spacing.sm : 0;
  // A TV's card leaves them no room below the transport buttons.
  const isFull = isTV && raised && prompt?.type === 'next';
  const clearOfTransport = isFull ? (height + transportSizes.play) / 2 + spacing.sm : 0;
  return (
    <>
      {isTV && owner === 'layer' && <PressLayer />}
      {!controlsVisible && <BusySign />}
      <SeekBubbles />
      {isTV && !controlsVisible && <ZapBanner />}
      {!controlsVisible && seeking && !live && <PeekLine bottom={bottom} side={side} />}
      {isTV ? (
        controlsVisible && <Controls />
      ) : (
        <FadingControls visible={controlsVisible} crowded={crowded} turn={turn} />
      )}
      <Animated.View style={[StyleSheet.absoluteFill, styles.untouched, turning]}>
        {/* The preview of the seek bar takes their place. */}
        {!scrubbing && (
          <SubtitleOverlay bottom={Math.max(clearOfControls, clearOfPrompt, clearOfTransport)} />
        )}
      </Animated.View>
      <PromptArea
        prompt={prompt}
        takesFocus={isTV && owner === 'prompt'}
        turn={turn}
        onLayout={({ nativeEvent }) => setPromptTop(nativeEvent.layout.y)}
      />
      {error && <ErrorCard />}
    </>
  );
}

/** On a TV without controls, Select anywhere plays and pauses, or goes to the channels. */
function PressLayer() {
  const showsPause = useShowsPause();
  return (
    <Touchable
      ring={false}
      hasTVPreferredFocus
      accessibilityRole="button"
      accessibilityLabel={showsPause ? 'Pause' : 'Play'}
      containerStyle={StyleSheet.absoluteFill}
      style={styles.fill}
      onPress={() => {
        const { live } = playerState().now ?? {};
        if (live) selectLive(live);
        else togglePlay();
      }}
    />
  );
}

type FadingControlsProps = { visible: boolean; crowded: boolean; turn: SharedValue<number> };

/** Once faded they are gone: out of sight they would still follow the time, frame by frame. */
function FadingControls({ visible, crowded, turn }: FadingControlsProps) {
  const fade = useSharedValue(1);
  const [gone, setGone] = useState(false);
  if (visible && gone) setGone(false);
  useEffect(() => {
    const curve = visible ? easing.enter : easing.exit;
    const hidden = (finished?: boolean) => {
      'worklet';
      if (finished && !visible) scheduleOnRN(setGone, true);
    };
    fade.set(withTiming(Number(visible), { duration: motion.duration.fast, easing: curve }, hidden));
  }, [visible, fade]);
  const opacity = useAnimatedStyle(() => ({ opacity: fade.get() * turn.get() }));
  return (
    <Animated.View
      aria-hidden={!visible}
      // Not as a style: from an animated view the browser takes no "box-none" there, and the picture would hear no finger.
      pointerEvents={visible ? 'box-none' : 'none'}
      style={[StyleSheet.absoluteFill, opacity]}
    >
      {!gone && <Controls crowded={crowded} />}
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  frame: { flex: 1, backgroundColor: mediaColors.black, overflow: 'hidden' },
  untouched: { pointerEvents: 'none' },
});
