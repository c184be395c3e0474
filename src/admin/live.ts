import type { AdminTarget } from './useAdminAccess';

export const SESSION_REFRESH_MS = 5000;
export const TASK_REFRESH_MS = 2000;
const LONGEST_MS = 60_000;
const MOST_DOUBLINGS = 6;

const word = (name: string) => (target: AdminTarget) => [...target.key, name];

/** The keys of what is read from a server. Nothing of it is saved, and it goes when the account changes. */
export const adminKeys = {
  info: word('info'),
  storage: word('storage'),
  sessions: word('sessions'),
  users: word('users'),
  ratings: word('ratings'),
  libraries: word('libraries'),
  tasks: word('tasks'),
  activity: word('activity'),
  devices: word('devices'),
  logs: word('logs'),
};

/** When a live list is to be read again: later after each failure, never while nobody looks. */
export function refreshDelay(live: boolean, base: number, failures: number): number | false {
  if (!live) return false;
  return failures > 0 ? Math.min(LONGEST_MS, base * 2 ** Math.min(failures, MOST_DOUBLINGS)) : base;
}
