import { realTimers, type Timers } from '@/together/timers';

/** This device's clock and its timers: in a test a whole evening passes at once. */
export type Time = { now(): number; timers: Timers };
export const realTime: Time = { now: Date.now, timers: realTimers };
