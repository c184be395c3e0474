import { inOneLine } from '@/together/clip';
import { shortName } from '@/together/people';
import { fallbackText, mutedHere, speakerNote } from '@/together/speaker';
import { togetherState } from '@/together/store';
import { toast } from '@/ui/toast';
import type { Follower } from './follower';

// What a guest is told of the others.

export function tellPick({ members, selfId }: Follower, memberId: string, title: string): void {
  if (memberId === selfId) return;
  const member = members.find(({ id }) => id === memberId);
  toast(`${member ? shortName(member.name) : 'Someone'} picked ${inOneLine(title)}`, {
    icon: 'person.2.fill',
  });
}

/** `fallback`: the device that was heard has left. */
export function tellSpeaker({ speaker: target, selfId, hostId, members }: Follower, fallback: boolean): void {
  const { hostName, kind } = togetherState();
  if (kind !== 'audio') return;
  const note = speakerNote({ target, selfId, hostId }, { hostName, members });
  toast(fallback ? fallbackText(false, hostName) : note, {
    icon: mutedHere(target, selfId) ? 'speaker.slash.fill' : 'speaker.wave.2.fill',
  });
}
