import { StyleSheet } from 'react-native';
import { haptic } from '@/platform/haptics';
import { layout } from '@/theme/layout';
import { scaled } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { iconSize, radius } from '@/theme/tokens';
import { Icon, type IconName } from '@/ui/icon';
import { Touchable } from '@/ui/touchable';

type ControlProps = {
  icon: IconName;
  label: string;
  onPress: () => void;
  big?: boolean;
  selected?: boolean;
};

/** A round button that is found without looking: it answers to the hand. */
export function Control({ icon, label, onPress, big = false, selected = false }: ControlProps) {
  const { c } = useTheme();
  const press = () => {
    haptic('light');
    onPress();
  };
  return (
    <Touchable
      kind="icon"
      radius={radius.pill}
      firstFocus={big}
      containerStyle={big ? styles.firm : styles.place}
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ selected }}
      onPress={press}
      style={({ pressed, hovered }) => [
        styles.disc,
        (pressed || hovered || selected) && { backgroundColor: c.surface3 },
        big && { backgroundColor: pressed ? c.accentPressed : c.accent },
      ]}
    >
      <Icon name={icon} size={big ? BIG_GLYPH : GLYPH} color={big ? c.onAccent : c.text} weight="semibold" />
    </Touchable>
  );
}

const SIZE = scaled(Math.max(layout.minTouchTarget, 48));
const BIG = scaled(76);
const GLYPH = scaled(iconSize.lg);
const BIG_GLYPH = scaled(44);

const styles = StyleSheet.create({
  // On a narrow phone they move together.
  place: { width: SIZE, flexShrink: 1 },
  firm: { width: BIG },
  disc: {
    width: '100%',
    aspectRatio: 1,
    borderRadius: radius.pill,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
