import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { Gesture, GestureDetector } from 'react-native-gesture-handler';
import Animated, {
  clamp,
  useAnimatedReaction,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import {
  audibleLevel,
  setVolumeLevel,
  stepAppVolume,
  toggleAppMute,
  useVolume,
  volumeIcon,
  volumeText,
} from '@/playback/volume';
import { features } from '@/theme/flags';
import { motion, spacing } from '@/theme/tokens';
import { Icon } from '@/ui/icon';
import { Touchable } from '@/ui/touchable';

type Colors = { tint: string; track: string };

export type VolumeControlProps = {
  colors: Colors;
  sliderWidth?: number;
  glyph?: number;
  size?: number;
  /** True while the slider is held. */
  onAdjusting?: (adjusting: boolean) => void;
  /** After a press of the mute button. */
  onChange?: () => void;
};

/** The app's own volume, where it has one. */
export function VolumeControl({
  colors,
  sliderWidth = 96,
  glyph = 20,
  size = 36,
  onAdjusting,
  onChange,
}: VolumeControlProps) {
  if (!features.inAppVolume) return null;
  return (
    <View style={styles.control}>
      <VolumeButton color={colors.tint} glyph={glyph} size={size} onPress={onChange} />
      <VolumeSlider colors={colors} width={sliderWidth} onAdjusting={onAdjusting} />
    </View>
  );
}

type VolumeButtonProps = { color: string; glyph: number; size: number; onPress?: () => void };

export function VolumeButton({ color, glyph, size, onPress }: VolumeButtonProps) {
  const volume = useVolume();
  return (
    <Touchable
      kind="icon"
      radius={size / 2}
      hitSlop={4}
      accessibilityRole="button"
      accessibilityLabel={volume.muted ? 'Unmute' : 'Mute'}
      onPress={() => {
        toggleAppMute();
        onPress?.();
      }}
      style={[styles.button, { width: size, height: size }]}
    >
      <Icon name={volumeIcon(volume)} size={glyph} color={color} />
    </Touchable>
  );
}

const nothing = () => {};
const TRACK = 4;
const TRACK_ACTIVE = 6;
const THUMB = 12;
const SPRING = motion.spring.snappy;
const REACH = { top: spacing.sm, bottom: spacing.sm };

type VolumeSliderProps = { colors: Colors; width: number; onAdjusting?: (adjusting: boolean) => void };

export function VolumeSlider({ colors, width, onAdjusting = nothing }: VolumeSliderProps) {
  const volume = useVolume();
  const level = audibleLevel(volume);
  const progress = useSharedValue(level);
  const active = useSharedValue(0);
  const held = useSharedValue(false);
  useEffect(() => {
    if (!held.get()) progress.set(level);
  }, [level, held, progress]);

  // The store hears of whole percents only.
  useAnimatedReaction(
    () => (held.get() ? Math.round(progress.get() * 100) : null),
    (percent, before) => {
      if (percent !== null && percent !== before) scheduleOnRN(setVolumeLevel, percent / 100);
    },
  );
  const pan = Gesture.Pan()
    .minDistance(0)
    .hitSlop(REACH)
    .onBegin(({ x }) => {
      held.set(true);
      active.set(withSpring(1, SPRING));
      progress.set(clamp(x / width, 0, 1));
      scheduleOnRN(onAdjusting, true);
    })
    .onUpdate(({ x }) => progress.set(clamp(x / width, 0, 1)))
    .onFinalize(() => {
      if (!held.get()) return;
      held.set(false);
      active.set(withSpring(0, SPRING));
      scheduleOnRN(setVolumeLevel, progress.get());
      scheduleOnRN(onAdjusting, false);
    });

  const growth = useAnimatedStyle(() => ({
    transform: [{ scaleY: 1 + active.get() * (TRACK_ACTIVE / TRACK - 1) }],
  }));
  const fill = useAnimatedStyle(() => ({ transform: [{ translateX: (progress.get() - 1) * width }] }));
  const thumb = useAnimatedStyle(() => ({
    transform: [{ translateX: progress.get() * width - THUMB / 2 }, { scale: 1 + active.get() * 0.15 }],
  }));
  return (
    <GestureDetector gesture={pan}>
      <View
        accessible
        accessibilityRole="adjustable"
        accessibilityLabel="Volume"
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={Math.round(level * 100)}
        aria-valuetext={volumeText(volume)}
        accessibilityActions={[{ name: 'increment' }, { name: 'decrement' }]}
        onAccessibilityAction={({ nativeEvent }) =>
          stepAppVolume(nativeEvent.actionName === 'increment' ? 1 : -1)
        }
        style={[styles.slider, { width }]}
      >
        <Animated.View style={[styles.track, { backgroundColor: colors.track }, growth]}>
          <Animated.View style={[StyleSheet.absoluteFill, { backgroundColor: colors.tint }, fill]} />
        </Animated.View>
        <Animated.View style={[styles.thumb, { backgroundColor: colors.tint }, thumb]} />
      </View>
    </GestureDetector>
  );
}

const styles = StyleSheet.create({
  control: { flexDirection: 'row', alignItems: 'center', gap: spacing.xs },
  button: { alignItems: 'center', justifyContent: 'center' },
  slider: { height: 28, justifyContent: 'center' },
  track: { height: TRACK, borderRadius: TRACK / 2, overflow: 'hidden' },
  thumb: {
    position: 'absolute',
    left: 0,
    width: THUMB,
    height: THUMB,
    borderRadius: THUMB / 2,
    boxShadow: '0 1px 3px rgba(0,0,0,0.3)',
  },
});
