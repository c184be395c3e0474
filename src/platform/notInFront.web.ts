import type { Reason } from './notInFront';

// A browser goes on by itself, and says nothing of headphones.
export function keepRunning(_reason: Reason, _on: boolean): void {}
export function onMustPause(_listener: () => void): void {}
