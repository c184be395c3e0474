import type { ApiClient } from '@/accounts/client';
import { useSessionStore } from '@/accounts/session';
import { afterAllSaid } from '@/api/socket';
import type { SyncPlayQueueTarget } from '@/together/serverGroups';
import { togetherState } from '@/together/store';
import { createLane } from '../lane';
import type { Time } from '../time';
import { GroupPlace } from './place';

/** The others leave the next title to whoever picked this one. When that one has gone, one of them takes over, in turn. */
const STEP_IN_MS = 3000;
const TURN_MS = 1000;

export type InTurn = (request: () => Promise<void>) => Promise<void>;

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

  /** Requests one after the other. On a slow line the group may be left before it comes to one: another would hear it. */
  lane(): InTurn {
    const inTurn = createLane();
    return (request) =>
      inTurn(async () => {
        if (!this.isOver) await request();
      });
  }

  /** At the end of a title one device brings the next. `isDue`: for who steps in, whether it still has to come. */
  bringNext(bring: () => void, isDue = () => true): void {
    if (this.isPicker) {
      bring();
      return;
    }
    const { target } = this;
    this.hearOut(STEP_IN_MS + TURN_MS * ownPlace(), () => {
      if (this.target !== target || !isDue()) return;
      this.isPicker = true;
      bring();
    });
  }

  /** Runs once the server had so long to say more, and all has come in that it said: some lines are slow. */
  hearOut(ms: number, work: () => void): void {
    this.later(ms, () =>
      afterAllSaid(this.line.api, () => {
        if (!this.isOver) work();
      }),
    );
  }

  /** Runs unless the group was left by then. */
  later(ms: number, work: () => void): void {
    this.time.timers.setTimeout(() => {
      if (!this.isOver) work();
    }, ms);
  }
}

/** Among those who are there. */
function ownPlace(): number {
  const { participants } = togetherState().syncplay.group ?? {};
  return Math.max(0, participants?.indexOf(useSessionStore.getState().session?.userName ?? '') ?? 0);
}
