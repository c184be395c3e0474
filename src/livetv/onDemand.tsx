import { type ComponentType, lazy, Suspense, use, useEffect } from 'react';
import { noteControlMounted } from '@/tvfocus/engine';
import { TvPageContext } from '@/tvfocus/page';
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
      <FocusWhenHere />
    </Suspense>
  );
}

/** A TV's page was still empty when the focus came to it. */
function FocusWhenHere() {
  const page = use(TvPageContext);
  useEffect(() => noteControlMounted(page), [page]);
  return null;
}
