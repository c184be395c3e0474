import { lazy, Suspense } from 'react';

// A production build leaves the gallery's code out altogether.
const Gallery = __DEV__ ? lazy(() => import('./gallery')) : () => null;

export function GalleryEntry() {
  return (
    <Suspense fallback={null}>
      <Gallery />
    </Suspense>
  );
}
