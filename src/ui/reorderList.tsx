import { type ReactNode, useState } from 'react';
import Animated, { measure, useFrameCallback, useSharedValue } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { useWindowFrame } from '@/theme/layout';
import { type Drag, type OnMove, useDrag } from './drag';
import { OptionSheet } from './optionSheet';
import { ReorderRow } from './reorderRow';
import { drawnRows, FIRST_ROWS, reorderMoves } from './reorderRules';

export type ReorderListProps<T> = {
  rows: readonly T[];
  /** Unique in the list; the row keeps it when it moves. */
  rowKey(row: T, position: number): string;
  rowHeight: number;
  renderRow(row: T, position: number, handle: ReactNode): ReactNode;
  onMove: OnMove;
  /** What a row is called in menus and by screen readers. */
  label?(row: T): string | null | undefined;
};

/**
 * Rows that the user puts in order: by dragging, or from a menu. Only those near the window are there, so the list
 * may be long; it stands in a page that scrolls. On a TV the focus begins on the first row's handle.
 */
export function ReorderList<T>({ rows, rowKey, rowHeight, renderRow, onMove, label }: ReorderListProps<T>) {
  const keys = rows.map(rowKey);
  const drag = useDrag(keys, rowHeight, onMove);
  const { list } = drag;
  const drawn = useDrawnRows(drag);
  const [menuAt, setMenuAt] = useState<number | null>(null);
  const [focus, setFocus] = useState({ key: keys[0] });
  const nameAt = (position: number) => {
    const row = rows[position];
    return (row && label?.(row)) || `item ${position + 1}`;
  };
  const move = (to: number) => {
    if (menuAt === null || to === menuAt) return;
    setFocus({ key: keys[menuAt] });
    void onMove(menuAt, to);
  };
  const draw = (position: number, handle: ReactNode) => renderRow(rows[position] as T, position, handle);
  return (
    <Animated.View ref={list} style={{ height: rows.length * rowHeight }}>
      {keys.map((key, position) => {
        const isFocused = key === focus.key;
        // The moved one is there too, however far it went: the focus follows it.
        if (!isFocused && (position < drawn.from || position >= drawn.to)) return null;
        return (
          <ReorderRow
            key={key}
            position={position}
            total={rows.length}
            drag={drag}
            name={nameAt(position)}
            focus={isFocused ? focus : null}
            onMenu={setMenuAt}
            draw={draw}
          />
        );
      })}
      <OptionSheet
        visible={menuAt !== null}
        title={menuAt === null ? 'Move' : `Move ${nameAt(menuAt)}`}
        options={reorderMoves(menuAt ?? -1, rows.length).map(({ to, label }) => ({ value: to, label }))}
        selected={[]}
        onSelect={move}
        onClose={() => setMenuAt(null)}
      />
    </Animated.View>
  );
}

/** Follows the page's scrolling by the list's own place in the window. */
function useDrawnRows({ list, rowHeight }: Drag) {
  const { height } = useWindowFrame();
  const [drawn, setDrawn] = useState(FIRST_ROWS);
  const known = useSharedValue(drawn);
  useFrameCallback(() => {
    const place = measure(list);
    if (!place) return;
    const now = drawnRows(place.pageY, height, rowHeight);
    const { from, to } = known.get();
    if (now.from === from && now.to === to) return;
    known.set(now);
    scheduleOnRN(setDrawn, now);
  });
  return drawn;
}
