import { downloadsSupported } from '@/downloads/lookups';
import { pickToStart, stallAction } from '@/downloads/queue';
import { type DownloadRecord, isFileMissing } from '@/downloads/records';
import { patchRecord, showProgress } from '@/downloads/store';
import { dueForPoll, dueForRetry, transition } from '@/downloads/transition';
import { isOffline, reportNetworkError, useOnlineStore } from '@/net/reachability';
import { currentAppState } from '@/platform/appState';
import { filesReady } from '@/platform/files';
import { toast } from '@/ui/toast';
import { beginTransfer } from './begin';
import { DownloadEngine } from './engine';
import { beginFailure, safeText, transferFailure } from './failureText';
import { finish } from './finish';
import { removeFiles } from './folders';
import { LateExtras } from './late';
import { cleanOrphans, findMissing, mendFilms, recover } from './leftovers';
import { isCutOff, isOwned, originOf } from './origins';
import { all, apply, applyToAll, find } from './steps';

const MAX_PARALLEL = 2;
const TICK_MS = 5000;

/** Runs every download of the app, two at a time. */
export abstract class DownloadRunner {
  private starting: Promise<void> | undefined;
  /** Until what earlier runs left is sorted out nothing begins. */
  private isReady = false;
  private readonly preparing = new Set<string>();
  private readonly finishing = new Set<string>();
  private readonly nudgedAt = new Map<string, number>();
  private readonly late = new LateExtras();

  protected readonly engine = new DownloadEngine(
    {
      onBegin: (id, total, validator) => {
        const note = (record: DownloadRecord) => {
          const bytesTotal = total || record.bytesTotal;
          const isKnown = record.bytesTotal === bytesTotal && record.validator === validator;
          return isKnown ? record : { ...record, bytesTotal, validator };
        };
        // What replaces the bytes of another file must be known by its own marks before there is any of it.
        patchRecord(id, note, !!find(id)?.bytesDone);
      },
      onProgress: (id, bytesDone, bytesTotal) =>
        showProgress(id, (record) =>
          transition(record, { kind: 'progress', bytesDone, bytesTotal, now: Date.now() }),
        ),
      onWhole: (id, bytes) => {
        patchRecord(id, (record) => ({ ...record, bytesDone: bytes, bytesTotal: bytes }));
      },
      onDone: (id) => void this.finalize(id),
      onError: (id, message, status, isFurther) => {
        const failure = transferFailure(message, status);
        apply(id, { kind: 'fail', ...failure, isFurther, now: Date.now() });
        if (failure.isLost) reportNetworkError(find(id)?.serverId);
        this.tick();
      },
    },
    (id, url) => {
      const record = find(id);
      return !!record && !!originOf(record)?.isAt(url, record);
    },
  );

  /** Starts the downloads once. */
  init(): Promise<void> {
    if (!downloadsSupported) return Promise.resolve();
    this.starting ??= this.start();
    return this.starting;
  }

  private async start(): Promise<void> {
    await filesReady;
    for (const record of all())
      if (record.state !== 'completed' && (await recover(record).catch(() => false)))
        void this.finalize(record.itemId);
    await cleanOrphans().catch(() => {});
    this.isReady = true;
    this.tick();
    setInterval(() => this.tick(), TICK_MS);
    useOnlineStore.subscribe(({ reachable }, before) => {
      if (reachable && before.reachable === false) this.retryAll();
    });
    void this.checkFiles().then((missing) => {
      if (missing.length) this.offerDownloadAgain(missing);
      return mendFilms(all());
    });
  }

  // The queue

  private isBusy = (id: string) => this.preparing.has(id) || this.finishing.has(id);

  /** Retries what is due, and starts what there is room for. */
  tick(): void {
    if (!this.isReady) return;
    const now = Date.now();
    for (const record of dueForRetry(all(), now))
      if (!isCutOff(record)) apply(record.itemId, { kind: 'autoRetry', now });
    for (const { itemId } of dueForPoll(all(), now)) apply(itemId, { kind: 'poll', now });
    const candidates = all().filter((record) =>
      record.state === 'queued'
        ? !this.isBusy(record.itemId) && isOwned(record) && !isCutOff(record)
        : !this.finishing.has(record.itemId),
    );
    for (const { itemId } of pickToStart(candidates, MAX_PARALLEL)) void this.begin(itemId);
    this.checkStalls(now);
    void this.late.ask(now);
  }

