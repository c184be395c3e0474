import { lazy, Suspense } from 'react';

// Other builds leave the page's code out altogether; the browser tests ask for it.
const PlayerBench =
  __DEV__ || process.env.EXPO_PUBLIC_GALLERY === '1' ? lazy(() => import('./playerBench')) : () => null;

export function PlayerBenchEntry() {
  return (
    <Suspense fallback={null}>
      <PlayerBench />
    </Suspense>
  );
}
