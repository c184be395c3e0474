import { diag } from '@/basics/diag';
import type { MusicStatus } from '@/platform/music';
import { type DeckStatus, type FocusPhase, transition } from './startWatch';

const STATUS_EVERY_MS = 10_000;

export const tenth = (seconds: number): number | string =>
  Number.isFinite(seconds) ? Math.round(seconds * 10) / 10 : String(seconds);

/** What a deck leaves in the problem report: of its many statuses only those that say something new. */
export class DeckLog {
  phase: FocusPhase = 'idle';
  private last = { key: '', at: 0 };
  private dropped = 0;

  note(event: string, data?: Record<string, unknown>): void {
    diag('audio', event, data);
  }

  move(event: 'play' | 'pause' | DeckStatus): void {
    const from = this.phase;
    this.phase = transition(from, event);
    if (this.phase !== from)
      this.note('phase', { from, to: this.phase, on: typeof event === 'string' ? event : 'status' });
  }

  drop(why: 'no-track' | 'stale', { playing, loaded, index, time, finished }: MusicStatus): void {
    this.dropped++;
    if (this.dropped === 1)
      this.note('status-drop', { why, playing, loaded, index, time: tenth(time), finished });
  }

  status(status: MusicStatus, more: Record<string, unknown>): void {
    if (this.dropped > 0) this.note('status-drop-end', { count: this.dropped });
    this.dropped = 0;
    const { playing, buffering, loaded, index, finished, time, duration } = status;
    const key = [playing, buffering, loaded, index].join();
    const now = performance.now();
    const isNews = key !== this.last.key || finished || (playing && now - this.last.at > STATUS_EVERY_MS);
    if (!isNews) return;
    this.last = { key, at: now };
    this.note('status', { ...status, time: tenth(time), duration: tenth(duration), ...more });
  }
}
