// Which control lies next in a direction: the rules of Android's own focus search.
export type Direction = 'Up' | 'Down' | 'Left' | 'Right';

/** A rectangle turned so that every move goes from `near` towards `far`; `low` and `high` are its sides. */
export type Box = { near: number; far: number; low: number; high: number };

export function turned(rect: DOMRectReadOnly, direction: Direction): Box {
  const left = Math.round(rect.left);
  const top = Math.round(rect.top);
  const right = Math.round(rect.right);
  const bottom = Math.round(rect.bottom);
  if (direction === 'Right') return { near: left, far: right, low: top, high: bottom };
  if (direction === 'Left') return { near: -right, far: -left, low: top, high: bottom };
  if (direction === 'Down') return { near: top, far: bottom, low: left, high: right };
  return { near: -bottom, far: -top, low: left, high: right };
}

export const isAhead = (from: Box, to: Box) =>
  to.far > to.near && to.high > to.low && (from.near < to.near || from.far <= to.near) && from.far < to.far;

const inBeam = (from: Box, to: Box) => to.high > from.low && to.low < from.high;
const gap = (from: Box, to: Box) => Math.max(0, to.near - from.far);

/** A control straight ahead beats one aside, unless it is farther up or down than that one reaches. */
function beamBeats(from: Box, a: Box, b: Box, sideways: boolean): boolean {
  if (!inBeam(from, a) || inBeam(from, b)) return false;
  return b.near < from.far || sideways || gap(from, a) < Math.max(1, b.far - from.far);
}

const cost = (from: Box, to: Box) =>
  13 * gap(from, to) ** 2 + ((from.low + from.high - to.low - to.high) / 2) ** 2;

export function isBetter(from: Box, a: Box, b: Box, direction: Direction): boolean {
  const sideways = direction === 'Left' || direction === 'Right';
  if (beamBeats(from, a, b, sideways)) return true;
  return !beamBeats(from, b, a, sideways) && cost(from, a) < cost(from, b);
}
