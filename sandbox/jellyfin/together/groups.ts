import { EMPTY_ID } from '../model';
import type { Session, Sessions } from '../sessions';
import { Group } from './group';

/** The groups of people who watch together, and who is in which. */
export class Groups {
  #all = new Map<string, Group>();
  #of = new Map<string, Group>();
  /** How many devices each user has in groups. Joining one's own group again counts once more, and that stays. */
  #devices = new Map<string, number>();

  constructor(readonly sessions: Sessions) {
    sessions.onEnd = (session) => {
      try {
        if (this.of(session)) this.leave(session);
      } catch {
        // Nobody asked for this, so nobody hears that it failed; the member then stays in the group as a name only.
      }
    };
  }

  reset() {
    this.#all.clear();
    this.#of.clear();
    this.#devices.clear();
  }

  of(session: Session): Group | undefined {
    return this.#of.get(session.id);
  }

  isMember(userId: string): boolean {
    return (this.#devices.get(userId) ?? 0) > 0;
  }

  /** Those whose whole list the session's user may see. */
  openTo(session: Session): Group[] {
    return [...this.#all.values()].filter((group) => group.isOpenTo(session.userId));
  }

  create(session: Session, name: string): Group {
    if (this.of(session)) this.leave(session);
    const group = new Group(name, this.sessions);
    this.#all.set(group.id, group);
    this.#enter(session, group);
    group.create(session);
    return group;
  }

  join(session: Session, id: string) {
    const group = this.#all.get(id);
    if (!group) return this.#refuse(session, 'GroupDoesNotExist');
    if (!group.isOpenTo(session.userId)) return this.#refuse(session, 'LibraryAccessDenied', id);
    const before = this.of(session);
    if (before && before !== group) this.leave(session);
    this.#enter(session, group);
    group.join(session);
  }

  leave(session: Session) {
    this.with(session, (group) => {
      this.#of.delete(session.id);
      this.#count(session, -1);
      group.leave(session);
      if (!group.members.list().length) this.#all.delete(group.id);
    });
  }

  /** Does something in the session's group. Without one the caller hears of it, but not in the answer. */
  with(session: Session, act: (group: Group) => void) {
    const group = this.of(session);
    if (group) act(group);
    else this.#refuse(session, 'NotInGroup');
  }

  #enter(session: Session, group: Group) {
    this.#of.set(session.id, group);
    this.#count(session, 1);
  }

  #count({ userId = '' }: Session, change: number) {
    this.#devices.set(userId, (this.#devices.get(userId) ?? 0) + change);
  }

  #refuse(session: Session, type: string, GroupId = EMPTY_ID) {
    this.sessions.send(session, 'SyncPlayGroupUpdate', { GroupId, Data: '', Type: type });
  }
}
