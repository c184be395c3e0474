import type { SocketMessage } from '@/api/socket';
import type { GroupCommand, GroupInfo, PlayQueueUpdate } from '@/together/serverGroups';
import { plainId } from './entrance';
import { peopleChanged } from './groupList';
import type { GroupMember } from './member';

/** Who hears of this device's way in and out of groups. */
export type GroupListener = {
  joined(info: GroupInfo): void;
  left(groupId: string): void;
  /** Something was asked of a group by a device that is in none. */
  notInGroup(): void;
  refused(why: 'missing' | 'forbidden'): void;
};

/** Hands on what the server says: to the member what concerns the group, the rest to `listener`. */
export function hearMessage(
  { MessageType, Data }: SocketMessage,
  member: GroupMember | null,
  listener: GroupListener,
): void {
  if (MessageType === 'SyncPlayCommand') {
    member?.command((Data ?? {}) as GroupCommand);
    return;
  }
  const { Type, Data: data } = (Data ?? {}) as { Type?: string; Data?: unknown };
  switch (Type) {
    case 'GroupJoined':
      listener.joined((data ?? {}) as GroupInfo);
      return;
    case 'GroupLeft':
      listener.left(plainId(data));
      return;
    case 'NotInGroup':
      listener.notInGroup();
      return;
    case 'LibraryAccessDenied':
      listener.refused('forbidden');
      return;
    case 'GroupDoesNotExist':
      listener.refused('missing');
      return;
    case 'UserJoined':
    case 'UserLeft':
      peopleChanged(Type === 'UserJoined' ? 'joined' : 'left', data);
      void member?.shown.refresh();
      return;
    case 'StateUpdate': {
      const { State } = (data ?? {}) as { State?: string };
      if (State) member?.shown.showState(State);
      return;
    }
    case 'PlayQueue':
      member?.queueCame((data ?? {}) as PlayQueueUpdate);
  }
}
