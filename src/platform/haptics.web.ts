import type { Haptic } from './haptics';

const PULSES: Record<Haptic, number | number[]> = {
  light: 10,
  medium: 20,
  success: [10, 60, 20],
  selection: 5,
};

export function haptic(kind: Haptic): void {
  // Before the first touch the browser refuses, with a complaint in its console.
  if (navigator.userActivation?.hasBeenActive) navigator.vibrate?.(PULSES[kind]);
}
