import { View } from 'react-native';
import Svg, { Path } from 'react-native-svg';
import { encode } from 'uqr';
import { mediaColors } from '@/theme/tokens';

/** Scanners need this much white around the code, in modules. */
const QUIET_ZONE = 4;

/** Dark on white in every theme: many scanners read nothing else. */
export function QrCode({ value, size, label }: { value: string; size: number; label: string }) {
  const code = encode(value, { border: QUIET_ZONE });
  const modules = code.data.flatMap((row, y) =>
    row.flatMap((isDark, x) => (isDark ? `M${x} ${y}h1v1h-1z` : [])),
  );
  return (
    <View accessible accessibilityRole="image" accessibilityLabel={label}>
      <Svg width={size} height={size} viewBox={`0 0 ${code.size} ${code.size}`} aria-hidden>
        <Path d={`M0 0h${code.size}v${code.size}h-${code.size}z`} fill={mediaColors.white} />
        <Path d={modules.join('')} fill={mediaColors.black} />
      </Svg>
    </View>
  );
}
