import { StyleSheet, Text } from 'react-native';
import { font, scaled } from '@/theme/text';
import { radius, spacing, type } from '@/theme/tokens';
import { isTvModern } from '@/theme/tvLook';
import { Touchable } from '@/ui/touchable';
import { FadingPrompt } from './fadingPrompt';
import { PlayerAction } from './roundButton';
import { player } from './tokens';

export type SkipPillProps = {
  label: string;
  onPress: () => void;
  preferredFocus?: boolean;
  onFocusChange?: (focused: boolean) => void;
};

/** Offers to jump over the intro, the credits or whatever else the segment under the position is. */
export function SkipPill({ label, onPress, preferredFocus, onFocusChange }: SkipPillProps) {
  if (isTvModern)
    return (
      <PlayerAction
        variant="primary"
        label={label}
        onPress={onPress}
        preferredFocus={preferredFocus}
        onFocusChange={onFocusChange}
      />
    );
  return (
    <FadingPrompt>
      <Touchable
        kind="button"
        radius={radius.pill}
        accessibilityRole="button"
        accessibilityLabel={label}
        hasTVPreferredFocus={preferredFocus}
        onFocus={() => onFocusChange?.(true)}
        onBlur={() => onFocusChange?.(false)}
        onPress={onPress}
        style={styles.pill}
      >
        <Text style={styles.text}>{label}</Text>
      </Touchable>
    </FadingPrompt>
  );
}

const styles = StyleSheet.create({
  pill: {
    minHeight: scaled(44),
    justifyContent: 'center',
    paddingHorizontal: scaled(spacing.xl),
    borderRadius: radius.pill,
    backgroundColor: player.skipPill,
  },
  text: { ...font({ ...type.headline, fontSize: 15 }), color: player.skipPillText },
});
