/** A view that only the app scrolls (`scrollEnabled={false}`): it follows the focus by itself. */
const isAppDriven = (element: Element, style: CSSStyleDeclaration) =>
  style.touchAction === 'none' &&
  (element.scrollWidth > element.clientWidth || element.scrollHeight > element.clientHeight);

const canScroll = (overflow: string) => overflow === 'auto' || overflow === 'scroll';

/** Is it drawn at all, and open to input? */
export function isPresent(element: Element): boolean {
  if (!element.checkVisibility({ visibilityProperty: true })) return false;
  if (element.closest('[inert],[aria-hidden="true"]')) return false;
  const { width, height } = element.getBoundingClientRect();
  return width > 0 && height > 0;
}

/** Is it within a view that hides it but can be scrolled to show it? "shown": nothing hides it. */
function clipping(element: Element, x: number, y: number): 'shown' | 'hidden' | Element {
  for (
    let parent = element.parentElement;
    parent && parent !== document.body;
    parent = parent.parentElement
  ) {
    const style = getComputedStyle(parent);
    if (style.overflowX === 'visible' && style.overflowY === 'visible') continue;
    const box = parent.getBoundingClientRect();
    const outX = x < box.left || x > box.right;
    if (!outX && y >= box.top && y <= box.bottom) continue;
    const overflow = outX ? style.overflowX : style.overflowY;
    return canScroll(overflow) || isAppDriven(parent, style) ? parent : 'hidden';
  }
  return 'shown';
}

/** The part within the window, or all of it when none is. */
function visiblePart(start: number, end: number, size: number): [number, number] {
  const from = Math.max(0, start);
  const to = Math.min(size, end);
  return from < to ? [from, to] : [start, end];
}

/**
 * Can the user see this control, or scroll to it? One point that nothing covers is enough. As on a device, what is still
 * fading in counts too.
 */
export function isReachable(element: Element): boolean {
  if (!isPresent(element)) return false;
  const box = element.getBoundingClientRect();
  const [left, right] = visiblePart(box.left, box.right, innerWidth);
  const [top, bottom] = visiblePart(box.top, box.bottom, innerHeight);
  const at = (x: number, y: number) => [left + (right - left) * x, top + (bottom - top) * y] as const;

  const clip = clipping(element, ...at(0.5, 0.5));
  if (typeof clip === 'object') return isReachable(clip);
  // A menu that still opens cuts its entries off for a moment.
  return [at(0.5, 0.5), at(0.1, 0.1), at(0.9, 0.1), at(0.1, 0.9), at(0.9, 0.9)].some(([x, y]) => {
    if (clip === 'hidden' && clipping(element, x, y) !== 'shown') return false;
    const hit = document.elementFromPoint(x, y);
    return hit !== null && (element.contains(hit) || hit.contains(element));
  });
}

/** Scrolls what the user could scroll, as little as it takes. */
export function scrollIntoSight(element: Element): void {
  for (
    let parent = element.parentElement;
    parent && parent !== document.body;
    parent = parent.parentElement
  ) {
    const style = getComputedStyle(parent);
    const box = element.getBoundingClientRect();
    const frame = parent.getBoundingClientRect();
    const by = (start: number, end: number, from: number, to: number) =>
      start < from ? start - from : end > to ? Math.min(end - to, start - from) : 0;
    if (canScroll(style.overflowY)) parent.scrollTop += by(box.top, box.bottom, frame.top, frame.bottom);
    if (canScroll(style.overflowX)) parent.scrollLeft += by(box.left, box.right, frame.left, frame.right);
  }
}
