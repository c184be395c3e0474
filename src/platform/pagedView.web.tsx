import { Children, useEffect, useEffectEvent, useImperativeHandle, useLayoutEffect, useRef } from 'react';
import { View } from 'react-native';
import type { PagedViewProps } from './pagedView';

/** Pages side by side in a scroller that snaps to them. */
export function PagedView({
  ref,
  initialPage = 0,
  scrollEnabled = true,
  position,
  onPageSelected,
  style,
  children,
}: PagedViewProps) {
  const frame = useRef<View>(null);
  const page = useRef(initialPage);
  const scroller = () => frame.current as unknown as HTMLElement | null;
  const show = (to: number, behavior: ScrollBehavior) => {
    const element = scroller();
    element?.scrollTo({ left: to * element.clientWidth, behavior });
  };
  useImperativeHandle(ref, () => ({
    setPage: (to) => show(to, 'smooth'),
    setPageWithoutAnimation: (to) => show(to, 'instant'),
  }));
  useLayoutEffect(() => {
    const element = frame.current as unknown as HTMLElement;
    const place = () => element.scrollTo({ left: page.current * element.clientWidth, behavior: 'instant' });
    place();
    const watch = new ResizeObserver(place);
    watch.observe(element);
    return () => watch.disconnect();
  }, []);
  const selected = useEffectEvent((to: number) => onPageSelected?.({ position: to }));
  // As on a device, the first page is told too.
  useEffect(() => selected(page.current), []);
  useEffect(() => {
    const element = scroller();
    if (!element) return;
    const scrolled = () => {
      const at = element.scrollLeft / Math.max(1, element.clientWidth);
      position?.set(at);
      const nearest = Math.round(at);
      if (nearest === page.current || Math.abs(at - nearest) > 0.02) return;
      page.current = nearest;
      selected(nearest);
    };
    element.addEventListener('scroll', scrolled, { passive: true });
    return () => element.removeEventListener('scroll', scrolled);
  });
  const strip = {
    flexDirection: 'row',
    overflowX: scrollEnabled ? 'auto' : 'hidden',
    overflowY: 'hidden',
    scrollSnapType: 'x mandatory',
    scrollbarWidth: 'none',
  } as object;
  return (
    <View ref={frame} style={[{ flex: 1 }, strip, style]}>
      {Children.map(children, (child) => (
        <View style={{ width: '100%', flexShrink: 0, scrollSnapAlign: 'start' } as object}>{child}</View>
      ))}
    </View>
  );
}
