import { router } from 'expo-router';
import { Text } from 'react-native';
import { useReplacedTab } from '@/navigation/placement';
import { tabRootHref } from '@/navigation/tabRoots';
import { TAB_INFO } from '@/navigation/tabs';
import { font } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { radius, sizes, spacing, type } from '@/theme/tokens';
import { Icon } from '@/ui/icon';
import { Touchable } from '@/ui/touchable';

/** Home's way to the libraries, while an extension's page stands in their tab. */
export function LibraryHeaderButton() {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  if (useReplacedTab() !== '(library)') return null;
  const { icon, title } = TAB_INFO['(library)'];
  return (
    <Touchable
      kind="button"
      radius={radius.pill}
      hitSlop={6}
      accessibilityRole="button"
      accessibilityLabel={title}
      accessibilityHint="Opens your libraries"
      onPress={() => router.push(tabRootHref('library', '(library)'))}
      style={styles.pill}
    >
      <Icon name={icon} size={16} color={c.accent} weight="semibold" />
      <Text style={styles.label}>{title}</Text>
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
