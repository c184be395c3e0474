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

/** How many parts of a page to draw: the first ones at once, the others one by one, so that no press waits for them all. */
export function useOneByOne(total: number, first: number): number {
  const [count, setCount] = useState(first);
  useEffect(() => {
    if (count < total) return afterDrawing(() => setCount(count + 1));
  }, [count, total]);
  return count;
}
