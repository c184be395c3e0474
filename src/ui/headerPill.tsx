import { Text } from 'react-native';
import { font } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { radius, sizes, spacing, type } from '@/theme/tokens';
import { Icon } from './icon';
import { Touchable } from './touchable';

type HeaderPillProps = { icon: string; label: string; hint: string; onPress(): void };

/** A button in Home's header. */
export function HeaderPill({ icon, label, hint, onPress }: HeaderPillProps) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  return (
    <Touchable
      kind="button"
      radius={radius.pill}
      hitSlop={6}
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityHint={hint}
      onPress={onPress}
      style={styles.pill}
    >
      <Icon name={icon} size={16} color={c.accent} weight="semibold" />
      <Text style={styles.label}>{label}</Text>
    </Touchable>
  );
}

const makeStyles = createStyles(({ c }) => ({
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.xs,
    minHeight: sizes.buttonSmall,
    paddingHorizontal: spacing.md,
    borderRadius: radius.pill,
    backgroundColor: c.accentSoft,
  },
  label: { ...font(type.subheadline), fontWeight: '600', color: c.accent },
}));
