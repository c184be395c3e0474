import { inTime } from '@/basics/wait';

const STOP_WAIT_MS = 3000;

/** What comes next waits for the last title's stop, but not for a server that hangs. */
export const stopHeard = (told: Promise<void>): Promise<void> => inTime(told, STOP_WAIT_MS, undefined);
