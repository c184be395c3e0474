import { DOUBLE_PRESS_MS } from '@/tvfocus/keys';

// Taps on the sides of the picture: one toggles the controls, two seek, and from then on each further one does.
// All times in milliseconds. Every rule gives back the very same state when nothing changes.

export type Side = 'left' | 'right';
export type Zone = Side | 'middle';
/** Seconds that one seek covers, by side. */
export type SeekSteps = Record<Side, number>;
export type TapTiming = {
  /** How soon a second tap must follow. */
  windowMs: number;
  /** How long a further tap still seeks. */
  seekModeMs: number;
};

export const TOUCH_TIMING: TapTiming = { windowMs: 300, seekModeMs: 800 };
export const REMOTE_TIMING: TapTiming = { windowMs: DOUBLE_PRESS_MS, seekModeMs: 1000 };

export type TapSeekState =
  | { phase: 'idle' }
  | { phase: 'pending'; zone: Zone; until: number }
  | { phase: 'seeking'; side: Side; seconds: number; until: number };

export type TapSeekEvent =
  | { type: 'tap'; zone: Zone; live: boolean; now: number; step: SeekSteps; timing: TapTiming }
  | { type: 'seek'; side: Side; now: number; step: SeekSteps; timing: TapTiming }
  | { type: 'tick'; now: number }
  | { type: 'end' };

export type TapSeekEffect = { type: 'toggle' } | { type: 'seek'; seconds: number };
type TapSeekStep = { state: TapSeekState; effect: TapSeekEffect | null };

export const TAP_IDLE: TapSeekState = { phase: 'idle' };
const TOGGLE: TapSeekEffect = { type: 'toggle' };

export function tapZone(x: number, width: number): Zone {
  if (x <= width / 3) return 'left';
  return x >= (2 * width) / 3 ? 'right' : 'middle';
}

export const tapSeekDeadline = (state: TapSeekState): number | null =>
  state.phase === 'idle' ? null : state.until;

function seek(
  before: TapSeekState,
  side: Side,
  { now, step, timing }: { now: number; step: SeekSteps; timing: TapTiming },
): TapSeekStep {
  const streak = before.phase === 'seeking' && before.side === side ? before.seconds : 0;
  return {
    state: { phase: 'seeking', side, seconds: streak + step[side], until: now + timing.seekModeMs },
    effect: { type: 'seek', seconds: side === 'left' ? -step.left : step.right },
  };
}

export function tapSeekTransition(state: TapSeekState, event: TapSeekEvent): TapSeekStep {
  const stay = { state, effect: null };
  if (event.type === 'end') return state.phase === 'idle' ? stay : { state: TAP_IDLE, effect: null };
  const expired = state.phase !== 'idle' && event.now >= state.until;
  // A tap that no second one followed.
  const single = expired && state.phase === 'pending' ? TOGGLE : null;
  if (event.type === 'tick') return expired ? { state: TAP_IDLE, effect: single } : stay;
  if (event.type === 'seek') return seek(expired ? TAP_IDLE : state, event.side, event);

  const zone = event.live ? 'middle' : event.zone;
  const pending: TapSeekState = { phase: 'pending', zone, until: event.now + event.timing.windowMs };
  if (state.phase === 'idle' || expired) return { state: pending, effect: single };
  if (state.phase === 'pending') {
    if (state.zone !== zone) return { state: pending, effect: null };
    return zone === 'middle' ? { state: TAP_IDLE, effect: TOGGLE } : seek(state, zone, event);
  }
  return zone === 'middle' ? { state: TAP_IDLE, effect: null } : seek(state, zone, event);
}
