// A TV's grid moves by whole rows. Lengths in px.

export type Rows = { start: number; end: number };

/** The rows to have mounted: a screen of them behind the focus and two ahead of it. */
export function mountedRows(focused: number, rows: number, perScreen: number): Rows {
  const at = Math.min(focused, Math.max(0, rows - 1));
  const screen = Math.max(1, Math.ceil(perScreen));
  return { start: Math.max(0, at - screen - 1), end: Math.min(rows, at + 2 * screen + 2) };
}

/**
 * Where the grid scrolls to for a row: its middle is in the middle of the screen. The first row shows the top, unless much
 * stands above it.
 */
export function rowOffset({
  row,
  rowsTop,
  rowHeight,
  viewport,
  content,
}: {
  row: number;
  rowsTop: number;
  rowHeight: number;
  viewport: number;
  content: number;
}): number {
  // Until it is laid out, nothing is known of the screen.
  if (row === 0 && (!viewport || rowsTop < viewport / 2)) return 0;
  const wanted = rowsTop + row * rowHeight - (viewport - rowHeight) / 2;
  return Math.max(0, Math.min(content - viewport, wanted));
}
