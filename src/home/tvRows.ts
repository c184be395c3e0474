import type { RefObject } from 'react';
import type { ScrollView, View } from 'react-native';
import type { SharedValue } from 'react-native-reanimated';
import { RowOrder } from '@/tvfocus/rowOrder';
import type { TvPageRows } from '@/tvfocus/scroll';

type Anchor = RefObject<View | null>;
type Glide = (view: ScrollView, from: number, to: number) => void;

/** What the rows of a TV's Home measure, and where they scroll to: the row in use stands at the top. */
export class TvRows extends RowOrder implements TvPageRows {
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

  private pending: View | null = null;

  constructor(readonly scrollY: SharedValue<number>) {
    super();
  }

  protected inner(): View | null {
    return this.column.current;
  }

  protected placeInUse(): number {
    return this.target;
  }

  /** For components, which React Compiler doesn't let write to it themselves. */
  set(change: Partial<Pick<TvRows, 'height' | 'viewport' | 'glide' | 'onChange' | 'onMeasured'>>): void {
    Object.assign(this, change);
  }

  protected keepInView(top: number): void {
    // The offline notice comes in above the first row, and is to be seen.
    if (this.pending || (top >= this.target && top < this.target + this.viewport / 4)) return;
    this.target = top;
    this.scrollView.current?.scrollTo({ y: top, animated: false });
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
}
