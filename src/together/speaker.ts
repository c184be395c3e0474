import type { SpeakerState } from './records';
import type { TogetherState } from './store';
import type { Member } from './wire';

// In a room one device can play the sound for all. The host chooses; a choice that is away leaves the sound to the host.

type Members = readonly Pick<Member, 'id' | 'name' | 'away'>[];
/** A member's id, or null for every device. */
type Choice = string | null;

const find = (members: Members, id: Choice) => members.find((member) => member.id === id);

/** Also while it is away, a member stays chosen; once it has left, the host is. */
export const keepChoice = (choice: Choice, members: Members, hostId: string): Choice =>
  choice === null || choice === hostId || find(members, choice) ? choice : hostId;

/** The device that plays now. */
export function soundDevice(choice: Choice, members: Members, hostId: string): Choice {
  const kept = keepChoice(choice, members, hostId);
  return find(members, kept)?.away ? hostId : kept;
}

export function validChoice(choice: Choice, members: Members, hostId: string): boolean {
  const member = find(members, choice);
  return choice === null || choice === hostId || (member !== undefined && !member.away);
}

export const mutedHere = (target: Choice, selfId: string | null): boolean =>
  target !== null && target !== selfId;

/** A room that watches keeps the sound of every device. */
export const muteSession = ({ mode, kind, speaker }: TogetherState): boolean =>
  mode === 'nearby' && kind === 'audio' && speaker !== null && mutedHere(speaker.target, speaker.selfId);

type Room = { hostName: string | null; members: Members };

export function speakerLabel({ target, selfId, hostId }: SpeakerState, { hostName, members }: Room): string {
  if (target === null) return 'Every device';
  if (target === selfId) return 'This device';
  if (target === hostId) return hostName || 'The host';
  return find(members, target)?.name || 'Another device';
}

export function speakerNote(speaker: SpeakerState, room: Room): string {
  const label = speakerLabel(speaker, room);
  const isName = speaker.target !== null && speaker.target !== speaker.selfId;
  return `Sound plays on ${isName ? label : label.toLowerCase()} now.`;
}

/** `self`: the sound fell back to this device, which hosts. */
export const fallbackText = (self: boolean, hostName: string | null): string =>
  `The sound device left. Sound plays on ${self ? 'this device' : hostName || 'the host'} now.`;
