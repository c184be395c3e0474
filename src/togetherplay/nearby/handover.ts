import { handoverAnchor } from '@/together/hostLoss';
import type { Member } from '@/together/wire';
import type { PlayerPort } from '../playerPort';
import { syncLog } from '../syncLog';
import type { Follower } from './follower';
import type { Takeover } from './hostRoom';

type Self = Pick<Member, 'id' | 'canHost' | 'noMedia'>;

/** Who could go on with the room, this device among them. */
export function candidates({ members }: Follower, self: Self): (Self & Pick<Member, 'joinedAt' | 'away'>)[] {
  const known = members.find(({ id }) => id === self.id);
  return [...members.filter((member) => member !== known), { ...self, joinedAt: known?.joinedAt }];
}

/** What this device takes over from its host: everyone goes on from where its own player is. */
export function takeOver(follower: Follower, port: PlayerPort, selfId: string, now: number): Takeover {
  const position = port.position();
  const offset = follower.clock.estimate?.offset ?? 0;
  const group = follower.anchor ?? { playing: port.isPlaying(), rate: 1, hostTime: now + offset, position };
  const { anchor, jumpSeconds } = handoverAnchor(group, offset, now, position);
  syncLog.event('promoted', { jumpMs: Math.round(jumpSeconds * 1000) });
  const { hostId: oldHost } = follower;
  const members = follower.members.filter(({ id }) => id !== selfId && id !== oldHost);
  return { oldHost, anchor, members, media: follower.media ?? 0, speaker: follower.speaker };
}
