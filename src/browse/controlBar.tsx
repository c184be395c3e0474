import type { Ref } from 'react';
import { ScrollView, View } from 'react-native';
import { useLayout } from '@/theme/layout';
import { scaled } from '@/theme/text';
import { spacing } from '@/theme/tokens';
import { isTvModern } from '@/theme/tvLook';
import { TvButtonRow } from '@/tvfocus/page';
import { CHIP_REACH, Chip, chipRowTV } from '@/ui/chip';
import type { IconName } from '@/ui/icon';
import { TvToolbarItem } from '@/ui/tvButtons';
import { TV_TOOLBAR_GAP, TvToolbarRow } from '@/ui/tvPageFrame';

export type Control = {
  key: string;
  onPress(): void;
  /** On phones and in the classic TV look. */
  chip: string;
  icon?: IconName;
  selected?: boolean;
  accessibilityLabel?: string;
  /** In the modern TV look; without a label it is a toggle. */
  label?: string;
  value: string;
  on?: boolean;
  /** On a TV the screen's focus begins here. */
  firstFocus?: boolean;
};

/** What sorts and filters a list, in one line from edge to edge of the page. It stands within the page's margins. */
export function ControlBar({ controls, ref }: { controls: readonly Control[]; ref?: Ref<ScrollView> }) {
  const { gutter } = useLayout();
  if (isTvModern)
    return (
      <View style={{ marginBottom: TV_TOOLBAR_GAP }}>
        <TvToolbarRow ref={ref} inset={gutter}>
          {controls.map(({ key, label, value, on, onPress, accessibilityLabel, firstFocus }) => (
            <TvToolbarItem
              key={key}
              label={label}
              value={value}
              on={on}
              accessibilityLabel={label && accessibilityLabel}
              firstFocus={firstFocus}
              onPress={onPress}
            />
          ))}
        </TvToolbarRow>
      </View>
    );
  return (
    <TvButtonRow style={{ marginHorizontal: -gutter, marginBottom: scaled(spacing.md) }}>
      <ScrollView
        ref={ref}
        horizontal
        showsHorizontalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={[
          { gap: spacing.sm, paddingHorizontal: gutter, paddingVertical: CHIP_REACH },
          chipRowTV(),
        ]}
      >
        {controls.map(({ key, chip, icon, selected, accessibilityLabel, onPress, firstFocus }) => (
          <Chip
            key={key}
            label={chip}
            icon={icon}
            selected={selected}
            accessibilityLabel={accessibilityLabel}
            firstFocus={firstFocus}
            onPress={onPress}
          />
        ))}
      </ScrollView>
    </TvButtonRow>
  );
}