  /** What waits for its next try has waited for the server: that it was gone is no failure of theirs. */
  private retryAll(): void {
    applyToAll(({ retryAt }) => (retryAt === null ? null : { kind: 'retry' }));
    this.tick();
  }

  private checkStalls(now: number): void {
    const canAsk = currentAppState() === 'active' && !isOffline();
    for (const record of all()) {
      const { itemId, state, method } = record;
      if (state !== 'downloading' || this.isBusy(itemId)) continue;
      // A conversion would have to begin anew.
      const canNudge = canAsk && method === 'original';
      const action = stallAction(record, now, { canNudge, lastNudge: this.nudgedAt.get(itemId) });
      if (action === 'none') continue;
      showProgress(itemId, (it) => ({ ...it, speed: 0 }));
      if (action === 'quiet') continue;
      this.nudgedAt.set(itemId, now);
      void this.engine.nudge(itemId).catch(() => {});
    }
  }

  protected async begin(id: string): Promise<void> {
    if (!this.isReady || this.isBusy(id)) return;
    // Not worth a save: after a restart it waits for its turn again.
    if (!apply(id, { kind: 'start', now: Date.now() }, false)) return;
    if (this.engine.resume(id)) return;
    // The server may have the item under another id.
    const ids = [id];
    const current = () => ids.at(-1) ?? id;
    this.preparing.add(id);
    let isWhole = false;
    try {
      const record = find(id);
      isWhole = !!record && (await recover(record));
      if (record && !isWhole)
        await beginTransfer(record, this.engine, (movedTo) => {
          if (this.isBusy(movedTo)) return;
          ids.push(movedTo);
          this.preparing.add(movedTo);
        });
    } catch (error) {
      apply(current(), { kind: 'fail', ...beginFailure(error), now: Date.now() });
    }
    for (const it of ids) this.preparing.delete(it);
    if (isWhole) void this.finalize(id);
    else this.tick();
  }

  private async finalize(id: string): Promise<void> {
    if (this.finishing.has(id)) return;
    this.finishing.add(id);
    // Its place is free while the server looks for subtitles.
    this.tick();
    const record = find(id);
    try {
      const known = record && (await finish(record));
      if (known)
        patchRecord(id, (it) => {
          // Removed and asked for anew meanwhile.
          if (it.createdAt !== record.createdAt) return it;
          const live: DownloadRecord = it.state === 'failed' ? { ...it, state: 'downloading' } : it;
          const event = { kind: 'complete', bytes: known.bytesDone, now: Date.now() } as const;
          return { ...transition(live, event), ...known };
        });
    } catch (error) {
      const text = safeText(error instanceof Error ? error.message : '');
      apply(id, { kind: 'fail', error: text, now: Date.now() });
    }
    this.finishing.delete(id);
    // Removed meanwhile: its pictures may have come after that.
    if (record && !find(id)) void removeFiles(record);
    this.tick();
  }

  // Files that are gone

  /** Gives the ids of finished downloads without their file: of these, else of all. */
  checkFiles(ids?: readonly string[]): Promise<string[]> {
    const records = ids ? ids.flatMap((id) => find(id) ?? []) : all();
    return findMissing(records, this.isBusy);
  }

  offerDownloadAgain(ids: readonly string[]): void {
    const [first] = ids.flatMap((id) => find(id) ?? []);
    const text =
      ids.length === 1 && first
        ? `${first.item.Name || 'A download'} is no longer on this device`
        : `${ids.length} downloads are no longer on this device`;
    toast(text, {
      icon: 'exclamationmark.triangle',
      action: { label: 'Download again', onPress: () => this.downloadAgain(ids) },
    });
  }

  downloadAgain(ids: readonly string[]): void {
    applyToAll((record) => (ids.includes(record.itemId) && isFileMissing(record) ? { kind: 'retry' } : null));
    this.tick();
  }
}
