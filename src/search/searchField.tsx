import { use } from 'react';
import { StyleSheet, TextInput, View } from 'react-native';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, radius, sizes, spacing, type } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { claimFocus } from '@/tvfocus/engine';
import { TvPageContext } from '@/tvfocus/page';
import { Button } from '@/ui/button';
import { Icon } from '@/ui/icon';
import type { useSearchText } from '@/ui/searchInput';
import { TextField } from '@/ui/textField';
import { Touchable } from '@/ui/touchable';

type FieldProps = { text: ReturnType<typeof useSearchText>; onSubmit(): void };

const INPUT = {
  placeholder: 'Movies, shows, music, people',
  autoCapitalize: 'none',
  autoCorrect: false,
  returnKeyType: 'search',
  enterKeyHint: 'search',
} as const;

export const SearchField = isTV ? TvField : TouchField;

function TouchField({ text, onSubmit }: FieldProps) {
  const { c, scheme } = useTheme();
  const { gutter } = useLayout();
  const styles = useStyles(makeStyles);
  return (
    <View style={[styles.field, { marginHorizontal: gutter }]}>
      <Icon name="magnifyingglass" size={scaled(iconSize.md)} color={c.text2} />
      <TextInput
        key={text.fieldKey}
        {...text.inputProps}
        {...INPUT}
        accessibilityLabel="Search"
        placeholderTextColor={c.text2}
        selectionColor={c.accent}
        cursorColor={c.accent}
        keyboardAppearance={scheme}
        onSubmitEditing={onSubmit}
        style={styles.input}
      />
      {text.hasText && <ClearButton onPress={text.clear} />}
    </View>
  );
}

function ClearButton({ onPress }: { onPress(): void }) {
  const { c } = useTheme();
  return (
    <Touchable
      kind="icon"
      radius={radius.pill}
      hitSlop={spacing.md}
      accessibilityRole="button"
      accessibilityLabel="Clear search"
      onPress={onPress}
    >
      <Icon name="xmark.circle.fill" size={scaled(iconSize.md)} color={c.text3} />
    </Touchable>
  );
}

function TvField({ text, onSubmit }: FieldProps) {
  const { c } = useTheme();
  const { gutter } = useLayout();
  const { ref } = text.inputProps;
  const page = use(TvPageContext);
  const submit = () => {
    onSubmit();
    // The keyboard goes and takes the focus with it: on to what was found.
    if (page) claimFocus(page, 'open');
  };
  const cancel = () => {
    text.clear();
    ref.current?.blur();
  };
  return (
    <View style={[tvStyles.row, { marginHorizontal: gutter }]}>
      <Icon name="magnifyingglass" size={isTvModern ? u(40) : scaled(iconSize.md)} color={c.text2} />
      <View style={tvStyles.input}>
        <TextField
          key={text.fieldKey}
          {...text.inputProps}
          {...INPUT}
          label="Search"
          labelShown={false}
          onSubmitEditing={submit}
        />
      </View>
      {text.hasText && !isTvModern && <ClearButton onPress={text.clear} />}
      {text.hasText && <Button title="Cancel" variant="text" onPress={cancel} />}
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  field: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    minHeight: scaled(sizes.fieldHeight),
    marginTop: spacing.sm,
    marginBottom: spacing.sm,
    paddingHorizontal: spacing.lg,
    borderRadius: radius.pill,
    backgroundColor: c.surface2,
  },
  // A browser would draw a frame of its own within the field, and push the button out of it.
  input: { ...font(type.body), flex: 1, minWidth: 0, alignSelf: 'stretch', color: c.text, outlineWidth: 0 },
}));

const tvStyles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: isTvModern ? u(24) : spacing.lg,
    marginTop: u(32),
    marginBottom: u(32),
  },
  input: { flex: 1, maxWidth: u(1100) },
});
