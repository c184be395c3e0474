import { type ComponentProps, useState } from 'react';
import { type StyleProp, TextInput, View, type ViewStyle } from 'react-native';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, mediaColors, radius, sizes, spacing, type } from '@/theme/tokens';
import { useTypingEnd } from '@/tvfocus/typing';
import { Icon } from './icon';
import { Touchable } from './touchable';

type SearchInputProps = {
  /** Of useSearchText. */
  search: {
    field: { key: number; inputProps: ComponentProps<typeof TextInput> };
    hasText: boolean;
    clear(): void;
  };
  placeholder: string;
  /** What is read out, if that is more. */
  label?: string;
  autoFocus?: boolean;
  onFocus?(): void;
  style?: StyleProp<ViewStyle>;
};

/** A search field in a line with other controls. */
export function SearchInput({
  search,
  placeholder,
  label = placeholder,
  autoFocus = false,
  onFocus,
  style,
}: SearchInputProps) {
  const { c, scheme } = useTheme();
  const styles = useStyles(makeStyles);
  const [focused, setFocused] = useState(false);
  const { key, inputProps } = search.field;
  const { box, ...typing } = useTypingEnd();
  return (
    <View ref={box} style={[styles.field, focused && isTV && styles.focused, style]}>
      <Icon name="magnifyingglass" size={scaled(iconSize.sm)} color={c.text2} />
      <TextInput
        key={key}
        {...inputProps}
        placeholder={placeholder}
        accessibilityLabel={label}
        returnKeyType="search"
        autoCapitalize="none"
        autoCorrect={false}
        disableFullscreenUI
        autoFocus={autoFocus}
        placeholderTextColor={c.text3}
        selectionColor={c.accent}
        cursorColor={c.accent}
        keyboardAppearance={scheme}
        onFocus={() => {
          setFocused(true);
          onFocus?.();
        }}
        onBlur={() => {
          setFocused(false);
          typing.onBlur();
        }}
        onSubmitEditing={typing.onSubmit}
        style={styles.input}
      />
      {search.hasText && (
        <Touchable
          radius={radius.pill}
          hitSlop={10}
          accessibilityRole="button"
          accessibilityLabel="Clear search"
          onPress={search.clear}
        >
          <Icon name="xmark.circle.fill" size={scaled(iconSize.sm)} color={c.text3} />
        </Touchable>
      )}
    </View>
  );
}

const BORDER = scaled(2);

const makeStyles = createStyles(({ c }) => ({
  field: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: scaled(spacing.sm),
    minHeight: scaled(sizes.iconButton),
    paddingHorizontal: scaled(spacing.md),
    borderRadius: radius.lg,
    borderCurve: 'continuous',
    backgroundColor: c.surface2,
    ...(isTV && { borderWidth: BORDER, borderColor: mediaColors.transparent }),
  },
  focused: { borderColor: c.text },
  input: {
    ...font(type.body),
    // A line height of its own pushes what is typed out of the middle.
    lineHeight: undefined,
    color: c.text,
    flex: 1,
    minWidth: 0,
    paddingVertical: 0,
    outlineWidth: 0,
  },
}));
