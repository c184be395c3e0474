/*
 * Sums up the session in a short label, or null when there is nothing to tell, and cuts that label
 * down to one word. `togetherWord` reads the text of the label, so a new wording here has to be
 * matched there.
 */
import { peopleText, roomPeople } from '@/together/people';
import type { TogetherState } from '@/together/store';

const WAITING = 'Together · Waiting for everyone';

/** How things stand, for the players: they show by themselves what plays. */
export function togetherLabel(state: TogetherState): string | null {
  const { mode, phase, requests, members, waiting, hostName } = state;
  const people = roomPeople(state);
  const count = people ? `Together · ${peopleText(people)}` : 'Together';
  if (state.syncplay.group) return waiting ? WAITING : count;
  if (mode !== 'nearby') return null;
  switch (phase.name) {
    case 'hosting':
      // The order ranks what the host should see: a request hides a lost member, and that hides
      // the waiting.
      if (requests.length) return `Together · ${requests.length} want to join`;
      if (members.some(({ away }) => away)) return 'Together · Reconnecting…';
      return waiting ? WAITING : count;
    case 'syncing':
      return 'Together · Connecting';
    case 'joined':
      return waiting ? WAITING : `Together · with ${hostName || 'the host'}`;
    case 'reconnecting':
      return `Together · ${phase.waitingForHost ? 'Waiting for the host' : 'Reconnecting…'}`;
    case 'ended':
      return 'Together · Ended';
    default:
      return null;
  }
}

/** The same in one word. */
export function togetherWord(label: string): string {
  if (label.endsWith('Reconnecting…')) return 'Reconnecting…';
  // Whatever is left, such as 'Together · Ended', becomes 'Together'.
  return label.includes('Waiting') ? 'Waiting' : 'Together';
}
