import type { Ref } from 'react';
import { Text, type View, type ViewStyle } from 'react-native';
import { isTV } from '@/theme/flags';
import { layout } from '@/theme/layout';
import { font, scaled } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { dark, iconSize, radius, sizes, spacing, type } from '@/theme/tokens';
import { tvFocusBleed, tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Icon, type IconName } from './icon';
import { Touchable } from './touchable';
import { PlateIcon, TvFocusPlate, TvPlateText } from './tvPlates';

export type ChipProps = {
  label: string;
  icon?: IconName;
  /** Left out for a plain action such as "Clear". */
  selected?: boolean;
  onPress: () => void;
  accessibilityLabel?: string;
  /** On a TV the screen's focus begins here. */
  firstFocus?: boolean;
  ref?: Ref<View>;
};

/** A row of chips leaves this much room around them. */
export const CHIP_REACH = (layout.minTouchTarget - sizes.chipHeight) / 2;
const REACH = { top: CHIP_REACH, bottom: CHIP_REACH, left: spacing.xs, right: spacing.xs };

const line = { flexDirection: 'row', alignItems: 'center' } as const;

function ClassicChip({
  label,
  icon,
  selected,
  onPress,
  accessibilityLabel = label,
  firstFocus,
  ref,
}: ChipProps) {
  const { c } = useTheme();
  const color = selected ? c.bg : c.text;
  return (
    <Touchable
      ref={ref}
      firstFocus={firstFocus}
      kind="button"
      radius={radius.pill}
      hitSlop={REACH}
      onPress={onPress}
      accessibilityRole="button"
      accessibilityLabel={accessibilityLabel}
      accessibilityState={{ selected: !!selected }}
      style={({ pressed }) => ({
        ...line,
        gap: spacing.xs + 2,
        minHeight: scaled(sizes.chipHeight),
        paddingHorizontal: scaled(spacing.md),
        borderRadius: radius.pill,
        backgroundColor: selected ? c.text : pressed ? c.surface3 : c.surface2,
      })}
    >
      {icon && <Icon name={icon} size={scaled(iconSize.sm - 3)} color={color} weight="semibold" grows />}
      <Text numberOfLines={1} style={{ ...font(type.subheadline), fontWeight: '500', color }}>
        {label}
      </Text>
    </Touchable>
  );
}

function ModernChip({
  label,
  icon,
  selected,
  onPress,
  accessibilityLabel = label,
  firstFocus,
  ref,
}: ChipProps) {
  const rest = selected === false ? dark.text2 : dark.text;
  const shownIcon = selected ? 'checkmark' : icon;
  const weight = selected === undefined ? undefined : ({ fontWeight: selected ? '700' : '500' } as const);
  return (
    <Touchable
      ref={ref}
      firstFocus={firstFocus}
      ring={false}
      onPress={onPress}
      accessibilityRole="button"
      accessibilityLabel={accessibilityLabel}
      accessibilityState={{ selected: !!selected }}
      style={{
        ...line,
        gap: u(14),
        height: u(tvm.size.toolbarItemHeight),
        paddingHorizontal: u(tvm.size.toolbarPadX),
      }}
    >
      <TvFocusPlate />
      {shownIcon && <PlateIcon name={shownIcon} size={u(24)} rest={rest} />}
      <TvPlateText rest={rest} style={[tvFont(tvm.type.toolbar), weight]}>
        {label}
      </TvPlateText>
    </Touchable>
  );
}

/** A small pill for a filter, an order or a recent search. */
export const Chip = isTvModern ? ModernChip : ClassicChip;

/** What a horizontal row of chips needs around them on a TV; null elsewhere. */
export function chipRowTV(): ViewStyle | null {
  if (isTvModern) return { paddingVertical: 0, gap: u(tvm.size.toolbarGap) };
  return isTV ? { paddingVertical: tvFocusBleed(scaled(sizes.chipHeight)), gap: spacing.xl } : null;
}
