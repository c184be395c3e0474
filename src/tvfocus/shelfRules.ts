// Which tiles of a row, and which rows of a page, are mounted. Ranges run from `start` to before `end`.

export type Range = { start: number; end: number };

const clampIndex = (index: number, count: number) => Math.min(Math.max(0, index), Math.max(0, count - 1));

/** About three screens of tiles around the focus. The same range as long as the focus is well inside it. */
export function shelfWindow(range: Range | null, focus: number, count: number, perScreen: number): Range {
  const per = Math.max(1, Math.ceil(perScreen));
  const total = Math.max(0, count);
  const at = clampIndex(focus, total);
  const ahead = per + 2;
  const fresh = { start: Math.max(0, at - per), end: Math.min(total, at + ahead + per + 1) };
  if (!range || range.end > total || at < range.start || at >= range.end) return fresh;
  if (range.start > 0 && at - range.start < per) {
    return { start: Math.max(0, at - 2 * per), end: Math.min(total, at + ahead + 1) };
  }
  return range.end < total && range.end - at <= ahead ? fresh : range;
}

/** What stays of a shelf while another one is in use. At its end the tile with the focus isn't the first in sight. */
export function restingWindow(index: number, count: number, perScreen: number): Range {
  const total = Math.max(0, count);
  const per = Math.ceil(perScreen);
  const first = Math.min(clampIndex(index, total), total - per);
  return { start: Math.max(0, first - 1), end: Math.min(total, Math.max(0, first) + per + 1) };
}

/** Left and right stay inside a shelf, except at its ends. */
export function rowTraps(focus: number, count: number): { left: boolean; right: boolean } {
  return { left: focus > 0, right: focus >= 0 && focus < count - 1 };
}

/** Two more rows when less than two screens of them are left below the row in use. */
export function rowsToMount({
  mounted,
  total,
  contentHeight,
  rowTop,
  listHeight,
}: {
  mounted: number;
  total: number;
  contentHeight: number;
  rowTop: number;
  listHeight: number;
}): number {
  if (mounted >= total || listHeight <= 0) return Math.min(mounted, total);
  const isEnough = contentHeight - Math.max(0, rowTop) >= 2 * listHeight;
  return isEnough ? mounted : Math.min(total, mounted + 2);
}

/** How many rows to mount so that every row that was mounted stays so. */
export function mountedCut(keys: readonly string[], mounted: ReadonlySet<string>, minimum: number): number {
  const last = keys.findLastIndex((key) => mounted.has(key));
  return Math.min(keys.length, Math.max(minimum, last + 1));
}
