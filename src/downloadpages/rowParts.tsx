import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { ReactNode } from 'react';
import { type AccessibilityActionInfo, StyleSheet, Text, View } from 'react-native';
import { titleLines } from '@/theme/layout';
import { font, scaled, scriptStyle } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, radius, sizes, spacing, type } from '@/theme/tokens';
import { Icon, type IconName } from '@/ui/icon';
import { ItemImage } from '@/ui/itemImage';
import { Touchable } from '@/ui/touchable';

const THUMB_WIDTH = 48;
const VIDEO_THUMB = { width: 70, aspect: 1.75 };

/** The item's picture: wide for what is watched. */
export function Thumb({ item, video = false }: { item: BaseItemDto; video?: boolean }) {
  return (
    <ItemImage
      item={item}
      variant={video ? 'landscape' : 'square'}
      width={scaled(video ? VIDEO_THUMB.width : THUMB_WIDTH)}
      aspectRatio={video ? VIDEO_THUMB.aspect : 1}
      rounded={THUMB_CORNER}
      hideArtTitle
    />
  );
}

/** Stands where another row has its picture. */
export function RowNumber({ text }: { text: string }) {
  const styles = useStyles(makeStyles);
  return (
    <Text numberOfLines={1} style={styles.number}>
      {text}
    </Text>
  );
}

type RoundControlProps = { icon: IconName; label: string; color?: string; onPress(): void };

export function RoundControl({ icon, label, color, onPress }: RoundControlProps) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  return (
    <Touchable
      kind="icon"
      radius={radius.pill}
      hitSlop={spacing.xs}
      accessibilityRole="button"
      accessibilityLabel={label}
      onPress={onPress}
      style={({ pressed }) => [styles.control, pressed && { backgroundColor: c.surface3 }]}
    >
      <Icon name={icon} size={scaled(iconSize.sm - 2)} color={color ?? c.text} weight="semibold" />
    </Touchable>
  );
}

/** What a row does for those who can't swipe it or press it long. */
export type RowAction = AccessibilityActionInfo & { run(): unknown };

export type DownloadRowProps = {
  title: string;
  label: string;
  hint?: string;
  /** Whether the items that belong to the row stand below it. */
  expanded?: boolean;
  actions: readonly RowAction[];
  onPress?(): void;
  onLongPress?(): void;
  lead: ReactNode;
  /** Under the title. */
  children?: ReactNode;
  /** A button under the texts. */
  below?: ReactNode;
  controls?: ReactNode;
  last: boolean;
  /** One of the items that a row above was opened to. */
  isChild?: boolean;
};

/** A line of a card: a picture, texts and buttons. */
export function DownloadRow({
  title,
  label,
  hint,
  expanded,
  actions,
  onPress,
  onLongPress,
  lead,
  children,
  below,
  controls,
  last,
  isChild = false,
}: DownloadRowProps) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  return (
    <View style={styles.row}>
      {/* Beneath the rest, since no button can hold others. */}
      <Touchable
        kind="row"
        // A quick second press closes what the first one opened.
        single={expanded === undefined}
        accessibilityRole="button"
        accessibilityLabel={label}
        accessibilityHint={hint}
        accessibilityState={{ expanded }}
        accessibilityActions={actions.map(({ name, label }) => ({ name, label }))}
        onAccessibilityAction={({ nativeEvent: { actionName } }) =>
          void actions.find(({ name }) => name === actionName)?.run()
        }
        onPress={onPress}
        onLongPress={onLongPress}
        containerStyle={StyleSheet.absoluteFill}
        style={({ pressed, hovered }) => [
          styles.ground,
          (pressed || hovered) && !!onPress && { backgroundColor: c.surface3 },
        ]}
      />
      <View aria-hidden style={styles.still}>
        {lead}
      </View>
      <View style={[styles.body, isChild && styles.childBody, !last && styles.line]}>
        <View style={styles.column}>
          <View aria-hidden style={[styles.texts, styles.still]}>
            <Text
              numberOfLines={titleLines()}
              style={[isChild ? styles.childTitle : styles.title, scriptStyle(title, styles.title)]}
            >
              {title}
            </Text>
            {children}
          </View>
          {below}
        </View>
        {controls}
      </View>
    </View>
  );
}

type StatusProps = { icon?: IconName; text: string; failed?: boolean; lines?: number };

/** The line under a row's title. */
export function RowStatus({ icon, text, failed = false, lines = 1 }: StatusProps) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const ink = failed ? c.danger : c.text2;
  return (
    <View style={styles.status}>
      {icon && (
        <View style={styles.statusIcon}>
          <Icon name={icon} size={scaled(12)} color={failed ? c.danger : c.accent} />
        </View>
      )}
      <Text numberOfLines={lines} style={[styles.statusText, { color: ink }]}>
        {text}
      </Text>
    </View>
  );
}

export const SAVED_ICON = 'arrow.down.circle.fill';
const THUMB_CORNER = 6;

const makeStyles = createStyles(({ c }) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: scaled(spacing.md), paddingLeft: spacing.lg },
  ground: { flex: 1 },
  body: {
    flex: 1,
    pointerEvents: 'box-none',
    flexDirection: 'row',
    alignItems: 'center',
    gap: scaled(spacing.sm),
    minHeight: scaled(76),
    paddingVertical: scaled(spacing.sm),
    paddingRight: spacing.lg,
  },
  childBody: { minHeight: scaled(sizes.rowMin) },
  line: { borderBottomWidth: sizes.hairline, borderBottomColor: c.separator },
  /** Presses go through to the row. */
  still: { pointerEvents: 'none' },
  column: { flex: 1, alignItems: 'flex-start', gap: spacing.sm, pointerEvents: 'box-none' },
  texts: { width: '100%', gap: 3 },
  title: { ...font(type.callout), fontWeight: '600', color: c.text },
  childTitle: { ...font(type.subheadline), color: c.text },
  status: { flexDirection: 'row', gap: spacing.xs },
  statusIcon: { height: scaled(type.footnote.lineHeight), justifyContent: 'center' },
  statusText: { ...font(type.footnote, { tabular: true }), flexShrink: 1 },
  number: {
    ...font(type.subheadline, { tabular: true }),
    width: scaled(THUMB_WIDTH),
    textAlign: 'center',
    color: c.text3,
  },
  control: {
    width: scaled(sizes.iconButtonDense),
    height: scaled(sizes.iconButtonDense),
    borderRadius: radius.pill,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: c.surface2,
  },
}));
