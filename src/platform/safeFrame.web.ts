import type { Frame } from './safeFrame';

/** The browser's frame is measured once: it misses every later change of the window. */
export const useSafeFrame = (): Frame | null => null;
