import { View } from 'react-native';
import Svg, { Path } from 'react-native-svg';
import { mediaColors, radius } from '@/theme/tokens';
import { qrRuns } from './qrRuns';

/** Scanners need this much white around the code, in modules. */
const QUIET_ZONE = 4;

/** As large as `size` lets whole points be. Dark on white in every theme: many scanners read nothing else. */
export function QrCode({ value, size, label }: { value: string; size: number; label: string }) {
  const { count, rows } = qrRuns(value);
  const modules = count + 2 * QUIET_ZONE;
  const side = modules * Math.max(1, Math.floor(size / modules));
  const dark = rows.flatMap((runs, y) =>
    runs.map(([x, length]) => `M${x + QUIET_ZONE} ${y + QUIET_ZONE}h${length}v1h-${length}z`),
  );
  return (
    <View
      accessible
      accessibilityRole="image"
      accessibilityLabel={label}
      style={{ borderRadius: radius.md, overflow: 'hidden', backgroundColor: mediaColors.white }}
    >
      <Svg width={side} height={side} viewBox={`0 0 ${modules} ${modules}`} aria-hidden>
        <Path d={dark.join('')} fill={mediaColors.black} />
      </Svg>
    </View>
  );
}
