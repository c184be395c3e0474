/** How much of a programme is over, from 0 to 1. */
export const progressOf = ({ start, stop }: { start: number; stop: number }, time: number): number =>
  stop > start ? Math.min(1, Math.max(0, (time - start) / (stop - start))) : 0;
