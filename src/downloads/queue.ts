import type { DownloadRecord } from './records';

const QUIET_AFTER_MS = 15_000;
const NUDGE_AFTER_MS = 60_000;
const NUDGE_GAP_MS = 180_000;

/** The queued downloads for which there is room. */
export function pickToStart(records: readonly DownloadRecord[], maxParallel: number): DownloadRecord[] {
  const running = records.filter(({ state }) => state === 'downloading').length;
  return records
    .filter(({ state }) => state === 'queued')
    .sort((a, b) => a.order - b.order || a.createdAt - b.createdAt)
    .slice(0, Math.max(0, maxParallel - running));
}

/** Behind all others. */
export const nextPlace = (records: Record<string, DownloadRecord>): number =>
  Object.values(records).reduce((next, { order }) => Math.max(next, order + 1), 0);

/** The new places of the unfinished downloads that get another one. */
export function reorder(
  records: readonly DownloadRecord[],
  itemId: string,
  toIndex: number,
): Map<string, number> {
  const queue = records.filter(({ state }) => state !== 'completed').sort((a, b) => a.order - b.order);
  const moved = queue.find((record) => record.itemId === itemId);
  if (!moved) return new Map();
  const next = queue.filter((record) => record !== moved);
  next.splice(Math.min(next.length, Math.max(0, toIndex)), 0, moved);
  return new Map(next.flatMap((record, place) => (record.order === place ? [] : [[record.itemId, place]])));
}

/** Whole seconds; null while nobody can tell. */
export function etaSeconds({ bytesDone, bytesTotal, speed }: DownloadRecord): number | null {
  if (!bytesTotal || speed <= 0) return null;
  return Math.max(0, Math.round((bytesTotal - bytesDone) / speed));
}

/** What to do about a download from which nothing more comes. */
export function stallAction(
  { state, progressAt, bytesDone, speed }: DownloadRecord,
  now: number,
  { canNudge, lastNudge }: { canNudge: boolean; lastNudge?: number },
): 'none' | 'quiet' | 'nudge' {
  if (state !== 'downloading' || progressAt === null) return 'none';
  const quiet = now - progressAt;
  const rested = lastNudge === undefined || now - lastNudge >= NUDGE_GAP_MS;
  if (canNudge && bytesDone > 0 && quiet >= NUDGE_AFTER_MS && rested) return 'nudge';
  return quiet >= QUIET_AFTER_MS && speed > 0 ? 'quiet' : 'none';
}
