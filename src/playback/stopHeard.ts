const STOP_WAIT_MS = 3000;

/** What comes next waits for the last title's stop, but not for a server that hangs. */
export const stopHeard = (told: Promise<void>): Promise<void> =>
  Promise.race([told, new Promise<void>((resolve) => setTimeout(resolve, STOP_WAIT_MS))]);
