import { useSyncExternalStore } from 'react';
import { AppState } from 'react-native';

export type AppVisibility = 'active' | 'inactive' | 'background';

const known = (state: string | null): AppVisibility =>
  state === 'background' || state === 'inactive' ? state : 'active';

export const currentAppState = (): AppVisibility => known(AppState.currentState);

export function onAppState(listener: (state: AppVisibility) => void): () => void {
  const subscription = AppState.addEventListener('change', (state) => listener(known(state)));
  return () => subscription?.remove();
}

/** Does it at once, or as soon as the app is in front. Returns what calls it off. */
export function whenInFront(act: () => void): () => void {
  if (currentAppState() === 'active') {
    act();
    return () => {};
  }
  const stop = onAppState((state) => {
    if (state !== 'active') return;
    stop();
    act();
  });
  return stop;
}

const isActive = () => currentAppState() === 'active';

/** Whether the app is in front, on a screen that is lit. */
export const useAppActive = (): boolean => useSyncExternalStore(onAppState, isActive, isActive);
