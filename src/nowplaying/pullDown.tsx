import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Gesture, GestureDetector } from 'react-native-gesture-handler';
import { type SharedValue, withSpring, withTiming } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { easing } from '@/theme/easing';
import { useWindowFrame } from '@/theme/layout';
import { motion } from '@/theme/tokens';
import { minimize } from './leaving';

/** How far (points) or fast (points a second) a finger must go down to put the player away. */
const DISTANCE = 140;
const VELOCITY = 900;
const EXIT = { duration: motion.duration.base, easing: easing.exit };

type Props = { dragY: SharedValue<number>; style?: StyleProp<ViewStyle>; children: ReactNode };

/** The part of the screen by which the player is pulled down. */
export function PullDown({ dragY, style, children }: Props) {
  const { height } = useWindowFrame();
  const pull = Gesture.Pan()
    .activeOffsetY(20)
    .failOffsetY(-20)
    .failOffsetX([-24, 24])
    .onUpdate(({ translationY }) => dragY.set(Math.max(0, translationY)))
    .onEnd(({ translationY, velocityY }) => {
      if (translationY > DISTANCE || velocityY > VELOCITY) {
        dragY.set(withTiming(height, EXIT));
        scheduleOnRN(minimize);
      } else dragY.set(withSpring(0, { ...motion.spring.sheet, velocity: velocityY }));
    });
  return (
    <GestureDetector gesture={pull}>
      <View style={[styles.area, style]}>{children}</View>
    </GestureDetector>
  );
}

const styles = StyleSheet.create({ area: { alignSelf: 'stretch', alignItems: 'center' } });
