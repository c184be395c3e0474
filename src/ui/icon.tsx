import { View } from 'react-native';
import type { IconName } from './iconNames';

export { ANDROID_SYMBOLS, type IconName, isIconName } from './iconNames';

export type IconProps = {
  name: IconName | (string & {});
  size: number;
  color: string;
  weight?: 'semibold' | 'bold';
};

export function Icon({ size }: IconProps) {
  return <View style={{ width: size, height: size }} />;
}
