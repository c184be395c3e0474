import { peopleText, roomPeople, shortName } from './people';
import { type TogetherState, useTogetherStore } from './store';

const joined = (...texts: (string | null | undefined | false)[]) => texts.filter(Boolean).join(' · ');
const TOGETHER = 'Together';
const WAITING = 'Waiting for everyone';
const PICK = 'Pick something to play';

/** Over a session's settings: who can join it, and how many did. */
export function sessionHeadline(state: TogetherState, serverName: string | null | undefined): string | null {
  if (state.mode === 'syncplay') return `On ${serverName || 'your server'} · from anywhere`;
  if (state.mode !== 'nearby' || !state.role) return null;
  return `Nearby · ${peopleText(state.members.length + (state.role === 'host' ? 1 : 2))}`;
}

/** The text of the room bar above the tabs; null outside a room. */
export function roomLabel(state: TogetherState): string | null {
  const { mode, phase, requests, members, waiting, item, hostName } = state;
  const title = item?.album || item?.name || null;
  const people = roomPeople(state);
  const count = people ? peopleText(people) : null;
  if (state.syncplay.group)
    return title ? joined(TOGETHER, title, waiting ? WAITING : count) : joined(TOGETHER, count, PICK);
  if (mode !== 'nearby') return null;
  switch (phase.name) {
    case 'hosting': {
      const [first, ...more] = requests;
      if (first && !more.length) return joined(TOGETHER, `${shortName(first.name)} wants to join`);
      if (first) return joined(TOGETHER, `${requests.length} want to join`);
      if (members.some(({ away }) => away)) return joined(TOGETHER, 'Reconnecting…');
      return title ? joined(TOGETHER, title, waiting ? WAITING : count) : joined(TOGETHER, count, PICK);
    }
    case 'requesting':
    case 'syncing':
      return joined(TOGETHER, 'Connecting…');
    case 'joined':
      return title
        ? joined(TOGETHER, title, waiting ? WAITING : count)
        : joined(TOGETHER, `Waiting for ${shortName(hostName)} to pick something`);
    case 'reconnecting':
      return joined(TOGETHER, phase.waitingForHost ? 'Waiting for the host' : 'Reconnecting…');
    case 'ended':
      return joined(TOGETHER, 'Ended');
    default:
      return null;
  }
}
export const useRoomLabel = (): string | null => useTogetherStore(roomLabel);

/** `locked`: only the host may pick. */
export type PlayForEveryone = { label: string; locked: boolean };
const FOR_EVERYONE: PlayForEveryone = { label: 'Play for everyone', locked: false };
const HOST_PICKS: PlayForEveryone = { label: 'Only the host picks', locked: true };

/** In a session, what a play button does; null outside one. */
export function playForEveryone(state: TogetherState): PlayForEveryone | null {
  const { mode, role, phase, onlyHostControls, syncplay } = state;
  if (syncplay.group) return FOR_EVERYONE;
  if (mode !== 'nearby') return null;
  if (role === 'host') return phase.name === 'hosting' ? FOR_EVERYONE : null;
  if (phase.name !== 'joined' && phase.name !== 'reconnecting') return null;
  return onlyHostControls ? HOST_PICKS : FOR_EVERYONE;
}
export const usePlayForEveryone = (): PlayForEveryone | null => useTogetherStore(playForEveryone);

export const SERVER_CONTROLS_TEXT =
  'Everyone can play, pause and seek. Server sessions (Jellyfin SyncPlay) have no host, so this cannot be changed. For “Only I control”, move to a nearby session.';

/** How "Only I control" shows: fixed, for the host to switch, or to read. */
export function controlSetting({
  mode,
  role,
  onlyHostControls: onlyHost,
}: TogetherState): { kind: 'server' } | { kind: 'switch' | 'shown'; onlyHost: boolean } | null {
  if (mode === 'syncplay') return { kind: 'server' };
  if (mode !== 'nearby' || !role) return null;
  return { kind: role === 'host' ? 'switch' : 'shown', onlyHost };
}
