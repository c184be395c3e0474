import { type DimensionValue, View } from 'react-native';
import { progressOf } from '@/iptv/progress';
import { isTV } from '@/theme/flags';
import { scaled } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { mediaColors, radius } from '@/theme/tokens';

type ProgressTrackProps = {
  programme: { start: number; stop: number };
  now: number;
  /** All that is there, by default. */
  width?: DimensionValue;
};

/** How much of a programme is over. */
export function ProgressTrack({ programme, now, width }: ProgressTrackProps) {
  const { c } = useTheme();
  const share = Math.round(progressOf(programme, now) * 100);
  const line = { height: scaled(3), borderRadius: radius.pill };
  return (
    <View
      style={[
        line,
        width === undefined ? { flex: 1 } : { width },
        // On a TV it must also show on a row that has the focus.
        { backgroundColor: isTV ? mediaColors.tvTrack : c.surface3, overflow: 'hidden' },
      ]}
    >
      <View style={[line, { width: `${share}%`, backgroundColor: c.accent }]} />
    </View>
  );
}
