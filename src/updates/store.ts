import { create } from 'zustand';
import { onAppState } from '@/platform/appState';
import { type UpdateEvent, type UpdateState, type UpdateStep, updateReducer } from './machine';

/** Holds where one kind of update stands. It changes by events only. */
export function createUpdates(
  initial: UpdateState,
  onChange: (next: UpdateState, before: UpdateState) => void = () => {},
) {
  const useStore = create(() => ({ state: initial }));
  const state = () => useStore.getState().state;
  /** False when the event changed nothing. */
  const send = (event: UpdateEvent): boolean => {
    const before = state();
    const next = updateReducer(before, event);
    if (next === before) return false;
    onChange(next, before);
    useStore.setState({ state: next });
    return true;
  };
  const fail = (step: UpdateStep, failure: unknown): void => {
    const message = failure instanceof Error ? failure.message : String(failure);
    send({ type: 'failed', step, message });
  };
  return { useStore, state, send, fail };
}

/** Each time the app is in front again. */
export function onReturn(listener: () => void): void {
  let wasAway = false;
  onAppState((now) => {
    if (now === 'active' && wasAway) listener();
    wasAway = now !== 'active';
  });
}
