import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useEffect } from 'react';
import { StyleSheet } from 'react-native';
import Animated, {
  useAnimatedStyle,
  useReducedMotion,
  useSharedValue,
  withSpring,
} from 'react-native-reanimated';
import { usePlayerStore } from '@/playback/store';
import { motion, radius } from '@/theme/tokens';
import { ItemImage } from '@/ui/itemImage';
import { ART_MAX } from './layout';

const AT_REST = 0.88;

/** The cover, which draws back while the music is paused. */
export function Cover({ item, size }: { item: BaseItemDto; size: number }) {
  const isUp = usePlayerStore(({ playing, status }) => playing || status === 'loading');
  const still = useReducedMotion();
  const scale = useSharedValue(isUp ? 1 : AT_REST);
  useEffect(() => {
    const to = isUp ? 1 : AT_REST;
    scale.set(still ? to : withSpring(to, motion.spring.smooth));
  }, [isUp, still, scale]);
  const scaling = useAnimatedStyle(() => ({ transform: [{ scale: scale.get() }] }));
  return (
    <Animated.View style={[styles.art, { width: size, height: size }, scaling]}>
      <ItemImage
        item={item}
        variant="square"
        width={size}
        requestWidth={ART_MAX}
        aspectRatio={1}
        rounded={radius.xl}
      />
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  art: {
    borderRadius: radius.xl,
    backgroundColor: '#111114',
    boxShadow: '0 12px 24px rgba(0,0,0,0.45)',
  },
});
