import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { radius, sizes, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Touchable } from '@/ui/touchable';
import { TvFocusPlate, TvPlateText } from '@/ui/tvPlates';

// What the rows of a server's page need beside the ones of all settings.

type TextControlProps = {
  label: string;
  color: string;
  accessibilityLabel?: string;
  onPress: () => void;
};

/** A word at the end of a row that can be pressed. */
export function TextControl({ label, color, accessibilityLabel = label, onPress }: TextControlProps) {
  return (
    <Touchable
      ring={!isTvModern}
      radius={radius.sm}
      hitSlop={12}
      onPress={onPress}
      accessibilityRole="button"
      accessibilityLabel={accessibilityLabel}
      style={isTvModern ? PLATE : isTV && ROOM}
    >
      <TvFocusPlate />
      {isTvModern ? (
        <TvPlateText rest={color} style={tvFont(tvm.type.toolbar)}>
          {label}
        </TvPlateText>
      ) : (
        <Text style={[font(type.subheadline), { color }]}>{label}</Text>
      )}
    </Touchable>
  );
}

/** Between the word and the ring around it. */
const ROOM = { paddingHorizontal: scaled(spacing.sm), paddingVertical: scaled(spacing.xs) };

const PLATE = {
  height: u(tvm.size.toolbarItemHeight),
  paddingHorizontal: u(tvm.size.toolbarPadX),
  justifyContent: 'center',
} as const;

/** Where the texts of settings rows begin. */
export const TEXT_START = isTvModern ? u(78) : scaled(spacing.lg + sizes.settingsIcon + spacing.md);

/** The line under a row that holds more than one control. */
export function RowSeparator({ start = TEXT_START }: { start?: number }) {
  const { c } = useTheme();
  return (
    <View
      style={{
        position: 'absolute',
        left: start,
        right: 0,
        bottom: 0,
        height: sizes.hairline,
        backgroundColor: c.separator,
      }}
    />
  );
}

/** Something to read between the rows of a group, with what can be done about it. */
export function NoteRow({ text, children }: { text: string; children?: ReactNode }) {
  const styles = useStyles(makeNoteStyles);
  return (
    <View style={styles.note}>
      <Text accessibilityLiveRegion="polite" style={styles.text}>
        {text}
      </Text>
      {children && <View style={styles.buttons}>{children}</View>}
      <RowSeparator />
    </View>
  );
}

const makeNoteStyles = createStyles(({ c }) => ({
  note: { gap: spacing.md, padding: isTvModern ? u(24) : scaled(spacing.lg) },
  text: { ...(isTvModern ? tvFont(tvm.type.tileMeta) : font(type.footnote)), color: c.text2 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: spacing.sm },
}));
