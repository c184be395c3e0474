import { type ReactNode, useState } from 'react';
import { Text, View } from 'react-native';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, spacing, type } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvScrollView } from '@/tvfocus/scroll';
import { Icon } from './icon';
import { makeSheetStyles, Sheet, SheetRow } from './sheet';

export type ChoiceOption<T extends string | number = string | number> = { value: T; label: string };

export type OptionSheetProps<T extends string | number> = {
  visible: boolean;
  title: string;
  options: readonly ChoiceOption<T>[];
  selected: readonly T[];
  /** Several may be chosen; the sheet stays open after a pick. */
  multiple?: boolean;
  /** Stands in for options that are still to come, or couldn't be had. */
  standIn?: ReactNode;
  onSelect: (value: T) => void;
  onClose: () => void;
};

/** A list of choices in a sheet. */
export function OptionSheet<T extends string | number>({
  visible,
  title,
  onSelect,
  onClose,
  ...choices
}: OptionSheetProps<T>) {
  const select = (value: T) => {
    onSelect(value);
    if (!choices.multiple) onClose();
  };
  return (
    <Sheet visible={visible} title={title} doneLabel="Done" onClose={onClose}>
      <OptionList {...choices} onSelect={select} />
    </Sheet>
  );
}

type OptionListProps<T extends string | number> = Pick<
  OptionSheetProps<T>,
  'options' | 'selected' | 'multiple' | 'standIn' | 'onSelect'
>;

/** The choices themselves, for a sheet that holds more than them. */
export function OptionList<T extends string | number>({
  options,
  selected,
  multiple = false,
  standIn,
  onSelect,
}: OptionListProps<T>) {
  const { c } = useTheme();
  const sheetStyles = useStyles(makeSheetStyles);
  const styles = useStyles(makeStyles);
  // Settled once: a pick in a multiple choice must not move the focus.
  const [focusAt] = useState(() =>
    selected.length === 0 ? 0 : options.findIndex(({ value }) => selected.includes(value)),
  );
  return (
    <TvScrollView style={styles.list}>
      {options.length === 0 && (standIn || <Text style={styles.empty}>No options</Text>)}
      <View style={sheetStyles.group}>
        {options.map(({ value, label }, at) => {
          const checked = selected.includes(value);
          return (
            <SheetRow
              key={value}
              accessibilityRole={multiple ? 'checkbox' : 'radio'}
              accessibilityLabel={label}
              checked={checked}
              last={at === options.length - 1}
              preferredFocus={isTV && at === focusAt}
              onPress={() => onSelect(value)}
            >
              <Text numberOfLines={2} style={[sheetStyles.rowText, checked && styles.checked]}>
                {label}
              </Text>
              {checked && (
                <Icon
                  name="checkmark"
                  weight="semibold"
                  size={isTvModern ? u(30) : scaled(iconSize.sm)}
                  color={isTvModern ? c.text : c.accent}
                />
              )}
            </SheetRow>
          );
        })}
      </View>
    </TvScrollView>
  );
}

const makeStyles = createStyles(({ c }) => ({
  list: { flexGrow: 0 },
  empty: { ...font(type.subheadline), color: c.text2, textAlign: 'center', padding: spacing.xl },
  checked: isTvModern ? { fontWeight: '700' } : { color: c.accent },
}));
