import { lazy, Suspense } from 'react';

// Other builds leave the gallery's code out altogether; the browser tests ask for it.
const Gallery =
  __DEV__ || process.env.EXPO_PUBLIC_GALLERY === '1' ? lazy(() => import('./gallery')) : () => null;

export function GalleryEntry() {
  return (
    <Suspense fallback={null}>
      <Gallery />
    </Suspense>
  );
}
