import { type ReactNode, type Ref, useImperativeHandle, useRef } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';
import PagerView from 'react-native-pager-view';

export type PagedViewHandle = { setPage(page: number): void; setPageWithoutAnimation(page: number): void };
export type PagedViewProps = {
  ref?: Ref<PagedViewHandle>;
  initialPage?: number;
  /** May the user swipe? */
  scrollEnabled?: boolean;
  /** `position` is the page at the left, `offset` (0 to 1) how far the next one has come in. */
  onPageScroll?: (at: { position: number; offset: number }) => void;
  onPageSelected?: (at: { position: number }) => void;
  style?: StyleProp<ViewStyle>;
  /** One child for each page. */
  children: ReactNode;
};

export function PagedView({ ref, onPageScroll, onPageSelected, ...rest }: PagedViewProps) {
  const pager = useRef<PagerView>(null);
  useImperativeHandle(ref, () => ({
    setPage: (page) => pager.current?.setPage(page),
    setPageWithoutAnimation: (page) => pager.current?.setPageWithoutAnimation(page),
  }));
  return (
    <PagerView
      {...rest}
      ref={pager}
      onPageScroll={(event) => onPageScroll?.(event.nativeEvent)}
      onPageSelected={(event) => onPageSelected?.(event.nativeEvent)}
    />
  );
}
