import type { ReactNode, Ref } from 'react';
import { type StyleProp, StyleSheet, type View, type ViewStyle } from 'react-native';
import Animated from 'react-native-reanimated';
import { haptic as tap } from '@/platform/haptics';
import { layout } from '@/theme/layout';
import { isTvModern } from '@/theme/tvLook';
import { Glass } from '@/ui/glass';
import { Icon, type IconName } from '@/ui/icon';
import { Touchable } from '@/ui/touchable';
import { PlateIcon, TvActionBody, TvFocusPlate, useActionScale } from '@/ui/tvPlates';
import { c } from './tokens';

export type RoundButtonProps = {
  icon?: IconName;
  label: string;
  /** Of the disc; in the modern TV look of the square plate. */
  size: number;
  glyph: number;
  onPress: () => void;
  /** False leaves the disc without its fill. */
  glass?: boolean;
  /** A light tap to the hand with each press. */
  haptic?: boolean;
  style?: StyleProp<ViewStyle>;
  /** Drawn over the glyph. */
  children?: ReactNode;
  preferredFocus?: boolean;
  onFocusChange?: (focused: boolean) => void;
  /** Where the remote's down key leads from here. */
  nextFocusDown?: View | null;
  tvRef?: Ref<View>;
};

/** A button of a full-screen player that shows only a symbol. */
export function RoundButton({
  icon,
  label,
  size,
  glyph,
  onPress,
  glass = true,
  haptic,
  style,
  children,
  preferredFocus,
  onFocusChange,
  nextFocusDown,
  tvRef,
}: RoundButtonProps) {
  return (
    <Touchable
      kind={isTvModern ? 'plain' : 'icon'}
      ring={!isTvModern}
      radius={size / 2}
      hitSlop={Math.max(0, (layout.minTouchTarget - size) / 2)}
      containerStyle={style}
      accessibilityRole="button"
      accessibilityLabel={label}
      ref={tvRef}
      hasTVPreferredFocus={preferredFocus}
      nextFocusDown={nextFocusDown}
      onFocus={() => onFocusChange?.(true)}
      onBlur={() => onFocusChange?.(false)}
      onPress={() => {
        if (haptic) tap('light');
        onPress();
      }}
    >
      {isTvModern ? (
        <GlyphBox size={size}>
          {icon && <PlateIcon name={icon} size={glyph} rest={c.textOnMedia} />}
          {children}
        </GlyphBox>
      ) : (
        <Glass
          style={[
            styles.center,
            { width: size, height: size, borderRadius: size / 2 },
            !glass && styles.bare,
          ]}
        >
          {icon && <Icon name={icon} size={glyph} color={c.textOnMedia} weight="semibold" />}
          {children}
        </Glass>
      )}
    </Touchable>
  );
}

/** The plate that comes up behind a focused glyph in the modern TV look. */
function GlyphBox({ size, children }: { size: number; children: ReactNode }) {
  return (
    <Animated.View style={[styles.center, { width: size, height: size }, useActionScale()]}>
      <TvFocusPlate />
      {children}
    </Animated.View>
  );
}

export type PlayerActionProps = {
  label: string;
  icon?: IconName;
  variant?: 'text' | 'primary';
  onPress: () => void;
  onFocusChange?: (focused: boolean) => void;
  preferredFocus?: boolean;
  accessibilityLabel?: string;
};

/** A labelled action of the players in the modern TV look. */
export function PlayerAction({
  label,
  icon,
  variant = 'text',
  onPress,
  onFocusChange,
  preferredFocus,
  accessibilityLabel = label,
}: PlayerActionProps) {
  return (
    <Touchable
      ring={false}
      accessibilityRole="button"
      accessibilityLabel={accessibilityLabel}
      hasTVPreferredFocus={preferredFocus}
      onFocus={() => onFocusChange?.(true)}
      onBlur={() => onFocusChange?.(false)}
      onPress={onPress}
    >
      <TvActionBody variant={variant} label={label} icon={icon} rest={c.textOnMedia} />
    </Touchable>
  );
}

const styles = StyleSheet.create({
  center: { alignItems: 'center', justifyContent: 'center', overflow: 'hidden' },
  bare: { backgroundColor: 'transparent' },
});
