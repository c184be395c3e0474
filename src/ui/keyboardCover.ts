import { useEffect, useState } from 'react';
import { onKeyboard } from '@/platform/keyboard';
import { isTV } from '@/theme/flags';
import { useWindowFrame } from '@/theme/layout';

/** How much of the window the on-screen keyboard covers. On a TV the page scrolls clear of it by itself. */
export function useKeyboardCover(): number {
  const { height } = useWindowFrame();
  const [top, setTop] = useState<number | null>(null);
  useEffect(() => {
    if (!isTV) return onKeyboard({ shown: setTop, hidden: () => setTop(null) });
  }, []);
  return top === null ? 0 : Math.max(0, height - top);
}
