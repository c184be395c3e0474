import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { isTV } from '@/theme/flags';
import { useStyles, useTheme } from '@/theme/theme';
import { iconSize, radius, sizes, spacing } from '@/theme/tokens';
import { Icon, type IconName } from '@/ui/icon';
import { makeSettingsStyles } from '@/ui/settingsStyles';
import { gap, length, makeAdminStyles } from './styles';

export type Tone = 'neutral' | 'accent' | 'success' | 'warning' | 'danger';

const useToneColor = (tone: Tone): string => {
  const { c } = useTheme();
  return tone === 'neutral' ? c.text2 : c[tone];
};

/** A word about something's state. */
export function Badge({ label, tone = 'neutral', icon }: { label: string; tone?: Tone; icon?: IconName }) {
  const { c } = useTheme();
  const { note } = useStyles(makeAdminStyles);
  const color = useToneColor(tone);
  return (
    <View style={[styles.badge, { backgroundColor: tone === 'accent' ? c.accentSoft : c.surface2 }]}>
      {icon && <Icon name={icon} size={length(iconSize.xs, 22)} color={color} weight="semibold" grows />}
      <Text numberOfLines={1} style={[note, styles.badgeText, { color }]}>
        {label}
      </Text>
    </View>
  );
}

/** How much of a whole; `value` goes from 0 to 1. */
export function Bar({ value, tone = 'accent', label }: { value: number; tone?: Tone; label: string }) {
  const { c } = useTheme();
  const backgroundColor = useToneColor(tone);
  const now = Math.round(Math.min(1, Math.max(0, value)) * 100);
  return (
    <View
      accessible
      accessibilityRole="progressbar"
      accessibilityLabel={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={now}
      style={[styles.bar, { backgroundColor: c.surface3 }]}
    >
      <View style={[styles.bar, { width: `${now}%`, backgroundColor }]} />
    </View>
  );
}

export function Fact({ label, value, mono }: { label: string; value: string; mono?: boolean }) {
  const styles = useStyles(makeAdminStyles);
  return (
    <View accessible accessibilityLabel={`${label}: ${value}`} style={[styles.ends, baseline]}>
      <Text style={[styles.text, styles.quiet]}>{label}</Text>
      <Text selectable={!isTV} numberOfLines={2} style={[styles.text, factValue, mono && styles.mono]}>
        {value}
      </Text>
    </View>
  );
}
const baseline = { alignItems: 'baseline' } as const;
const factValue = { flexShrink: 1, marginLeft: 'auto', textAlign: 'right' } as const;

export function SectionHeader({ title, action }: { title: string; action?: ReactNode }) {
  const { sectionTitle } = useStyles(makeSettingsStyles);
  return (
    <View style={styles.header}>
      <Text accessibilityRole="header" style={sectionTitle}>
        {title.toUpperCase()}
      </Text>
      {action}
    </View>
  );
}

/** How fresh a list is that is read again and again; `at` is the time of its last answer. */
export function LiveNote({ at, live, error }: { at: number; live: boolean; error: boolean }) {
  const { c } = useTheme();
  const { note } = useStyles(makeAdminStyles);
  if (!at) return null;
  const time = new Date(at).toLocaleTimeString();
  const [color, text] = error
    ? [c.warning, `Could not refresh. Last update ${time}`]
    : live
      ? [c.success, `Live. Updated ${time}`]
      : [c.text3, `Updated ${time}`];
  return (
    <View style={styles.live}>
      <View style={[styles.dot, { backgroundColor: color }]} />
      <Text style={note}>{text}</Text>
    </View>
  );
}

const dot = length(8, 12);

const styles = StyleSheet.create({
  badge: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    gap: length(spacing.xs, 8),
    paddingHorizontal: length(spacing.sm, 14),
    paddingVertical: length(3, 4),
    borderRadius: radius.pill,
    maxWidth: '100%',
  },
  badgeText: { fontWeight: '600', flexShrink: 1 },
  bar: { height: length(sizes.progress, 6), borderRadius: radius.pill, overflow: 'hidden' },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    minHeight: length(32, 40),
  },
  live: { flexDirection: 'row', alignItems: 'center', gap: gap.lines },
  dot: { width: dot, height: dot, borderRadius: dot / 2 },
});
