import type { TogetherState } from './port';

/** How many take part in the shared session: null outside one, 0 when nobody knows. */
export function roomPeople({ mode, phase, members, syncplay }: TogetherState): number | null {
  if (syncplay.group) return syncplay.group.people ?? 0;
  if (mode !== 'nearby') return null;
  switch (phase.name) {
    case 'hosting':
      return members.length + 1;
    case 'joined':
      return members.length + 2;
    case 'requesting':
    case 'syncing':
    case 'reconnecting':
      return 0;
    default:
      return null;
  }
}
