import { lazy, Suspense } from 'react';

// A production build leaves the page's code out altogether.
const PlayerBench = __DEV__ ? lazy(() => import('./playerBench')) : () => null;

export function PlayerBenchEntry() {
  return (
    <Suspense fallback={null}>
      <PlayerBench />
    </Suspense>
  );
}
