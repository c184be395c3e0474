import { StyleSheet, View } from 'react-native';
import { Gesture, GestureDetector } from 'react-native-gesture-handler';
import { type SharedValue, withSpring, withTiming } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { useSessionStore } from '@/accounts/session';
import { isLive, playerState } from '@/playback/store';
import { usePlaybackSettings } from '@/settings/playback';
import { easing } from '@/theme/easing';
import { useWindowFrame } from '@/theme/layout';
import { motion } from '@/theme/tokens';
import { minimizePlayer } from './leaving';
import { sendTapSeek, setFit } from './screenState';
import { TOUCH_TIMING, tapZone } from './tapZones';

const TAP_MS = 300;
const PAN_START = 24;
const MINIMIZE = { distance: 140, velocity: 900 };
const PINCH = { fill: 1.08, fit: 0.92 };
const AWAY = { duration: motion.duration.base, easing: easing.exit };

function tapAt(x: number, width: number): void {
  const { skipBackSeconds: left, skipForwardSeconds: right } = usePlaybackSettings.getState();
  sendTapSeek({
    type: 'tap',
    zone: tapZone(x, width),
    live: isLive(playerState().now),
    now: Date.now(),
    step: { left, right },
    timing: TOUCH_TIMING,
  });
}

/**
 * Hears the fingers on the picture: taps show the controls and seek, a pinch fills the screen, and a drag down pulls
 * the whole player (`dragY`) away into the mini player.
 */
export function TouchLayer({ dragY }: { dragY: SharedValue<number> }) {
  const { width, height } = useWindowFrame();
  const minimizes = useSessionStore(({ session }) => session !== null);

  const tap = Gesture.Tap()
    .maxDuration(TAP_MS)
    .onEnd(({ x }, done) => {
      if (done) scheduleOnRN(tapAt, x, width);
    });
  const pan = Gesture.Pan()
    .activeOffsetY(PAN_START)
    .failOffsetY(-PAN_START)
    .failOffsetX([-PAN_START, PAN_START])
    .onUpdate(({ translationY }) => dragY.set(Math.max(0, translationY)))
    .onEnd(({ translationY, velocityY }) => {
      if (minimizes && (translationY > MINIMIZE.distance || velocityY > MINIMIZE.velocity)) {
        dragY.set(withTiming(height, AWAY));
        scheduleOnRN(minimizePlayer);
      } else dragY.set(withSpring(0, { ...motion.spring.sheet, velocity: velocityY }));
    });
  const pinch = Gesture.Pinch().onEnd(({ scale }) => {
    if (scale > PINCH.fill) scheduleOnRN(setFit, 'cover');
    else if (scale < PINCH.fit) scheduleOnRN(setFit, 'contain');
  });
  return (
    <GestureDetector gesture={Gesture.Simultaneous(Gesture.Race(pan, tap), pinch)}>
      <View accessible={false} style={StyleSheet.absoluteFill} />
    </GestureDetector>
  );
}
