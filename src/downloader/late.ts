import { describeError } from '@/accounts/errors';
import { useSessionStore } from '@/accounts/session';
import type { DownloadRecord } from '@/downloads/records';
import { downloadsState, patchRecord } from '@/downloads/store';
import { useOnlineStore } from '@/net/reachability';
import { removeFiles } from './folders';
import { isCutOff, isOwned, originOf } from './origins';

const AGAIN_MS = 3_600_000;

/** What lies beside the file of a download. Never fails: the file plays without it. */
export async function extrasOf(record: DownloadRecord): Promise<Partial<DownloadRecord>> {
  const { images, subtitles, hasLyrics } = record;
  try {
    const origin = originOf(record);
    if (!origin || origin.isCutOff(record)) throw new Error('offline');
    return await origin.extras(record);
  } catch (error) {
    console.warn('[downloads] extras failed:', describeError(error).title);
    return { images, subtitles, hasLyrics, incomplete: true };
  }
}

/** Asks again for what couldn't be had when the file was finished. */
export class LateExtras {
  private isAsking = false;
  private occasion = '';
  private readonly askedAt = new Map<string, number>();

  private isDue(record: DownloadRecord, now: number): boolean {
    const askedAt = this.askedAt.get(record.itemId) ?? Number.NEGATIVE_INFINITY;
    return !!record.incomplete && now - askedAt >= AGAIN_MS && !isCutOff(record) && isOwned(record);
  }

  /** After a start, a sign-in or a loss of the connection all is asked for again, later once an hour. */
  async ask(now: number): Promise<void> {
    if (this.isAsking) return;
    const { session } = useSessionStore.getState();
    const occasion = `${session?.serverId} ${session?.userId} ${useOnlineStore.getState().offlineCount}`;
    if (occasion !== this.occasion) this.askedAt.clear();
    this.occasion = occasion;
    const due = Object.values(downloadsState().records).filter((record) => this.isDue(record, now));
    this.isAsking = true;
    for (const record of due) {
      const { itemId, createdAt } = record;
      this.askedAt.set(itemId, now);
      const extras = await extrasOf(record);
      const current = patchRecord(itemId, (it) =>
        it.createdAt === createdAt && it.state === 'completed' ? { ...it, ...extras } : it,
      );
      if (!current) void removeFiles(record);
    }
    this.isAsking = false;
  }
}
