import type { ApiClient } from '@/accounts/client';
import { getGroups } from '@/api/syncPlay';
import { secondsToTicks } from '@/api/ticks';
import { playerState, usePlayerStore } from '@/playback/store';
import { mediaKey } from '../picks';
import type { Time } from '../time';
import { plainId } from './entrance';
import { type Account, type NewQueue, queueOfMusic } from './newQueue';

// The server ends a group as soon as nobody is in it. When all lose the line at once, as in one house with one router, the
// first who is back makes it anew, and the others find it by its name (`nameAfter`).

const LOOK_EVERY_MS = 2000;
/** Two who come back at once must not both make one. */
const TURN_MS = 6000;

const wait = (ms: number, { timers }: Time) => new Promise<void>((done) => void timers.setTimeout(done, ms));

/** Of several groups that were made for the same lost one, all take the same. */
async function firstOf(api: ApiClient, name: string): Promise<string | null> {
  const groups = await getGroups(api).catch(() => []);
  const ids = groups.flatMap(({ GroupId, GroupName }) => (GroupName === name ? plainId(GroupId) : []));
  return ids.sort()[0] ?? null;
}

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
  time: Time,
  isWanted: () => boolean,
): Promise<string | null> {
  const turn = isPicker ? 0 : TURN_MS * (1 + Math.max(0, participants.indexOf(userName)));
  const until = time.now() + turn;
  for (;;) {
    const found = await firstOf(api, name);
    if (found || time.now() >= until || !isWanted()) return found;
    await wait(LOOK_EVERY_MS, time);
  }
}

/** Two devices that came back in the same moment may both have made one. */
export async function lookAgain(api: ApiClient, name: string, time: Time): Promise<string | null> {
  await wait(LOOK_EVERY_MS, time);
  return firstOf(api, name);
}

/** Music that goes on to its next song is no other. */
function titleNow(): string | null {
  const { now, picked } = playerState();
  return picked?.Id ?? mediaKey(now);
}

/** Tells once when this player has something else on, or nothing. */
export function onOtherTitle(tell: () => void): () => void {
  const title = titleNow();
  const stop = usePlayerStore.subscribe(() => {
    if (titleNow() === title) return;
    stop();
    tell();
  });
  return stop;
}

/** The list for the new group, from where it plays here by now: the next song may have begun. */
export async function goOnWith(account: Account, list: NewQueue): Promise<NewQueue> {
  const { now, position } = playerState();
  if (now?.kind === 'audio') return queueOfMusic(account, null);
  const isHere = now?.item.Id === list.items[list.index]?.Id;
  return isHere ? { ...list, startTicks: secondsToTicks(position) } : list;
}
