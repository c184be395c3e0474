import { Children, type ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewProps, type ViewStyle } from 'react-native';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { useStyles } from '@/theme/theme';
import { radius } from '@/theme/tokens';
import { Touchable } from '@/ui/touchable';
import { gap, makeAdminStyles } from './styles';

/** From this width of the content on things stand side by side. */
const ADMIN_WIDE = 900;

export const useAdminWide = (): boolean => useLayout().contentWidth >= ADMIN_WIDE;

/** Two columns, or one after the other where there is no room. `leftWidth` is the left one's share. */
export function Columns({
  left,
  right,
  leftWidth = 0.42,
  wide,
}: {
  left: ReactNode;
  right: ReactNode;
  leftWidth?: number;
  wide: boolean;
}) {
  if (!wide)
    return (
      <>
        {left}
        {right}
      </>
    );
  return (
    <View style={styles.columns}>
      <View style={[styles.column, { flex: leftWidth }]}>{left}</View>
      <View style={[styles.column, { flex: 1 - leftWidth }]}>{right}</View>
    </View>
  );
}

/** Cards below each other, or two in a row where there is room. */
export function CardGrid({ children }: { children: ReactNode }) {
  const isWide = useAdminWide();
  const cards = Children.toArray(children);
  if (!isWide) return <View style={styles.cards}>{cards}</View>;
  const rows = cards.flatMap((card, at) => (at % 2 === 0 ? [[card, cards[at + 1]]] : []));
  return (
    <View style={styles.cards}>
      {rows.map(([first, second], row) => (
        <View key={row} style={styles.row}>
          <View style={styles.cell}>{first}</View>
          <View style={styles.cell}>{second}</View>
        </View>
      ))}
    </View>
  );
}

type CardProps = { children: ReactNode; style?: StyleProp<ViewStyle> };

export function Card({ children, style }: CardProps) {
  return <View style={[useStyles(makeAdminStyles).card, style]}>{children}</View>;
}

// A TV's page follows the focus: there it must also come to what is only read.

/** A row of a list with nothing to press. */
export const ReadingRow: (row: Pick<ViewProps, 'children' | 'style' | 'accessibilityLabel'>) => ReactNode =
  isTV
    ? (row) => <Touchable kind="row" {...row} />
    : (row) => <View accessible={!!row.accessibilityLabel} {...row} />;

/** A card with nothing to press. */
export function ReadingCard(card: CardProps) {
  if (!isTV) return <Card {...card} />;
  return (
    <Touchable radius={radius.lg}>
      <Card {...card} />
    </Touchable>
  );
}

const styles = StyleSheet.create({
  columns: { flexDirection: 'row', alignItems: 'flex-start', gap: gap.parts },
  column: { minWidth: 0, gap: gap.parts },
  cards: { gap: gap.cards },
  row: { flexDirection: 'row', gap: gap.cards },
  cell: { flex: 1, minWidth: 0 },
});
