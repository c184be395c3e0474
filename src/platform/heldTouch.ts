import type { RefObject } from 'react';

/** While `isHeld` says so, what a finger does in the view doesn't scroll the page. The system's gestures see to that. */
export function useHeldTouch(_view: RefObject<unknown>, _isHeld: () => boolean): void {}
