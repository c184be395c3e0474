import { Text, View } from 'react-native';
import { useStyles, useTheme } from '@/theme/theme';
import { Icon } from '@/ui/icon';
import { makeSettingsStyles, ROW_ICON } from '@/ui/settingsStyles';
import { isLit, Touchable } from '@/ui/touchable';

type TickRowProps = {
  label: string;
  detail?: string;
  checked: boolean;
  onPress: () => void;
  /** No separator under the row. */
  last: boolean;
};

/** One of several that may be chosen together. */
export function TickRow({ label, detail, checked, onPress, last }: TickRowProps) {
  const { c } = useTheme();
  const styles = useStyles(makeSettingsStyles);
  return (
    <Touchable
      kind="row"
      onPress={onPress}
      accessibilityRole="checkbox"
      accessibilityLabel={detail ? `${label}, ${detail}` : label}
      accessibilityState={{ checked }}
      style={(state) => [styles.rowPad, isLit(state) && styles.rowPressed]}
    >
      <View style={[styles.leading, BARE]}>
        <Icon
          name={checked ? 'checkmark.circle.fill' : 'circle'}
          size={ROW_ICON}
          color={checked ? c.accent : c.text3}
        />
      </View>
      <View style={[styles.row, styles.rowBody, !last && styles.rowBorder]}>
        <View style={styles.labels}>
          <Text numberOfLines={1} style={styles.label}>
            {label}
          </Text>
          {!!detail && (
            <Text numberOfLines={1} style={styles.detail}>
              {detail}
            </Text>
          )}
        </View>
      </View>
    </Touchable>
  );
}

const BARE = { backgroundColor: 'transparent' } as const;
