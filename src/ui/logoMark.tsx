import Svg, { Path } from 'react-native-svg';
import { useTheme } from '@/theme/theme';

/** The app's mark: a Q around a play button. */
export function LogoMark({ size, color }: { size: number; color?: string }) {
  const { c } = useTheme();
  const fill = color ?? c.accent;
  return (
    <Svg width={size} height={size} viewBox="0 0 64 64" aria-hidden>
      <Path
        d="M38 54A24 24 0 1 1 54 38M43.5 43.5L57 57"
        fill="none"
        stroke={fill}
        strokeWidth={7}
        strokeLinecap="round"
      />
      <Path d="M25 22.6v16.8a2 2 0 0 0 3 1.7l14-8.4a2 2 0 0 0 0-3.4L28 20.9a2 2 0 0 0-3 1.7z" fill={fill} />
    </Svg>
  );
}
