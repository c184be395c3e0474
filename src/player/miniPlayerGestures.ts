import { Gesture } from 'react-native-gesture-handler';
import {
  interpolate,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
  withTiming,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { haptic } from '@/platform/haptics';
import { activePlayback, openFullPlayer } from '@/playback/player';
import { setPlayerState } from '@/playback/store';
import { easing } from '@/theme/easing';
import { isTV } from '@/theme/flags';
import { motion } from '@/theme/tokens';
import { dismisses, pullsOpen, swipedTo } from './miniPlayerRules';

/** The bar follows the finger with some resistance. */
const PULL_UP = 0.4;
const PULL_DOWN = 0.7;
const SWIPE = 0.35;
/** How far down a bar that is put away runs. */
const GONE_AT = 120;
const EXIT = { duration: motion.duration.fast, easing: easing.exit };

/** At once: a server that is slow to hear of it keeps no dead bar on the screen. */
export function closeMiniPlayer(): void {
  setPlayerState({ presentation: 'hidden' });
  void activePlayback.stop();
}

/** A pull up opens the player. Music is stopped by a pull down, and skipped by a swipe to the side. */
export function useBarGestures(isAudio: boolean) {
  const lift = useSharedValue(0);
  const shift = useSharedValue(0);
  const dismissed = () => {
    haptic('medium');
    closeMiniPlayer();
    // For the bar that comes next.
    lift.set(0);
  };
  const skip = (to: 'next' | 'previous') => {
    haptic('selection');
    activePlayback[to]();
  };
  const pull = Gesture.Pan()
    .enabled(!isTV)
    .activeOffsetY(isAudio ? [-12, 12] : -12)
    .failOffsetX([-20, 20])
    .onUpdate(({ translationY: y }) => lift.set(y < 0 ? y * PULL_UP : isAudio ? y * PULL_DOWN : 0))
    .onEnd(({ translationY, velocityY }) => {
      if (isAudio && dismisses(translationY, velocityY)) {
        lift.set(
          withTiming(GONE_AT, EXIT, (finished) => {
            if (finished) scheduleOnRN(dismissed);
          }),
        );
        return;
      }
      lift.set(withSpring(0, { ...motion.spring.smooth, velocity: velocityY }));
      if (pullsOpen(translationY, velocityY)) scheduleOnRN(openFullPlayer);
    });
  const swipe = Gesture.Pan()
    .enabled(!isTV && isAudio)
    .activeOffsetX([-16, 16])
    .failOffsetY([-12, 12])
    .onUpdate(({ translationX }) => shift.set(translationX * SWIPE))
    .onEnd(({ translationX, velocityX }) => {
      shift.set(withSpring(0, { ...motion.spring.snappy, velocity: velocityX }));
      const to = swipedTo(translationX, velocityX);
      if (to) scheduleOnRN(skip, to);
    });
  const lifted = useAnimatedStyle(() => ({
    transform: [{ translateY: lift.get() }],
    opacity: interpolate(lift.get(), [0, 80], [1, 0.4], 'clamp'),
  }));
  const shifted = useAnimatedStyle(() => ({ transform: [{ translateX: shift.get() }] }));
  return { gesture: Gesture.Race(pull, swipe), lifted, shifted };
}
