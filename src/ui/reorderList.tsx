import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import type { View } from 'react-native';
import Animated, {
  measure,
  useAnimatedRef,
  useDerivedValue,
  useFrameCallback,
  useSharedValue,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { useHeldTouch } from '@/platform/heldTouch';
import { useWindowFrame } from '@/theme/layout';
import { OptionSheet } from './optionSheet';
import { type Drag, DragRow } from './reorderRow';
import { drawnRows, dropTarget, FIRST_ROWS, reorderMoves } from './reorderRules';

export type ReorderListProps<T> = {
  rows: readonly T[];
  /** Unique in the list; the row keeps it when it moves. */
  rowKey(row: T, position: number): string;
  rowHeight: number;
  renderRow(row: T, position: number, handle: ReactNode): ReactNode;
  /** The caller moves the row. Where nothing came of it, the list goes back once the promise settles. */
  onMove(from: number, to: number): void | Promise<void>;
  /** What a row is called in menus and by screen readers. */
  label?(row: T): string | null | undefined;
};

/**
 * Rows that the user puts in order: by dragging, or from a menu. Only those near the window are there, so the list
 * may be long; it stands in a page that scrolls.
 */
export function ReorderList<T>({ rows, rowKey, rowHeight, renderRow, onMove, label }: ReorderListProps<T>) {
  const keys = rows.map(rowKey);
  const { drag, commit } = useDrag(keys, rowHeight, onMove);
  const { list, drawn } = useDrawnRows(rowHeight);
  useHeldTouch(list, () => drag.active.get() >= 0);
  const [menuAt, setMenuAt] = useState<number | null>(null);
  const [movedKey, setMovedKey] = useState<string | null>(null);
  const nameAt = (position: number) => {
    const row = rows[position];
    return (row && label?.(row)) || `item ${position + 1}`;
  };
  const move = (to: number) => {
    if (menuAt === null || to === menuAt) return;
    setMovedKey(keys[menuAt] ?? null);
    void onMove(menuAt, to);
  };
  return (
    <Animated.View ref={list} style={{ height: rows.length * rowHeight }}>
      {rows.map((row, position) => {
        const key = keys[position] ?? '';
        const isMoved = key === movedKey;
        // The moved one is there too, however far it went: the focus follows it.
        if (!isMoved && (position < drawn.from || position >= drawn.to)) return null;
        return (
          <DragRow
            key={key}
            position={position}
            total={rows.length}
            drag={drag}
            name={nameAt(position)}
            refocus={isMoved}
            onCommit={commit}
            onMenu={setMenuAt}
          >
            {(handle) => renderRow(row, position, handle)}
          </DragRow>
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

function useDrag(keys: readonly string[], rowHeight: number, onMove: ReorderListProps<unknown>['onMove']) {
  const active = useSharedValue(-1);
  const dragY = useSharedValue(0);
  const dropping = useSharedValue(false);
  const total = keys.length;
  const target = useDerivedValue(() => dropTarget(active.get(), dragY.get(), rowHeight, total));
  const drag: Drag = { active, dragY, dropping, target, rowHeight };
  const [rest] = useState(() => () => {
    active.set(-1);
    dragY.set(0);
    dropping.set(false);
  });

  const order = keys.join('|');
  const shownOrder = useRef(order);
  useLayoutEffect(() => {
    shownOrder.current = order;
    rest();
  }, [order, rest]);

  const commit = async (from: number, to: number) => {
    const before = shownOrder.current;
    if (from !== to) await onMove(from, to);
    if (shownOrder.current === before) rest();
  };
  return { drag, commit };
}

/** Follows the page's scrolling by the list's own place in the window. */
function useDrawnRows(rowHeight: number) {
  const { height } = useWindowFrame();
  const list = useAnimatedRef<View>();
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
  return { list, drawn };
}
