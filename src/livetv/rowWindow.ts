// Which rows of a long list are there, and which are in sight. All rows are equally high. Lengths in px.

export type RowRange = { from: number; to: number };

/** Where the list stands: what is above its first row, how far it was scrolled, and how much of it shows. */
export type ListPlace = { top: number; offset: number; height: number };

/** Rows come and go in groups of this many, so that not every step of the scrolling draws the list anew. */
const STEP = 8;

const within = (count: number, from: number, to: number): RowRange => {
  const end = Math.min(count, Math.max(0, to));
  return { from: Math.min(end, Math.max(0, from)), to: end };
};

/** Those in sight, and a screen of them above and below. */
export function mountedRows({ top, offset, height }: ListPlace, rowHeight: number, count: number): RowRange {
  const group = STEP * rowHeight;
  const start = offset - top;
  return within(
    count,
    STEP * Math.floor((start - height) / group),
    STEP * Math.max(2, Math.ceil((start + 2 * height) / group)),
  );
}

/** A row counts from this share on. */
const SEEN_SHARE = 0.3;

export function rowsInSight({ top, offset, height }: ListPlace, rowHeight: number, count: number): RowRange {
  const start = (offset - top) / rowHeight;
  return within(
    count,
    Math.ceil(start - 1 + SEEN_SHARE),
    Math.floor(start + height / rowHeight - SEEN_SHARE) + 1,
  );
}
