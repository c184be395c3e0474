import { useEffect, useRef, useState } from 'react';
import type { ScrollView, View } from 'react-native';
import { isTV } from '@/theme/flags';
import { motion } from '@/theme/tokens';
import type { PlayerSheetSection } from './playerSheet';

// How the list of a player's sheet opens, however long it is.

/** Rows that stay in sight above the chosen one: a phone on its side shows three. */
const ROWS_ABOVE = 1;
/** As many as the tallest screen shows, from the chosen one on. */
const FIRST_ROWS = 20;

/** The sections up to so many rows. */
export function firstRows(sections: readonly PlayerSheetSection[], count: number): PlayerSheetSection[] {
  let left = count;
  const first: PlayerSheetSection[] = [];
  for (const section of sections) {
    if (left <= 0) break;
    first.push({ ...section, rows: section.rows.slice(0, left) });
    left -= section.rows.length;
  }
  return first;
}

/**
 * The list opens at the choice in force; on a TV the focus sees to that. What is below the screen then follows when the
 * sheet has come up. `chosenAt`: the place of that choice among all rows, -1 without one.
 */
export function useOpeningList(sections: PlayerSheetSection[], chosenAt: number) {
  const list = useRef<ScrollView>(null);
  const chosen = useRef<View>(null);
  const [isUp, setUp] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setUp(true), motion.duration.slow);
    return () => clearTimeout(timer);
  }, []);
  const show = () => {
    const content = (list.current as { getInnerViewRef?(): View | null } | null)?.getInnerViewRef?.();
    // The first rows are in sight anyway, with their heading.
    if (!content || chosenAt <= ROWS_ABOVE) return;
    chosen.current?.measureLayout(content, (_x, top, _width, height) =>
      list.current?.scrollTo({ y: Math.max(0, top - ROWS_ABOVE * height), animated: false }),
    );
  };
  return {
    shown: isUp ? sections : firstRows(sections, Math.max(0, chosenAt) + FIRST_ROWS),
    chosen,
    scrolling: isTV ? {} : { ref: list, onContentSizeChange: isUp ? undefined : show },
  };
}
