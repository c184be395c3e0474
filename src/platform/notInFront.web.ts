import type { Reason } from './notInFront';

// A browser goes on by itself, and says nothing of headphones and windows.
export function keepRunning(_reason: Reason, _on: boolean): void {}
export function onHeadphonesOut(_listener: () => void): void {}
export function onWindowClosed(_listener: () => void): void {}
