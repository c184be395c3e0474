import { diag } from '@/basics/diag';
import {
  type DeckStatus,
  type StartVerdict,
  type StartWatch,
  startCheckIn,
  startVerdict,
} from './startWatch';

/** Keeps an eye on a player from the first `play` of a load until it sounds, and tells it again where it doesn't. */
export class StartWatcher {
  private watch: StartWatch | null = null;
  private verdict: StartVerdict | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** The last load that was heard. */
  private heard = 0;

  constructor(
    private readonly read: () => DeckStatus,
    private readonly playAgain: () => void,
  ) {}

  get watches(): boolean {
    return this.watch !== null;
  }

  /** False when there is nothing to watch any more. */
  begin(token: number): boolean {
    if (this.heard === token || this.watch?.token === token) return false;
    this.end();
    this.watch = { token, kicks: 0, since: performance.now(), readyAt: null };
    return true;
  }

  see(status: DeckStatus, token: number): StartVerdict | null {
    if (status.playing && !status.buffering) this.heard = token;
    const { watch } = this;
    if (!watch) return null;
    const now = performance.now();
    if (status.loaded) watch.readyAt ??= now;
    const verdict = startVerdict(watch, status, now);
    if (verdict !== this.verdict)
      diag('audio', 'watch', { verdict, token, kicks: watch.kicks, ms: Math.round(now - watch.since) });
    this.verdict = verdict;
    if (verdict === 'started' || verdict === 'give-up') this.end();
    else this.lookIn(startCheckIn(watch, status, verdict, now));
    return verdict;
  }

  private lookIn(ms: number | null): void {
    if (ms !== null) {
      this.timer ??= setTimeout(() => this.look(), ms);
      return;
    }
    clearTimeout(this.timer);
    this.timer = undefined;
  }

  private look(): void {
    this.timer = undefined;
    const { watch } = this;
    if (!watch) return;
    const status = this.read();
    if (this.see(status, watch.token) !== 'kick') return;
    watch.kicks++;
    watch.readyAt = performance.now();
    diag('audio', 'kick', { token: watch.token, kicks: watch.kicks, buffering: status.buffering });
    this.playAgain();
  }

  end(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.watch = this.verdict = null;
  }
}
