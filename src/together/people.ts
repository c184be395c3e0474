import { groupCount } from './serverGroups';
import type { TogetherState } from './store';

/** How many take part in the shared session: null outside one, 0 when nobody knows. */
export function roomPeople({ mode, phase, members, syncplay }: TogetherState): number | null {
  if (syncplay.group) return groupCount(syncplay.group) ?? 0;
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

export const peopleText = (count: number): string => (count === 1 ? '1 person' : `${count} people`);

/** Of "Ana · Pixel 9" the name. */
export const shortName = (name: string | null | undefined): string =>
  name?.split(' · ')[0]?.trim() || 'the host';
