import { Image } from 'react-native';
import { useTheme } from '@/theme/theme';
import mark from '../../assets/app/mark.png';

/** The app's mark: a Q around a play button. A picture, since the first page would otherwise load all that draws paths. */
export function LogoMark({ size, color }: { size: number; color?: string }) {
  const { c } = useTheme();
  return (
    <Image
      source={mark}
      tintColor={color ?? c.accent}
      style={{ width: size, height: size }}
      fadeDuration={0}
      aria-hidden
    />
  );
}
