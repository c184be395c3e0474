import { type ReactNode, useEffect } from 'react';
import { StyleSheet } from 'react-native';
import Animated, { FadeOut, useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import { motion } from '@/theme/tokens';

/** What the player offers over the picture comes and goes softly, and can take the focus at once. */
export function FadingPrompt({ children }: { children: ReactNode }) {
  const opacity = useSharedValue(0);
  const fade = useAnimatedStyle(() => ({ opacity: opacity.get() }));
  // An entering animation would keep the view from the focus until it has begun.
  useEffect(() => opacity.set(withTiming(1, { duration: motion.duration.base })), [opacity]);
  return (
    <Animated.View exiting={FadeOut.duration(motion.duration.fast)} style={styles.prompt}>
      <Animated.View style={[styles.prompt, fade]}>{children}</Animated.View>
    </Animated.View>
  );
}

const styles = StyleSheet.create({ prompt: { flexShrink: 1 } });
