import type { ApiClient } from '@/accounts/client';
import { isSocketOpen, onSocketOpen } from '@/api/socket';
import { askGroup } from '@/api/syncPlay';
import type { Time } from '../time';

const HEARD_WITHIN_MS = 1500;

/** `isOwn`: this device made the group. `brings`: a list for it follows. */
export type Arrival = { isOwn: boolean; brings: boolean };

type Answer = 'in' | 'refused' | 'silent';

export const plainId = (id: unknown): string => String(id).replaceAll('-', '').toLowerCase();

/** One way into a group. The server tells only open sockets who got in, and only once. */
export class Entrance {
  private said: Answer = 'silent';
  private tell: (answer: Answer) => void = () => {};

  constructor(
    private readonly api: ApiClient,
    private readonly time: Time,
    readonly how: Arrival,
  ) {}

  /** What the server said by its socket. */
  answer(said: Answer): void {
    this.said = said;
    this.tell(said);
  }

  /**
   * `request` gives the id of the group. Each further try lets a group that plays wait for this device: only for one's own
   * new group there may be many.
   */
  async enter(request: (api: ApiClient) => Promise<string>, tries: number): Promise<Answer> {
    if (!isSocketOpen(this.api)) await this.within((heard) => onSocketOpen(this.api, () => heard('in')));
    const GroupId = plainId(await request(this.api));
    for (let left = tries; ; left--) {
      const answer = this.said === 'silent' ? await this.within((heard) => this.listen(heard)) : this.said;
      if (answer !== 'silent' || !left) return answer;
      await askGroup(this.api, 'Join', { GroupId });
    }
  }

  private listen(heard: (answer: Answer) => void): () => void {
    this.tell = heard;
    return () => {};
  }

  private within(wait: (heard: (answer: Answer) => void) => () => void): Promise<Answer> {
    return new Promise((resolve) => {
      const { timers } = this.time;
      const end = (answer: Answer) => {
        timers.clearTimeout(limit);
        stop();
        resolve(answer);
      };
      const limit = timers.setTimeout(() => end('silent'), HEARD_WITHIN_MS);
      const stop = wait(end);
    });
  }
}
