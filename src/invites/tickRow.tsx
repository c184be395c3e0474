import { Text, View } from 'react-native';
import { isTV } from '@/theme/flags';
import { scaled } from '@/theme/text';
import { useStyles, useTheme } from '@/theme/theme';
import { iconSize } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Icon } from '@/ui/icon';
import { makeSettingsStyles } from '@/ui/settingsStyles';
import { Touchable } from '@/ui/touchable';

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
      style={({ pressed, hovered, focused }) => [
        styles.rowPad,
        (pressed || hovered || (focused && !isTV)) && styles.rowPressed,
      ]}
    >
      <View style={[styles.leading, BARE]}>
        <Icon
          name={checked ? 'checkmark.circle.fill' : 'circle'}
          size={isTvModern ? u(34) : scaled(iconSize.md)}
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
