import { useSessionStore } from '@/accounts/session';
import { createSerialRunner } from '@/net/gates';
import { useOnlineStore } from '@/net/reachability';
import { onAppState } from '@/platform/appState';

/** A pull looks what other devices changed, a push only goes to the server when something changed here. */
export type SyncKind = 'pull' | 'push';

export const PUSH_AFTER_MS = 3000;
const PULL_EVERY_MS = 30_000;

/** When to sync what an account keeps on its server. One cycle runs at a time. */
export class SyncDriver {
  private pending: SyncKind | null = null;
  private pulledAt = 0;
  private isStarted = false;
  private readonly timers = new Map<string, ReturnType<typeof setTimeout>>();
  private readonly runner = createSerialRunner(async () => {
    const kind = this.pending ?? 'push';
    this.pending = null;
    await this.cycle(kind);
  });

  constructor(private readonly cycle: (kind: SyncKind) => Promise<void>) {}

  /** Starts once and for good. False when it had. */
  start(): boolean {
    if (this.isStarted) return false;
    this.isStarted = true;
    useSessionStore.subscribe(({ session }, { session: before }) => {
      if (session?.serverId === before?.serverId && session?.userId === before?.userId) return;
      this.clear();
      this.runner.reset();
      this.pending = null;
      if (session) this.pull();
    });
    useOnlineStore.subscribe(({ reachable }, before) => {
      if (reachable && !before.reachable) this.pull();
    });
    onAppState((state) => {
      if (state === 'active') return this.soon();
      // Timers stop behind other apps, and the app may be ended there.
      if (this.clear()) this.push();
    });
    if (useSessionStore.getState().session) this.pull();
    return true;
  }

  /** For screens and moments at which the user may expect news from another device. */
  soon(): void {
    const isRecent = Math.abs(Date.now() - this.pulledAt) < PULL_EVERY_MS;
    if (useSessionStore.getState().session && !isRecent) this.pull();
  }

  /** Pushes some time after the last change of that kind. */
  changed(what: string, ms = PUSH_AFTER_MS, pushed?: () => void): void {
    clearTimeout(this.timers.get(what));
    const push = () => {
      this.timers.delete(what);
      pushed?.();
      this.push();
    };
    this.timers.set(what, setTimeout(push, ms));
  }

  private clear(): boolean {
    const wasWaiting = this.timers.size > 0;
    this.timers.forEach(clearTimeout);
    this.timers.clear();
    return wasWaiting;
  }

  private pull(): void {
    this.pending = 'pull';
    this.pulledAt = Date.now();
    void this.runner.request();
  }

  private push(): void {
    this.pending ??= 'push';
    void this.runner.request();
  }
}
