// Where a TV page scrolls to when the focus moves. All lengths in px.

/** Kept above and below a focused control, as a share of the visible height. */
export const FOCUS_SCROLL_MARGIN = 0.15;
/** Left above a row, as a share of the visible height. */
export const ROW_TOP_MARGIN = 0.04;

export function focusScrollOffset({
  offset,
  top,
  bottom,
  viewport,
  content,
  margin,
}: {
  offset: number;
  top: number;
  bottom: number;
  viewport: number;
  content: number;
  margin: number;
}): number {
  const end = Math.max(0, content - viewport);
  let wanted = offset;
  if (bottom - top > viewport - 2 * margin || top < offset + margin) wanted = top - margin;
  else if (bottom > offset + viewport - margin) wanted = bottom - viewport + margin;

  // What is nearly at the top or the end goes all the way, if the control still shows well there.
  if (wanted < offset && bottom <= viewport - margin) return 0;
  if (wanted > offset && end - wanted < viewport / 2 && top - end >= margin) return end;
  return Math.min(end, Math.max(0, wanted));
}

/** Rows near the top show the page from its start. */
export function rowScrollOffset({
  top,
  viewport,
  content,
  margin,
}: {
  top: number;
  viewport: number;
  content: number;
  margin: number;
}): number {
  const wanted = top - margin;
  return wanted < viewport * 0.25 ? 0 : Math.min(Math.max(0, content - viewport), wanted);
}

/** How much of a page the on-screen keyboard covers. */
export function keyboardOverlap({
  pageTop,
  pageHeight,
  keyboardTop,
}: {
  pageTop: number;
  pageHeight: number;
  keyboardTop: number | null;
}): number {
  if (keyboardTop === null || pageHeight <= 0) return 0;
  return Math.round(Math.min(pageHeight, Math.max(0, pageTop + pageHeight - keyboardTop)));
}
