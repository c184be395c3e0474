import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useTabBottomPadding } from '@/browse/tabBar';
import { isTV } from '@/theme/flags';
import { useStyles, useTheme } from '@/theme/theme';
import { sizes, spacing } from '@/theme/tokens';
import { tvm } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvFocusGuide } from '@/tvfocus/page';
import { TvScrollView } from '@/tvfocus/scroll';
import { makeSettingsStyles } from '@/ui/settingsStyles';
import { gap, length, makeAdminStyles } from './styles';

/** A wide page in two parts that scroll by themselves: a column to choose in, and beside it what was chosen. */
export function Split({
  title,
  column,
  columnWidth = 320,
  children,
}: {
  title?: string;
  column: ReactNode;
  columnWidth?: number;
  children: ReactNode;
}) {
  const { c } = useTheme();
  const { title: heading, fill } = useStyles(makeAdminStyles);
  const { page } = useStyles(makeSettingsStyles);
  const paddingBottom = useTabBottomPadding(spacing.huge);
  return (
    <View style={[styles.split, !isTV && page]}>
      <TvFocusGuide
        autoFocus
        style={[styles.column, { width: length(columnWidth, 560), borderRightColor: c.separator }]}
      >
        <TvScrollView contentContainerStyle={[styles.content, { paddingBottom }]}>
          {!!title && (
            <Text numberOfLines={2} style={heading}>
              {title}
            </Text>
          )}
          {column}
        </TvScrollView>
      </TvFocusGuide>
      <TvFocusGuide autoFocus style={fill}>
        {children}
      </TvFocusGuide>
    </View>
  );
}

const styles = StyleSheet.create({
  split: { flex: 1, flexDirection: 'row' },
  column: { borderRightWidth: sizes.hairline },
  content: {
    gap: gap.parts,
    padding: length(spacing.lg, tvm.size.gutter),
    paddingTop: isTvModern ? 0 : spacing.lg,
  },
});
