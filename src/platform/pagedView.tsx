import { type ReactNode, type Ref, useImperativeHandle, useRef } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';
import PagerView, { type PagerViewOnPageScrollEvent } from 'react-native-pager-view';
import Animated, { type SharedValue, useEvent } from 'react-native-reanimated';

export type PagedViewHandle = { setPage(page: number): void; setPageWithoutAnimation(page: number): void };
export type PagedViewProps = {
  ref?: Ref<PagedViewHandle>;
  initialPage?: number;
  /** May the user swipe? */
  scrollEnabled?: boolean;
  /** Follows the swipe: 1.5 is halfway between the second page and the third. */
  position?: SharedValue<number>;
  onPageSelected?: (at: { position: number }) => void;
  style?: StyleProp<ViewStyle>;
  /** One child for each page. */
  children: ReactNode;
};

const AnimatedPager = Animated.createAnimatedComponent(PagerView);

export function PagedView({ ref, position, onPageSelected, ...rest }: PagedViewProps) {
  const pager = useRef<PagerView>(null);
  useImperativeHandle(ref, () => ({
    setPage: (page) => pager.current?.setPage(page),
    setPageWithoutAnimation: (page) => pager.current?.setPageWithoutAnimation(page),
  }));
  // Read on the UI thread, so that what follows the swipe keeps up with it.
  const onPageScroll = useEvent<PagerViewOnPageScrollEvent>(
    (event) => {
      'worklet';
      position?.set(event.position + event.offset);
    },
    ['onPageScroll'],
  );
  return (
    <AnimatedPager
      {...rest}
      ref={pager}
      onPageScroll={onPageScroll}
      onPageSelected={(event) => onPageSelected?.(event.nativeEvent)}
    />
  );
}
