import { type Ref, use, useEffect, useState } from 'react';
import { Text, TextInput, type TextInputProps, View } from 'react-native';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { mediaColors, radius, sizes, spacing, type } from '@/theme/tokens';
import { tv, tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { noteControlMounted } from '@/tvfocus/engine';
import { TvPageContext } from '@/tvfocus/page';
import { useTypingEnd } from '@/tvfocus/typing';

export type TextFieldProps = TextInputProps & {
  label: string;
  /** False where a placeholder says as much. */
  labelShown?: boolean;
  ref?: Ref<TextInput>;
};

/** A labelled text input. Screens show an error as a text of its own under it. */
export function TextField({
  label,
  labelShown = true,
  style,
  onFocus,
  onBlur,
  onSubmitEditing,
  ...input
}: TextFieldProps) {
  const { c, scheme } = useTheme();
  const styles = useStyles(makeStyles);
  const [focused, setFocused] = useState(false);
  const page = use(TvPageContext);
  const { box, ...typing } = useTypingEnd();
  useEffect(() => noteControlMounted(page), [page]);
  return (
    <View ref={box} collapsable={false} style={styles.field}>
      {labelShown && <Text style={styles.label}>{label}</Text>}
      <TextInput
        accessibilityLabel={label}
        placeholderTextColor={c.text3}
        selectionColor={c.accent}
        cursorColor={c.accent}
        keyboardAppearance={scheme}
        {...input}
        style={[styles.input, style, focused && isTV && styles.focused]}
        onFocus={(event) => {
          setFocused(true);
          onFocus?.(event);
        }}
        onBlur={(event) => {
          setFocused(false);
          typing.onBlur();
          onBlur?.(event);
        }}
        onSubmitEditing={(event) => {
          if (input.submitBehavior !== 'submit') typing.onSubmit();
          onSubmitEditing?.(event);
        }}
      />
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  field: { gap: spacing.xs + 2 },
  label: isTvModern
    ? { ...tvFont(tvm.type.meta), color: c.text2 }
    : { ...font(type.footnote), fontWeight: '500', color: c.text2 },
  input: {
    ...font(type.body),
    color: c.text,
    backgroundColor: c.surface,
    borderRadius: radius.md,
    borderCurve: 'continuous',
    paddingHorizontal: spacing.lg,
    minHeight: scaled(sizes.fieldHeight),
    borderWidth: 1,
    borderColor: c.controlBorder,
    ...(isTvModern && {
      ...tvFont(tvm.type.body),
      fontSize: u(30),
      backgroundColor: c.surface2,
      borderRadius: u(tvm.size.plateRadius),
      borderWidth: u(2),
      minHeight: u(72),
      paddingHorizontal: u(24),
    }),
  },
  // The padding gives way to the thicker border, so that the text stays where it is.
  focused: isTvModern
    ? { borderWidth: u(4), borderColor: mediaColors.white, paddingHorizontal: u(22) }
    : {
        borderWidth: tv.focusRingWidth,
        borderColor: mediaColors.white,
        paddingHorizontal: spacing.lg - (tv.focusRingWidth - 1),
      },
}));
