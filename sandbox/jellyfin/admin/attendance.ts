import type { Client } from '../model';
import type { ServerState } from '../state';

type Present = { client: Client; userId?: string };
export type Attendee = { userId: string; name: string; device: string };

/** The sessions by id. Whoever comes and goes stands in the activity log. */
export class Attendance<Session extends Present> extends Map<string, Session> {
  #known = new Map<string, Attendee>();

  constructor(readonly state: () => ServerState) {
    super();
  }

  override set(id: string, session: Session) {
    const user = this.state().user(session.userId);
    const who = user && { userId: user.id, name: user.name, device: session.client.device };
    if (who && !this.has(id)) this.state().admin.activity.came(who);
    if (who) this.#known.set(id, who);
    return super.set(id, session);
  }

  override delete(id: string) {
    const who = this.#known.get(id);
    if (who && this.has(id)) this.state().admin.activity.left(who);
    this.#known.delete(id);
    return super.delete(id);
  }
}
