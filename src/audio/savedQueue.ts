import type { AccountScope } from '@/accounts/book';
import { textOfList } from '@/accounts/savedQueries';
import { isObject } from '@/basics/guards';
import { createSerialRunner } from '@/net/gates';
import { filesReady, filesSupported, readText, remove, writeText } from '@/platform/files';
import { forgetPlace, lastPlace } from './lastPlace';
import { type AudioQueue, jumpTo } from './queue';
import { restoreQueue } from './restoreQueue';
import { isAudioItemLike } from './slimItem';

// The queue outlives the app. Thousands of songs take megabytes: it is written only when it changes.

const FILE = 'audio/queue.v1.json';

type SavedQueue = AccountScope & { queue: AudioQueue; longForm: boolean };

/** The entries, of which there may be thousands, come last. */
async function textOf({ queue: { entries, ...queue }, ...saved }: SavedQueue): Promise<string> {
  const start = JSON.stringify({ ...saved, queue }).slice(0, -'}}'.length);
  return `${start},"entries":${await textOfList(entries)}}}`;
}

/** What the file is to hold; null for none. */
let wanted: SavedQueue | null = null;
const writer = createSerialRunner(async () => {
  await filesReady;
  if (!filesSupported()) return;
  if (wanted) await writeText(FILE, await textOf(wanted));
  else await remove(FILE);
});

function keep(saved: SavedQueue | null): void {
  wanted = saved;
  writer.request().catch(() => console.warn('[audio] the queue could not be saved'));
}

/** The entry that plays is no change: its key stands with the place in it. */
const isSame = (a: AudioQueue, b: AudioQueue) =>
  a.entries === b.entries && a.shuffle === b.shuffle && a.repeat === b.repeat && a.source === b.source;

export function keepQueue({ serverId, userId }: AccountScope, queue: AudioQueue, longForm: boolean): void {
  const known = wanted?.serverId === serverId && wanted.userId === userId ? wanted.queue : null;
  if (!known || !isSame(known, queue)) keep({ serverId, userId, queue, longForm });
}

export function forgetQueue(): void {
  keep(null);
  forgetPlace();
}

/** What this account played last, and where in it; null when it's gone, or was another account's. */
export async function readLastQueue({ serverId, userId }: AccountScope) {
  await filesReady;
  let saved: unknown = wanted;
  try {
    saved ??= JSON.parse((filesSupported() && (await readText(FILE))) || 'null');
  } catch {
    return null;
  }
  if (!isObject(saved) || saved.serverId !== serverId || saved.userId !== userId) return null;
  const queue = restoreQueue(saved.queue, isAudioItemLike);
  if (!queue) return null;
  const place = lastPlace();
  const isThere = queue.entries.some(({ key }) => key === place?.key);
  return {
    queue: place && isThere ? jumpTo(queue, place.key) : queue,
    longForm: saved.longForm === true,
    position: place && isThere ? place.position : 0,
  };
}
