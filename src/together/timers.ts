type Handle = ReturnType<typeof setTimeout>;

/** Where time comes from. Tests let a whole evening pass in milliseconds. */
export type Timers = {
  setTimeout(work: () => void, ms: number): Handle;
  clearTimeout(handle: Handle | undefined): void;
  setInterval(work: () => void, ms: number): Handle;
  clearInterval(handle: Handle | undefined): void;
};
export type TimerHandle = Handle;

export const realTimers: Timers = {
  setTimeout: (work, ms) => setTimeout(work, ms),
  clearTimeout: (handle) => clearTimeout(handle),
  setInterval: (work, ms) => setInterval(work, ms),
  clearInterval: (handle) => clearInterval(handle),
};
