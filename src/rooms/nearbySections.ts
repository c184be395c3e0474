import { nearby } from '@/together/controllers';
import type { Section } from './content';
import type { Facts } from './facts';

// What rooms nearby show in the sheet. All of it stays away while they aren't possible.

export function joinNearby(peerId: string): void {
  void nearby().join(peerId);
}

/** A room from the moment that somebody asks to join it until it is left. */
export const roomSections = (_facts: Facts): Section[] => [];

/** Above the sessions that can be joined: the way back into the last one. */
export const rejoinSections = (_facts: Facts): Section[] => [];

/** Below them: joining by a code, and help for whoever finds nothing. */
export const codeSections = (_facts: Facts): Section[] => [];
