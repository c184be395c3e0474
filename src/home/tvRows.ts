import type { RefObject } from 'react';
import type { ScrollView, View } from 'react-native';
import type { SharedValue } from 'react-native-reanimated';
import type { TvPageRows } from '@/tvfocus/scroll';

type Anchor = RefObject<View | null>;
type Glide = (view: ScrollView, from: number, to: number) => void;

/** What the rows of a TV's Home measure, and where they scroll to: the row in use stands at the top. */
export class TvRows implements TvPageRows {
  /** The top of the row that was last asked for. */
  target = 0;
  lastMove = Number.NEGATIVE_INFINITY;
  height = 0;
  viewport = 0;

  readonly column: Anchor = { current: null };
  readonly scrollView: RefObject<ScrollView | null> = { current: null };
  glide: Glide = () => {};
  /** After each scroll and each new layout. */
  onChange: () => void = () => {};
  /** Once the top of the last row is known. */
  onMeasured: (lastTop: number) => void = () => {};
  /** The row in use is gone; this one took its place. */
  onSuccessor: (row: View) => void = () => {};

  /** Each row with the view that it had last: as the row goes, its anchor is empty already. */
  private readonly tracked = new Map<Anchor, { top?: SharedValue<number>; view: View | null }>();
  private readonly tops = new WeakMap<View, number>();
  private pending: View | null = null;
  private inUse: View | null = null;
  /** What stood above the row in use, when that is gone. Its own place moves as rows above it change. */
  private vacant: { above: View | undefined } | null = null;
  private measuring = false;

  constructor(readonly scrollY: SharedValue<number>) {}

  /** For components: React's compiler passes over those that write to it themselves. */
  set(
    change: Partial<
      Pick<TvRows, 'height' | 'viewport' | 'glide' | 'onChange' | 'onMeasured' | 'onSuccessor'>
    >,
  ): void {
    Object.assign(this, change);
  }

  scrollTo = (row: View): void => {
    this.lastMove = Date.now();
    if (!this.pending) setTimeout(() => this.run(), 0);
    this.pending = row;
    this.inUse = row;
  };

  /** For what isn't a row; a row in it goes before it. */
  show = (view: View): void => {
    if (!this.pending) this.scrollTo(view);
  };

  track = (row: Anchor, top?: SharedValue<number>): (() => void) => {
    const entry = { top, view: row.current };
    this.tracked.set(row, entry);
    this.measureSoon();
    return () => {
      this.tracked.delete(row);
      const { view } = entry;
      if (!view || view !== this.inUse) return;
      const place = this.tops.get(view) ?? this.target;
      this.vacant = { above: this.inOrder().findLast(({ top }) => top < place)?.row };
      this.measureSoon();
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

  private run(): void {
    const row = this.pending;
    this.pending = null;
    if (!row) return;
    const known = this.tops.get(row);
    if (known !== undefined) this.goTo(known);
    this.measure(row, (top) => this.goTo(top));
  }

  private goTo(top: number): void {
    const view = this.scrollView.current;
    if (!view || Math.abs(top - this.target) < 1) return;
    const from = this.target;
    this.target = top;
    this.glide(view, from, top);
    this.onChange();
  }

  private measure(row: View, done: (top: number) => void, failed = () => {}): void {
    if (!this.column.current) return;
    row.measureLayout(
      this.column.current,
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
      this.succeed();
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
