import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { ReactNode } from 'react';
import { type AccessibilityActionInfo, StyleSheet, View } from 'react-native';
import { menuKeyFor, onMenuKey } from '@/actions/itemMenu';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { scaled } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { radius, sizes, spacing } from '@/theme/tokens';
import { tvRowInset } from '@/theme/tv';
import { isLit, Touchable } from '@/ui/touchable';

export type ListRowProps = {
  /** Whose menu a remote's menu key opens. */
  item?: BaseItemDto;
  /** What is read out; missing parts are left out. */
  label: (string | null | undefined | false)[];
  /** Without it the row only tells something. */
  onPress?(): void;
  onLongPress?(): void;
  /** Besides the menu that a long press opens. */
  actions?: AccessibilityActionInfo[];
  onAction?(name: string): boolean;
  minHeight?: number;
  /** The width before the texts, from where the line under the row begins; without it there is no line. */
  lead?: number;
  /** Something stands beside the row, on its right. */
  beside?: boolean;
  /** On a TV the page's focus begins here. */
  firstFocus?: boolean;
  children: ReactNode;
};

export const ROW_GAP = scaled(spacing.md);

/** A title as a line of a vertical list. */
export function ListRow({
  item,
  label,
  onPress,
  onLongPress,
  actions = [],
  onAction,
  minHeight,
  lead,
  beside = false,
  firstFocus,
  children,
}: ListRowProps) {
  const { c } = useTheme();
  const { gutter } = useLayout();
  const { marginLeft, marginRight, padX } = isTV
    ? tvRowInset(gutter)
    : { marginLeft: 0, marginRight: 0, padX: gutter };
  const content = (
    <>
      {children}
      {lead !== undefined && (
        <View
          style={[styles.line, { left: padX + lead + ROW_GAP, right: padX, backgroundColor: c.separator }]}
        />
      )}
    </>
  );
  const place = { minHeight, marginLeft, marginRight: beside ? 0 : marginRight, paddingHorizontal: padX };
  const told = label.filter(Boolean).join(', ');
  // A TV's page follows the focus: what can't have it might never be seen.
  if (!onPress && !onLongPress && !isTV)
    return (
      <View accessible accessibilityLabel={told} style={[styles.row, place]}>
        {content}
      </View>
    );
  return (
    <Touchable
      kind="row"
      radius={isTV ? radius.md : 0}
      firstFocus={firstFocus}
      accessibilityRole={onPress && 'button'}
      accessibilityLabel={told}
      accessibilityActions={[
        ...(onLongPress ? [{ name: 'longpress', label: 'More actions' }] : []),
        ...actions,
      ]}
      onAccessibilityAction={({ nativeEvent: { actionName } }) => {
        if (!onAction?.(actionName) && actionName === 'longpress') onLongPress?.();
      }}
      {...(item ? menuKeyFor(item) : onLongPress && onMenuKey(onLongPress))}
      onPress={onPress}
      onLongPress={onLongPress}
      containerStyle={beside && styles.fill}
      style={(state) => [
        styles.row,
        place,
        isTV && { borderRadius: radius.md },
        isLit(state) && { backgroundColor: c.surface3 },
      ]}
    >
      {content}
    </Touchable>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  row: { flexDirection: 'row', alignItems: 'center', gap: ROW_GAP, paddingVertical: scaled(6) },
  line: { position: 'absolute', bottom: 0, height: sizes.hairline, pointerEvents: 'none' },
});
