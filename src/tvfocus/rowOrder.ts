import type { RefObject } from 'react';
import type { View } from 'react-native';
import type { SharedValue } from 'react-native-reanimated';

type Anchor = RefObject<View | null>;

/** Where the rows of a TV's page stand, and which of them takes over when the one in use goes. */
export abstract class RowOrder {
  /** Once the top of the last row is known. */
  onMeasured: (lastTop: number) => void = () => {};

  protected readonly tops = new WeakMap<View, number>();
  protected inUse: View | null = null;
  /** Each row with the view that it had last: as the row goes, its anchor is empty already. */
  private readonly tracked = new Map<Anchor, { top?: SharedValue<number>; view: View | null }>();
  /** What stood above the row in use, when that is gone. Its own place moves as rows above it change. */
  private vacant: { above: View | undefined } | null = null;
  private measuring = false;
  private onSuccessor: (row: View) => void = () => {};

  /** Holds all rows. */
  protected abstract inner(): View | null | undefined;

  /** Hears which row took the place of the one in use, once that is gone. */
  succeedBy(onSuccessor: (row: View) => void): void {
    this.onSuccessor = onSuccessor;
  }

  track = (row: Anchor, top?: SharedValue<number>): (() => void) => {
    const entry = { top, view: row.current };
    this.tracked.set(row, entry);
    this.measureSoon();
    return () => {
      this.tracked.delete(row);
      this.measureSoon();
      const { view } = entry;
      if (!view || view !== this.inUse) return;
      const place = this.tops.get(view) ?? this.placeInUse();
      this.vacant = { above: this.inOrder().findLast(({ top }) => top < place)?.row };
    };
  };

  measureSoon(): void {
    if (this.measuring) return;
    this.measuring = true;
    setTimeout(() => {
      this.measuring = false;
      this.measureAll();
    }, 0);
  }

  /** Where the row in use is taken to stand before it was measured. */
  protected placeInUse(): number {
    return 0;
  }

  /** The row in use stands there, after others came or went. */
  protected abstract keepInView(top: number): void;

  protected measure(row: View, done: (top: number) => void, failed = () => {}): void {
    const inner = this.inner();
    if (!inner) return;
    row.measureLayout(
      inner,
      (_x, top) => {
        this.tops.set(row, top);
        done(top);
      },
      failed,
    );
  }

  private measureAll(): void {
    let left = 0;
    let last = 0;
    const settle = () => {
      left -= 1;
      if (left > 0) return;
      this.onMeasured(last);
      const top = this.inUse ? this.tops.get(this.inUse) : undefined;
      if (this.vacant) this.succeed();
      else if (top !== undefined) this.keepInView(top);
    };
    for (const [{ current: row }, entry] of this.tracked) {
      if (!row) continue;
      entry.view = row;
      left += 1;
      this.measure(
        row,
        (at) => {
          entry.top?.set(at);
          last = Math.max(last, at);
          settle();
        },
        settle,
      );
    }
  }

  private succeed(): void {
    const { vacant } = this;
    if (vacant === null) return;
    this.vacant = null;
    const rows = this.inOrder().map(({ row }) => row);
    const next = rows[vacant.above ? rows.indexOf(vacant.above) + 1 : 0] ?? rows.at(-1);
    if (next) this.onSuccessor(next);
  }

  /** Rows that were just mounted may have no place yet. */
  private inOrder(): { row: View; top: number }[] {
    const placed = [...this.tracked.keys()].flatMap(({ current: row }) => {
      const top = row ? this.tops.get(row) : undefined;
      return row && top !== undefined ? [{ row, top }] : [];
    });
    return placed.sort((a, b) => a.top - b.top);
  }
}
