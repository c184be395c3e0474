import { Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { radius, sizes, spacing, type } from '@/theme/tokens';
import { tvFont, tvm } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Button } from './button';
import { Touchable } from './touchable';

export type ModalHeaderProps = {
  title: string;
  onClose: () => void;
  closeLabel?: string;
  /** False for a screen that fills the window, where the bar itself clears the status bar. */
  modal?: boolean;
};

/** The title bar of screens that open as modal pages. */
export function ModalHeader({ title, onClose, closeLabel = 'Done', modal = true }: ModalHeaderProps) {
  const styles = useStyles(makeStyles);
  const { top } = useSafeAreaInsets();
  const { gutter } = useLayout();
  return (
    <View
      style={[
        styles.bar,
        { paddingTop: (modal ? spacing.sm : top) + spacing.xs },
        isTV && { paddingHorizontal: gutter },
      ]}
    >
      <Text accessibilityRole="header" numberOfLines={1} style={styles.title}>
        {title}
      </Text>
      {isTvModern ? (
        <Button variant="text" title={closeLabel} onPress={onClose} />
      ) : (
        <Touchable
          hitSlop={10}
          radius={radius.sm}
          onPress={onClose}
          accessibilityRole="button"
          accessibilityLabel={closeLabel}
          style={isTV && styles.framed}
        >
          <Text style={styles.close}>{closeLabel}</Text>
        </Touchable>
      )}
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    paddingBottom: spacing.sm,
    minHeight: sizes.settingsRow,
    borderBottomWidth: sizes.hairline,
    borderBottomColor: c.separator,
    backgroundColor: c.bgGrouped,
  },
  title: { ...(isTvModern ? tvFont(tvm.type.pageTitle) : font(type.headline)), color: c.text, flex: 1 },
  close: { ...font(type.headline), color: c.accent },
  framed: { paddingHorizontal: scaled(spacing.md), paddingVertical: scaled(spacing.xs) },
}));
