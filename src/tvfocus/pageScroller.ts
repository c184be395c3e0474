import type { ScrollView, View } from 'react-native';
import { onKeyboard } from '@/platform/keyboard';
import { focusedTextInput } from '@/platform/textInput';
import { GLIDE_MS } from './glide';
import { RowOrder } from './rowOrder';
import {
  FOCUS_SCROLL_MARGIN,
  focusScrollOffset,
  keyboardOverlap,
  ROW_TOP_MARGIN,
  rowScrollOffset,
} from './scrollRules';

type ScrollHandle = ScrollView & { getInnerViewRef(): View | null };
export type GetScrollView = () => ScrollView | null | undefined;
type Glide = (view: ScrollView, from: number, to: number) => void;

/** Keeps the focused control of a TV page in view, or the row that asks for it. */
export class PageScroller extends RowOrder {
  /** Where the page is, or is on its way to. */
  private offset = 0;
  private restsAt = 0;
  private viewport = 0;
  private content = 0;
  private overlap = 0;
  private pending: { target?: View; row?: View } | null = null;

  private getScrollView: GetScrollView = () => null;
  private glide: Glide = () => {};

  /** `centred`: the focused control stays in the middle instead of just in view. */
  constructor(private readonly centred = false) {
    super();
  }

  protected inner(): View | null | undefined {
    return (this.getScrollView() as ScrollHandle | null | undefined)?.getInnerViewRef();
  }

  protected keepInView(): void {
    if (this.inUse && !this.pending) this.request({ row: this.inUse, target: this.inUse });
  }

  drive(getScrollView: GetScrollView, glide: Glide): void {
    this.getScrollView = getScrollView;
    this.glide = glide;
  }

  laidOut(height: number): void {
    this.viewport = height;
  }

  contentChanged(height: number): void {
    this.content = Math.max(0, height - this.overlap);
    this.offset = Math.min(this.offset, Math.max(0, height - this.viewport));
  }

  scrolled(offset: number): void {
    if (performance.now() > this.restsAt) this.offset = offset;
  }

  /** Somebody else has moved the page. */
  movedTo(offset: number): void {
    this.offset = offset;
  }

  /** What is asked for in one turn of the event loop becomes one scroll; a row goes before a control. */
  request(wanted: { target?: View; row?: View }): void {
    if (!this.pending) setTimeout(() => this.run(), 0);
    // A control tells after its row: what comes then is the next one.
    this.pending = this.pending?.target ? wanted : { ...this.pending, ...wanted };
    // The row that the focus has just left may go before the page moves: nothing takes over from it.
    this.inUse = this.pending.row ?? null;
  }

  followKeyboard(onOverlap: (overlap: number) => void): () => void {
    const setOverlap = (overlap: number) => {
      this.overlap = overlap;
      onOverlap(overlap);
    };
    return onKeyboard({
      shown: (screenY) =>
        this.getScrollView()
          ?.getNativeScrollRef()
          ?.measureInWindow((_x, pageTop, _width, pageHeight) => {
            const keyboardTop = screenY > 0 ? screenY : null;
            setOverlap(keyboardOverlap({ pageTop, pageHeight, keyboardTop }));
            const field = focusedTextInput();
            if (this.overlap > 0 && field) this.request({ target: field });
          }),
      hidden: () => setOverlap(0),
    });
  }

  private run(): void {
    const { target, row } = this.pending ?? {};
    this.pending = null;
    const subject = row ?? target;
    const view = this.getScrollView();
    const inner = this.inner();
    if (!view || !inner || !subject) return;
    // What has just come may have made the page longer than it was last told.
    inner.measure((_x, _y, _width, height) => this.contentChanged(height));
    subject.measureLayout(
      inner,
      (_x, top, _width, height) => this.reveal(view, top, height, subject === row),
      () => {},
    );
  }

  private reveal(view: ScrollView, top: number, height: number, isRow: boolean): void {
    const overlap = Math.min(this.overlap, this.viewport);
    const viewport = this.viewport - overlap;
    const content = this.content + overlap;
    if (viewport <= 0) return;
    const wanted = isRow
      ? rowScrollOffset({ top, viewport, content, margin: Math.round(viewport * ROW_TOP_MARGIN) })
      : focusScrollOffset({
          offset: this.offset,
          top,
          bottom: top + height,
          viewport,
          content,
          margin: this.centred
            ? Math.floor((viewport - height) / 2)
            : Math.round(viewport * FOCUS_SCROLL_MARGIN),
        });
    if (Math.abs(wanted - this.offset) < 1) return;
    const from = this.offset;
    this.offset = wanted;
    // A list that keeps its choice in the middle opens there, however far down that is.
    const isFar = top + height <= from || top >= from + viewport;
    if (this.centred && isFar) {
      view.scrollTo({ y: wanted, animated: false });
      return;
    }
    this.restsAt = performance.now() + GLIDE_MS;
    this.glide(view, from, wanted);
  }
}
