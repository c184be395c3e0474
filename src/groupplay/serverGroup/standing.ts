import type { ApiClient } from '@/accounts/client';
import type { SyncPlayQueueTarget } from '@/together/serverGroups';
import type { Time } from '../time';
import { GroupPlace } from './place';

/** An account at the server whose group it is in. */
export type Line = { api: ApiClient; userId: string; serverId: string };

/** Where a member and the group stand. All parts that keep the two together share it. */
export class Standing {
  readonly place: GroupPlace;
  /** What the group plays. */
  target: SyncPlayQueueTarget | null = null;
  /** This device brought what plays, so it is the one that goes on to the next title. */
  isPicker = false;
  /** The group was left: what still waits has no effect any more. */
  isOver = false;

  constructor(
    readonly line: Line,
    readonly groupId: string,
    readonly time: Time,
  ) {
    this.place = new GroupPlace(line.api, time);
  }

  /** Runs unless the group was left by then. */
  later(ms: number, work: () => void): void {
    this.time.timers.setTimeout(() => {
      if (!this.isOver) work();
    }, ms);
  }
}
