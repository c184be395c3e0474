import { startTransition, useEffect, useState } from 'react';

/** Runs once the screen shows what was just drawn. Returns what calls that off. */
function afterDrawing(run: () => void): () => void {
  let timer: ReturnType<typeof setTimeout>;
  const frame = requestAnimationFrame(() => {
    timer = setTimeout(() => startTransition(run), 0);
  });
  return () => {
    cancelAnimationFrame(frame);
    clearTimeout(timer);
  };
}

/** False until the component is on the screen. What is mounted only then doesn't hold up what is seen first. */
export function useIsDrawn(): boolean {
  const [isDrawn, setDrawn] = useState(false);
  useEffect(() => afterDrawing(() => setDrawn(true)), []);
  return isDrawn;
}

/** From then on a part that comes in among the others takes no place from the last one. */
const ALL = Number.POSITIVE_INFINITY;

/** How many parts of a page to draw: the first ones at once, the others one by one, so that no press waits for them all. */
export function useOneByOne(total: number, first: number): number {
  const [count, setCount] = useState(first < total ? first : ALL);
  useEffect(() => {
    if (count !== ALL) return afterDrawing(() => setCount(count + 1 < total ? count + 1 : ALL));
  }, [count, total]);
  return Math.min(count, total);
}
