/** So long the button shows what was asked for, while the group hasn't answered. */
export const PENDING_LIMIT = 1500;

/** A play or pause that this device has just asked the group for. */
export class PlayIntent {
  private pending: boolean | null = null;
  private sentAt = 0;

  constructor(private readonly now: () => number) {}

  sent(playing: boolean): void {
    this.pending = playing;
    this.sentAt = this.now();
  }

  /** What the group does now: the wish may have come true. */
  group(playing: boolean): void {
    if (playing === this.pending) this.pending = null;
  }

  /** The wish, while there is one, else the state of the group. */
  value<T extends boolean | null>(group: T): boolean | T {
    if (this.pending !== null && this.now() - this.sentAt > PENDING_LIMIT) this.pending = null;
    return this.pending ?? group;
  }

  /** The player must not go on, though the group still plays. */
  holdsPause(): boolean {
    return this.value(null) === false;
  }

  clear(): void {
    this.pending = null;
  }
}
