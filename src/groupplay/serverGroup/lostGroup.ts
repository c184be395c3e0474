import type { ApiClient } from '@/accounts/client';
import { getGroups } from '@/api/syncPlay';
import type { Time } from '../time';
import { plainId } from './entrance';

// The server ends a group as soon as nobody is in it. When all lose the line at once, as in one house with one router, the
// first who is back makes it anew, and the others find it by its name (`nameAfter`).

const LOOK_EVERY_MS = 2000;
/** Two who come back at once must not both make one. */
const TURN_MS = 6000;

type Lost = {
  name: string;
  participants: readonly string[];
  userName: string;
  isPicker: boolean;
};

/** The id of the new group; null when it is up to this device to make it. */
export async function findAgain(
  api: ApiClient,
  { name, participants, userName, isPicker }: Lost,
  { now, timers }: Time,
  isWanted: () => boolean,
): Promise<string | null> {
  const turn = isPicker ? 0 : TURN_MS * (1 + Math.max(0, participants.indexOf(userName)));
  const until = now() + turn;
  for (;;) {
    const groups = await getGroups(api).catch(() => []);
    const found = groups.find(({ GroupName }) => GroupName === name);
    if (found) return plainId(found.GroupId);
    if (now() >= until || !isWanted()) return null;
    await new Promise<void>((done) => timers.setTimeout(done, LOOK_EVERY_MS));
  }
}
