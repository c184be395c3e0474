import { Text } from 'react-native';
import { font } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { radius, sizes, spacing, type } from '@/theme/tokens';
import { openTogetherSheet, pastLobby, useTogetherStore } from '@/together/store';
import { Icon } from '@/ui/icon';
import { Touchable } from '@/ui/touchable';

/** In Home's header. */
export function TogetherHeaderButton() {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const isTogether = useTogetherStore(pastLobby);
  return (
    <Touchable
      kind="button"
      radius={radius.pill}
      hitSlop={6}
      accessibilityRole="button"
      accessibilityLabel="Together"
      accessibilityHint="Join or start a session"
      onPress={() => openTogetherSheet('hub')}
      style={styles.pill}
    >
      <Icon name={isTogether ? 'person.2.fill' : 'person.2'} size={16} color={c.accent} weight="semibold" />
      <Text style={styles.label}>Together</Text>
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
