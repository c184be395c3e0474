// Stepping through a list of live channels with the remote: the choice shows first and is tuned after a pause.
// Times in milliseconds. Every rule gives back the very same state when nothing changes.

export type ZapState =
  | { phase: 'idle' }
  /** `at`: when the last step was made. */
  | { phase: 'choosing'; index: number; at: number }
  | { phase: 'shown'; index: number; at: number };

/** `current`: the index of the playing channel. */
export type ZapEvent =
  | { type: 'step'; delta: 1 | -1; current: number; count: number; now: number }
  | { type: 'select' | 'tick' | 'tuned'; current: number; now: number }
  | { type: 'back' };

export const ZAP_IDLE: ZapState = { phase: 'idle' };
const ZAP_TUNE_MS = 700;
const ZAP_BANNER_MS = 3000;

export function zapDeadline(state: ZapState): number | null {
  if (state.phase === 'idle') return null;
  return state.at + (state.phase === 'choosing' ? ZAP_TUNE_MS : ZAP_BANNER_MS);
}

/** While a channel is being chosen the back key drops the choice. */
export const zapTakesBack = (state: ZapState): boolean => state.phase === 'choosing';

/** `tune`: the channel to play now. */
export function zapReducer(state: ZapState, event: ZapEvent): { state: ZapState; tune: number | null } {
  const choosing = state.phase === 'choosing';
  if (event.type === 'back') return { state: choosing ? ZAP_IDLE : state, tune: null };
  const { current, now } = event;
  if (event.type === 'step') {
    const { count, delta } = event;
    if (count < 2) return { state, tune: null };
    const index = ((choosing ? state.index : current) + delta + count) % count;
    return { state: { phase: 'choosing', index, at: now }, tune: null };
  }
  if (event.type === 'tuned') return { state: { phase: 'shown', index: current, at: now }, tune: null };
  const due = event.type === 'select' || now >= (zapDeadline(state) ?? Number.POSITIVE_INFINITY);
  if (choosing && due) {
    const { index } = state;
    return { state: { phase: 'shown', index, at: now }, tune: index === current ? null : index };
  }
  return { state: state.phase === 'shown' && event.type === 'tick' && due ? ZAP_IDLE : state, tune: null };
}
