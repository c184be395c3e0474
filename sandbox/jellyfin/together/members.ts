import type { Session, Sessions } from '../sessions';

type Member = {
  id: string;
  userId?: string;
  name: string;
  ping: number;
  buffering: boolean;
  /** The others don't wait for this one. */
  ignored: boolean;
};
/** Who hears of something: `ready` are those who need not load. */
export type To = 'all' | 'others' | 'ready' | 'sender';

/** Milliseconds, of a member who told none. */
const USUAL_PING = 500;

/** The devices of a group. A device whose last socket closed is no member any more, so each can be told. */
export class Members {
  #all = new Map<string, Member>();

  constructor(readonly sessions: Sessions) {}

  list(): Member[] {
    return [...this.#all.values()];
  }

  /** Who is a member already stays as he is. */
  add({ id, userId }: Session) {
    const name = this.sessions.state.user(userId)?.name ?? '';
    if (!this.#all.has(id))
      this.#all.set(id, { id, userId, name, ping: USUAL_PING, buffering: false, ignored: false });
  }

  remove(id: string) {
    this.#all.delete(id);
  }

  change(id: string, change: Partial<Member>) {
    const member = this.#all.get(id);
    if (member) Object.assign(member, change);
  }

  changeAll(change: Partial<Member>) {
    for (const member of this.#all.values()) Object.assign(member, change);
  }

  get highestPing() {
    return Math.max(...this.list().map((member) => member.ping));
  }

  get waited() {
    return this.list().some((member) => member.buffering && !member.ignored);
  }

  send(by: string, to: To, type: string, data: unknown) {
    const heard = this.list()
      .filter((member) => to !== 'others' || member.id !== by)
      .filter((member) => to !== 'ready' || !member.buffering);
    for (const id of to === 'sender' ? [by] : heard.map((member) => member.id)) {
      const session = this.sessions.get(id);
      if (session) this.sessions.send(session, type, data);
    }
  }
}
