import { diag } from '@/basics/diag';
import { median } from '@/together/clockSync';
import type { SyncSample } from './anchorFollower';

/** Of a long evening the last half hour is enough. */
const KEPT = 3600;

let role: 'host' | 'guest' | null = null;
let drifts: number[] = [];
let seeks = 0;

/** What a session leaves in the log for problem reports: what happened, and how well the player kept up. */
export const syncLog = {
  event: (name: string, data?: Record<string, unknown>): void => diag('together', name, data),

  start(as: 'host' | 'guest'): void {
    syncLog.stop();
    role = as;
  },

  sample({ drift, action }: SyncSample): void {
    if (!role || action === 'pause' || action === 'start') return;
    drifts = [...drifts.slice(1 - KEPT), Math.abs(drift)];
    if (action === 'seek') seeks++;
  },

  stop(): void {
    if (role && drifts.length)
      diag('together', 'kept-up', {
        role,
        samples: drifts.length,
        median: median(drifts),
        worst: Math.max(...drifts),
        seeks,
      });
    role = null;
    drifts = [];
    seeks = 0;
  },
};
