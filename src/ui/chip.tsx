import type { ViewStyle } from 'react-native';
import type { IconName } from './icon';

export type ChipProps = {
  label: string;
  icon?: IconName;
  /** Left out for a plain action such as "Clear". */
  selected?: boolean;
  onPress: () => void;
  accessibilityLabel?: string;
};

export function Chip(_props: ChipProps) {
  return null;
}

/** What a horizontal row of chips needs around them on a TV; null elsewhere. */
export function chipRowTV(): ViewStyle | null {
  return null;
}
