import { useEffect, useRef, useState } from 'react';
import { wait } from '@/basics/wait';

/** The shortest time the spinner stays, so that a fast refresh doesn't flash. */
const MIN_REFRESH_MS = 500;

export type PullRefresh = { readonly busy: boolean; start(task: () => unknown): boolean };

export function createPullRefresh(
  setRefreshing: (on: boolean) => void,
  minimumMs = MIN_REFRESH_MS,
  now: () => number = Date.now,
): PullRefresh {
  let busy = false;
  const run = async (task: () => unknown) => {
    const startedAt = now();
    try {
      await task();
    } catch {
      // The screen's own data hooks show what failed.
    }
    // A clock set back meanwhile must not hold the spinner for longer than the minimum.
    const left = minimumMs - Math.max(0, now() - startedAt);
    if (left > 0) await wait(left);
    busy = false;
    setRefreshing(false);
  };
  return {
    get busy() {
      return busy;
    },
    start(task) {
      if (busy) return false;
      busy = true;
      setRefreshing(true);
      void Promise.resolve().then(() => run(task));
      return true;
    },
  };
}

/** What a screen hands to the pull-to-refresh control. */
export function usePullRefresh(refresh?: (() => unknown) | null) {
  const [refreshing, setRefreshing] = useState(false);
  const latest = useRef(refresh);
  useEffect(() => {
    latest.current = refresh;
  });
  const [onRefresh] = useState(() => {
    const controller = createPullRefresh(setRefreshing);
    return () => {
      controller.start(() => latest.current?.());
    };
  });
  return { refreshing, onRefresh: refresh ? onRefresh : undefined };
}
