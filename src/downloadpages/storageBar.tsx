import { Text, View } from 'react-native';
import { useDiskSpace } from '@/downloads/hooks';
import { font } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { radius, spacing, type } from '@/theme/tokens';
import { formatBytes } from '@/ui/format';

/** How full the device is, and how much of that is the app's. */
export function StorageBar({ appBytes }: { appBytes: number }) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const disk = useDiskSpace();
  if (!disk || disk.total <= 0) return null;
  const { free, total } = disk;
  const used = Math.max(0, total - free);
  const app = Math.min(appBytes, used);
  const share = (bytes: number) => `${Math.max(0, Math.min(100, (bytes / total) * 100))}%` as const;
  const [appText, freeText] = [app, free].map(formatBytes);
  return (
    <View
      accessible
      accessibilityLabel={`Storage. Quorvane uses ${appText}. ${freeText} free of ${formatBytes(total)}.`}
      style={styles.card}
    >
      <View style={styles.bar}>
        <View style={{ width: share(app), minWidth: app > 0 ? 3 : 0, backgroundColor: c.accent }} />
        <View style={{ width: share(used - app), backgroundColor: c.controlBorder }} />
      </View>
      <View style={styles.legend}>
        <Legend color={c.accent} label={`Quorvane ${appText}`} />
        <Legend color={c.controlBorder} label={`Other ${formatBytes(used - app)}`} />
        <Legend color={c.surface3} label={`Free ${freeText}`} />
      </View>
    </View>
  );
}

function Legend({ color, label }: { color: string; label: string }) {
  const styles = useStyles(makeStyles);
  return (
    <View style={styles.entry}>
      <View style={[styles.dot, { backgroundColor: color }]} />
      <Text style={styles.label}>{label}</Text>
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  card: { gap: spacing.md, padding: spacing.lg, borderRadius: radius.lg, backgroundColor: c.surface },
  bar: {
    flexDirection: 'row',
    height: 8,
    borderRadius: radius.xs,
    overflow: 'hidden',
    backgroundColor: c.surface3,
  },
  legend: { flexDirection: 'row', flexWrap: 'wrap', columnGap: spacing.lg, rowGap: spacing.xs },
  entry: { flexDirection: 'row', alignItems: 'center', gap: spacing.xs + 2 },
  dot: { width: 8, height: 8, borderRadius: radius.pill },
  label: { ...font(type.footnote, { tabular: true }), color: c.text2 },
}));
