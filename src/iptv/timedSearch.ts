import { diag } from '@/basics/diag';

/** Notes how long a search took, for problem reports. */
export function timedSearch<T>(label: string, size: number, run: () => T[]): T[] {
  const began = performance.now();
  const found = run();
  diag('search', label, { ms: performance.now() - began, size, hits: found.length });
  return found;
}
