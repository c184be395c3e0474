import { Text, View } from 'react-native';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, spacing, type } from '@/theme/tokens';
import { Icon, type IconName } from '@/ui/icon';

/** A line of text among the rows of a page. */
export function Note({ text, icon, warns = false }: { text: string; icon?: IconName; warns?: boolean }) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const sign = icon ?? (warns ? 'exclamationmark.triangle' : undefined);
  const color = warns ? c.warning : c.text2;
  return (
    <View accessible accessibilityRole={warns ? 'alert' : undefined} style={styles.line}>
      {sign && <Icon name={sign} size={scaled(iconSize.sm)} color={color} />}
      <Text style={[styles.text, { color }]}>{text}</Text>
    </View>
  );
}

const makeStyles = createStyles(() => ({
  line: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: scaled(spacing.md),
    paddingHorizontal: scaled(spacing.lg),
    paddingVertical: scaled(spacing.md),
  },
  text: { ...font(type.subheadline), flex: 1 },
}));
