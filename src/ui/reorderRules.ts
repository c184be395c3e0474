export type MoveChoice = { key: 'up' | 'down' | 'top' | 'bottom'; label: string; to: number };

/** Where a row can go from its place. No two choices lead to the same one. */
export function reorderMoves(position: number, count: number): MoveChoice[] {
  const last = count - 1;
  if (count < 2 || position < 0 || position > last) return [];
  const moves: (MoveChoice | false)[] = [
    position > 0 && { key: 'up', label: 'Move up', to: position - 1 },
    position < last && { key: 'down', label: 'Move down', to: position + 1 },
    position > 1 && { key: 'top', label: 'Move to the top', to: 0 },
    position < last - 1 && { key: 'bottom', label: 'Move to the bottom', to: last },
  ];
  return moves.filter((move) => move !== false);
}

/** The place over which a dragged row hangs; halfway between two it is the later one. */
export function dropTarget(active: number, dragY: number, rowHeight: number, count: number): number {
  'worklet';
  if (active < 0) return -1;
  return Math.max(0, Math.min(count - 1, Math.round(active + dragY / rowHeight)));
}

/** By how many places a row makes way for the one dragged from `active` to `target`. */
export function rowShift(position: number, active: number, target: number): number {
  'worklet';
  if (position > active && position <= target) return -1;
  return position < active && position >= target ? 1 : 0;
}

/** Rows are added and taken away in groups of this many. */
const STEP = 8;

export type RowRange = { from: number; to: number };

/** Before the list's place is known. */
export const FIRST_ROWS: RowRange = { from: 0, to: STEP };

/** The rows to draw of a list whose top edge is at `top` in the window: those in it, and half as many on each side. */
export function drawnRows(top: number, windowHeight: number, rowHeight: number): RowRange {
  'worklet';
  const groupAt = (y: number) => Math.max(0, y) / rowHeight / STEP;
  return {
    from: STEP * Math.floor(groupAt(-top - windowHeight / 2)),
    to: STEP * Math.ceil(groupAt(-top + 1.5 * windowHeight)),
  };
}
