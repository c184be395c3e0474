import { type RefObject, useEffect } from 'react';

export function useHeldTouch(view: RefObject<unknown>, isHeld: () => boolean): void {
  useEffect(() => {
    const element = view.current as HTMLElement;
    const hold = (event: TouchEvent) => {
      if (event.cancelable && isHeld()) event.preventDefault();
    };
    element.addEventListener('touchmove', hold, { passive: false });
    return () => element.removeEventListener('touchmove', hold);
  }, [view, isHeld]);
}
