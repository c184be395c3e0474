import { type ComponentType, lazy, Suspense } from 'react';
import { loadLiveTv } from './load';

const Nothing = () => null;

/** A part of Live TV, which is loaded with the first of them. `Meanwhile` shows until it's there. */
export function onDemand<Props extends object>(
  pick: (parts: Awaited<ReturnType<typeof loadLiveTv>>) => ComponentType<Props>,
  Meanwhile: ComponentType<Props> = Nothing,
): ComponentType<Props> {
  const Part = lazy(async () => ({ default: pick(await loadLiveTv()) })) as ComponentType<Props>;
  return (props) => (
    <Suspense fallback={<Meanwhile {...props} />}>
      <Part {...props} />
    </Suspense>
  );
}
