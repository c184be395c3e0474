import { createContext, use, useEffect } from 'react';
import { isTV } from '@/theme/flags';

export type MusicHomeRows = {
  /** A section tells whether it shows anything, or may soon: the focus waits for it. */
  report(section: string, filled: boolean): void;
  /** The first section that does. */
  first: string | undefined;
};

/** The page around a section; null elsewhere. */
export const MusicHomeRowsContext = createContext<MusicHomeRows | null>(null);
/** The section being drawn. */
export const MusicHomeSectionId = createContext('');

/** For each section of a music home, once, however many rows it draws. The answer goes to its first row. */
export function useMusicHomeRow(filled: boolean): { preferredFocus: boolean } {
  const page = use(MusicHomeRowsContext);
  const id = use(MusicHomeSectionId);
  const report = page?.report;
  useEffect(() => {
    report?.(id, filled);
    return () => report?.(id, false);
  }, [report, id, filled]);
  return { preferredFocus: isTV && page?.first === id };
}
