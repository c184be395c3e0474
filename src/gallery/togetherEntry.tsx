import { lazy, Suspense } from 'react';

// Other builds leave the page's code out altogether; the browser tests ask for it.
const TogetherBench =
  __DEV__ || process.env.EXPO_PUBLIC_GALLERY === '1' ? lazy(() => import('./togetherBench')) : () => null;

export function TogetherBenchEntry() {
  return (
    <Suspense fallback={null}>
      <TogetherBench />
    </Suspense>
  );
}
