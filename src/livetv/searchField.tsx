import { type ComponentProps, useState } from 'react';
import { type StyleProp, TextInput, View, type ViewStyle } from 'react-native';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, mediaColors, radius, sizes, spacing, type } from '@/theme/tokens';
import { Icon } from '@/ui/icon';
import { Touchable } from '@/ui/touchable';
import type { Searching } from './searching';

type SearchFieldProps = {
  search: Searching;
  /** Above the channels of a TV: there it takes the focus as it comes. */
  inList?: boolean;
  /** The focus alone opens the search. */
  opens: boolean;
  style?: StyleProp<ViewStyle>;
};

export function SearchField({ search, inList = false, opens, style }: SearchFieldProps) {
  const { c, scheme } = useTheme();
  const styles = useStyles(makeStyles);
  const [focused, setFocused] = useState(false);
  const { key, inputProps } = search.field;
  const input: ComponentProps<typeof TextInput> = {
    placeholder: isTV ? 'Channel name or number' : 'Search channels',
    accessibilityLabel: 'Search channels by name or number',
    returnKeyType: 'search',
    autoCapitalize: 'none',
    autoCorrect: false,
    disableFullscreenUI: true,
  };
  return (
    <View style={[styles.field, focused && isTV && styles.focused, style]}>
      <Icon name="magnifyingglass" size={scaled(iconSize.sm)} color={c.text2} />
      <TextInput
        key={key}
        {...inputProps}
        {...input}
        autoFocus={inList}
        placeholderTextColor={c.text3}
        selectionColor={c.accent}
        cursorColor={c.accent}
        keyboardAppearance={scheme}
        onFocus={() => {
          setFocused(true);
          if (opens) search.noteOpen();
        }}
        onBlur={() => setFocused(false)}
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
