import { lazy, Suspense } from 'react';

// Other builds leave the page's code out altogether; the browser tests ask for it.
const DownloadsBench =
  __DEV__ || process.env.EXPO_PUBLIC_GALLERY === '1' ? lazy(() => import('./downloadsBench')) : () => null;

export function DownloadsBenchEntry() {
  return (
    <Suspense fallback={null}>
      <DownloadsBench />
    </Suspense>
  );
}
