import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { sizes, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvScrollView } from '@/tvfocus/scroll';
import { useKeyboardCover } from '@/ui/keyboardCover';

/** A TV's own margin is wide enough. */
const MARGIN = isTV ? 0 : spacing.xxl;

/** One narrow column in the middle of the screen. */
export function FormPage({ children }: { children: ReactNode }) {
  const styles = useStyles(makeFormStyles);
  const insets = useSafeAreaInsets();
  return (
    <TvScrollView
      keyboardShouldPersistTaps="handled"
      style={{ marginBottom: useKeyboardCover() }}
      contentContainerStyle={[
        styles.page,
        { paddingTop: insets.top + MARGIN, paddingBottom: insets.bottom + MARGIN },
      ]}
    >
      <View style={styles.column}>{children}</View>
    </TvScrollView>
  );
}

/** Buttons of the modern TV look are as wide as their text otherwise. */
export const WIDE = { alignSelf: 'stretch' } as const;

export function ErrorText({ children }: { children: string }) {
  return (
    <Text
      accessibilityRole="alert"
      accessibilityLiveRegion="assertive"
      style={useStyles(makeFormStyles).error}
    >
      {children}
    </Text>
  );
}

export const makeFormStyles = createStyles(({ c }) => ({
  page: {
    flexGrow: 1,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: spacing.xl,
  },
  column: {
    width: '100%',
    // A TV's page may begin at its left edge.
    ...(!isTV && { alignSelf: 'center' }),
    maxWidth: isTvModern ? u(880) : scaled(sizes.formMaxWidth),
    gap: isTvModern ? u(28) : scaled(isTV ? spacing.lg : spacing.xl),
  },
  head: { alignItems: 'center', gap: isTvModern ? u(8) : scaled(spacing.xs) },
  title: {
    maxWidth: '100%',
    ...(isTvModern ? tvFont(tvm.type.pageTitle) : font(type.largeTitle)),
    color: c.text,
    textAlign: 'center',
  },
  subtitle: {
    maxWidth: '100%',
    ...(isTvModern ? tvFont(tvm.type.body) : font(type.body)),
    color: c.text2,
    textAlign: 'center',
  },
  note: {
    ...(isTvModern ? tvFont(tvm.type.tileMeta) : font(type.footnote)),
    color: c.text3,
    textAlign: 'center',
  },
  error: {
    ...(isTvModern ? tvFont(tvm.type.meta) : font(type.subheadline)),
    color: c.danger,
  },
}));
