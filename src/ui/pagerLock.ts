import { createContext, use } from 'react';

export type PagerLock = {
  /** Switches the pager's swiping off until released; several gestures may hold at once. */
  hold(): void;
  release(): void;
  attach(setSwiping: (enabled: boolean) => void): () => void;
};

export function createPagerLock(): PagerLock {
  let holds = 0;
  let setter: ((enabled: boolean) => void) | null = null;
  return {
    hold() {
      holds += 1;
      if (holds === 1) setter?.(false);
    },
    release() {
      if (holds === 0) return;
      holds -= 1;
      if (holds === 0) setter?.(true);
    },
    attach(setSwiping) {
      setter = setSwiping;
      return () => {
        if (setter === setSwiping) setter = null;
      };
    },
  };
}

export const PagerLockContext = createContext<PagerLock | null>(null);

/** The lock of the pager around this page, for a sideways gesture inside it. */
export function usePagerLock(): PagerLock | null {
  return use(PagerLockContext);
}
