import { describeError } from '@/accounts/errors';
import { reorder } from '@/downloads/queue';
import { downloadsState, dropRecords, patchRecord, putRecords } from '@/downloads/store';
import { removeFiles } from './folders';
import { DownloadRunner } from './runner';
import { all, apply, applyToAll, find } from './steps';

/** What the user asks for. */
class DownloadManager extends DownloadRunner {
  async pause(id: string): Promise<void> {
    if (!apply(id, { kind: 'pause' })) return;
    await this.halt(id);
    this.tick();
  }

  /** What comes from the engine must not hold up the others. */
  private async halt(id: string): Promise<void> {
    const isConverted = find(id)?.method === 'transcode';
    await (isConverted ? this.engine.stop(id) : this.engine.pause(id)).catch((error: unknown) =>
      console.warn('[downloads] could not stop a transfer:', describeError(error).title),
    );
    if (isConverted) patchRecord(id, (it) => (it.state === 'paused' ? { ...it, bytesDone: 0 } : it));
  }

  async resume(id: string): Promise<void> {
    apply(id, { kind: 'resume' });
    // What was under way goes on at once, whatever else runs.
    if (this.engine.has(id)) await this.begin(id);
    else this.tick();
  }

  retry(id: string): void {
    apply(id, { kind: 'retry' });
    this.tick();
  }

  async pauseAll(): Promise<void> {
    const paused = applyToAll(() => ({ kind: 'pause' }));
    await Promise.all(paused.map(({ itemId }) => this.halt(itemId)));
    this.tick();
  }

  async resumeAll(): Promise<void> {
    applyToAll(({ state }) => ({ kind: state === 'failed' ? 'retry' : 'resume' }));
    for (const { itemId, state } of all())
      if (state === 'queued' && this.engine.has(itemId)) await this.begin(itemId);
    this.tick();
  }

  /** Takes finished and unfinished downloads off the device. */
  async remove(...ids: string[]): Promise<void> {
    const removed = ids.flatMap((id) => find(id) ?? []);
    if (!removed.length) return;
    // Files without a record are cleaned up at the next start; a record without its file would be missed.
    const emptied = dropRecords(ids);
    const stopped = Promise.all(removed.map(({ itemId }) => this.engine.stop(itemId).catch(() => {})));
    await Promise.all([...removed, ...emptied].map((it) => removeFiles(it, stopped)));
    this.tick();
  }

  /** All of a collection, a show or an album. */
  async removeGroup(id: string): Promise<void> {
    const members = downloadsState().collections[id]?.itemIds ?? [];
    const grouped = all().flatMap(({ group, itemId }) => (group.id === id ? itemId : []));
    await this.remove(...new Set([...members, ...grouped]));
  }

  /** These belong to a server that was set up anew, and may have other ids there: what was under way begins again. */
  async leave(ids: readonly string[]): Promise<void> {
    await Promise.all(ids.map((id) => this.engine.stop(id).catch(() => {})));
    this.tick();
  }

  move(id: string, index: number): void {
    const places = reorder(all(), id, index);
    putRecords(
      all().flatMap((record) => {
        const order = places.get(record.itemId);
        return order === undefined ? [] : [{ ...record, order }];
      }),
      false,
    );
  }
}

export const downloadManager = new DownloadManager();
