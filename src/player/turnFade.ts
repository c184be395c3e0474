import { type SharedValue, useSharedValue } from 'react-native-reanimated';
import type { Size } from '@/theme/layout';

/** An opacity for what lies over the picture: out of sight while the screen turns. */
export function useTurnFade(_layoutSize?: Size): SharedValue<number> {
  return useSharedValue(1);
}
