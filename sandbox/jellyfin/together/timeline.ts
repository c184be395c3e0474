import { TICKS } from '../model';

export const MS = TICKS / 1000;

/** Where a group stands: it was at `position` at the time `since`, or will be, when that lies ahead. */
export class Timeline {
  position = 0;
  since: number;
  /** Of the current title; without one nobody can go anywhere. */
  length = 0;

  constructor(readonly now: () => number) {
    this.since = now();
  }

  /** The position at this moment, if it plays. */
  get reached() {
    return this.position + Math.max(0, this.now() - this.since) * MS;
  }

  set(position: number) {
    this.position = position;
    this.since = this.now();
  }

  within(position: number) {
    return Math.min(Math.max(0, position), this.length);
  }
}
