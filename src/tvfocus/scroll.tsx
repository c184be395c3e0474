import {
  createContext,
  type Ref,
  type RefObject,
  use,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { ScrollView, type ScrollViewProps, View } from 'react-native';
import type { SharedValue } from 'react-native-reanimated';
import { isTV } from '@/theme/flags';
import { inheritFocus } from './engine';
import { useGlide } from './glide';
import { TvPageContext } from './page';
import { type GetScrollView, PageScroller } from './pageScroller';
import type { RowOrder } from './rowOrder';

/** For scroll views that follow the focus: nobody drags them, and they don't jump to a focused child by themselves. */
export const tvDrivenScroll = isTV ? { scrollEnabled: false, scrollsChildToFocus: false } : {};

export type TvPageRows = {
  /** Brings a row to the top of the page. */
  scrollTo(row: View): void;
  /** Keeps `top` at the row's place on the page. Returns what ends it: at once, before the focus leaves a row that goes. */
  track(row: RefObject<View | null>, top?: SharedValue<number>): () => void;
  scrollY?: SharedValue<number>;
};

/** The page scroller around a row; null outside one. */
export const TvRowScroll = createContext<TvPageRows | null>(null);

/** Makes a row known to its page, while it has something to focus. Returns what brings it to the top of the page. */
export function usePageRow(
  row: RefObject<View | null>,
  top?: SharedValue<number>,
  isFilled = true,
): () => void {
  const page = use(TvRowScroll);
  useLayoutEffect(() => (isFilled ? page?.track(row, top) : undefined), [page, row, top, isFilled]);
  return () => {
    if (row.current) page?.scrollTo(row.current);
  };
}

/** The focus of a row that goes is handed to the one that takes its place. */
export function useSuccession(rows: RowOrder): void {
  const page = use(TvPageContext);
  useEffect(() => rows.succeedBy((row) => page && inheritFocus(page, row)), [rows, page]);
}

type ScrollHandlers = Pick<ScrollViewProps, 'onLayout' | 'onContentSizeChange' | 'onScroll'>;
type PageScroll = {
  /** Spread onto the scroll view. */
  props: ScrollHandlers & Pick<ScrollViewProps, 'scrollEnabled' | 'onFocus'>;
  /** For TvRowScroll around the rows. */
  page: TvPageRows | null;
  /** Height of a spacer below the content, while the on-screen keyboard covers it. */
  keyboardPad: number;
};

function useDrivenScroll(
  getScrollView: GetScrollView,
  handlers: ScrollHandlers = {},
  centred = false,
): PageScroll {
  const glide = useGlide('y');
  const [{ scroller, page }] = useState(() => {
    const scroller = new PageScroller(centred);
    const scrollTo = (row: View) => scroller.request({ row });
    return { scroller, page: { scrollTo, track: scroller.track } };
  });
  useLayoutEffect(() => scroller.drive(getScrollView, glide), [scroller, getScrollView, glide]);
  useSuccession(scroller);
  const [keyboardPad, setKeyboardPad] = useState(0);
  useEffect(() => scroller.followKeyboard(setKeyboardPad), [scroller]);

  const props: PageScroll['props'] = {
    ...tvDrivenScroll,
    onLayout(event) {
      scroller.laidOut(event.nativeEvent.layout.height);
      handlers.onLayout?.(event);
    },
    onContentSizeChange(width, height) {
      scroller.contentChanged(height);
      handlers.onContentSizeChange?.(width, height);
    },
    onScroll(event) {
      scroller.scrolled(event.nativeEvent.contentOffset.y);
      handlers.onScroll?.(event);
    },
    onFocus(event) {
      scroller.request({ target: event.target as unknown as View });
    },
  };
  return { props, page, keyboardPad };
}

const STILL: PageScroll = { props: {}, page: null, keyboardPad: 0 };

/** On a TV the page follows the focus; elsewhere nothing is added to the scroll view. */
export const useTvPageScroll: (
  getScrollView: GetScrollView,
  handlers?: ScrollHandlers,
  centred?: boolean,
) => PageScroll = isTV ? useDrivenScroll : () => STILL;

/** A page that scrolls: with the finger, or after a TV's focus. */
export function TvScrollView({
  ref,
  children,
  onLayout,
  onContentSizeChange,
  onScroll,
  centred,
  ...rest
}: ScrollViewProps & {
  ref?: Ref<ScrollView>;
  /** On a TV the focused control stays in the middle. */
  centred?: boolean;
}) {
  const view = useRef<ScrollView>(null);
  useImperativeHandle(ref, () => view.current as ScrollView, []);
  const handlers = { onLayout, onContentSizeChange, onScroll };
  const { props, page, keyboardPad } = useTvPageScroll(() => view.current, handlers, centred);
  return (
    <ScrollView ref={view} {...rest} {...handlers} {...props}>
      {page ? <TvRowScroll value={page}>{children}</TvRowScroll> : children}
      {keyboardPad > 0 && <View style={{ height: keyboardPad }} />}
    </ScrollView>
  );
}
