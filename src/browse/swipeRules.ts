// What a sideways swipe on a row does. The gesture asks this for every frame, on its own thread.

/** In which directions a row can be swiped: to the right (leading), to the left (trailing). */
export type SwipeSides = { leading: boolean; trailing: boolean };

/** After this much travel the swipe takes over the touch; a fling needs it too. All lengths in px. */
const ACTIVATE_X = 12;
/** Travel up or down that leaves the touch to the list. */
export const FAIL_Y = 10;
/** From here on letting go fires the side. */
const COMMIT_X = 110;
/** px/s */
const FLING_VX = 900;
/** Along the screen's edge the system's back gesture has its place. */
export const EDGE_X = 24;
const OVERSHOOT = 40;
const NEVER = 10_000;
/** Where a removed row slides to. */
export const REVEAL = 600;

export const activeOffsetX = ({ leading, trailing }: SwipeSides): [number, number] => [
  trailing ? -ACTIVATE_X : -NEVER,
  leading ? ACTIVATE_X : NEVER,
];

/** How far the row follows the finger: ever more slowly once letting go would fire. */
export function swipeOffset(dx: number, { leading, trailing }: SwipeSides): number {
  'worklet';
  if (dx === 0 || (dx > 0 ? !leading : !trailing)) return 0;
  const travel = Math.abs(dx);
  const beyond = (travel - COMMIT_X) / OVERSHOOT;
  return Math.sign(dx) * (beyond <= 0 ? travel : COMMIT_X + (OVERSHOOT * beyond) / (beyond + 1));
}

export function armed(offset: number): boolean {
  'worklet';
  return Math.abs(offset) >= COMMIT_X;
}

/** The side that fires when the finger lifts. Flinging the row back takes the swipe back. */
export function swipeEnd(
  dx: number,
  velocity: number,
  { leading, trailing }: SwipeSides,
): 'leading' | 'trailing' | null {
  'worklet';
  if (dx === 0 || (dx > 0 ? !leading : !trailing)) return null;
  const travel = Math.abs(dx);
  const speed = velocity * Math.sign(dx);
  if (speed < -FLING_VX) return null;
  const fires = travel >= COMMIT_X || (speed >= FLING_VX && travel >= ACTIVATE_X);
  return fires ? (dx > 0 ? 'leading' : 'trailing') : null;
}
