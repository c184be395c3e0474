import { startTransition, useEffect, useRef, useState } from 'react';
import type { ScrollView, View } from 'react-native';
import { isTV } from '@/theme/flags';
import { useWindowFrame } from '@/theme/layout';
import { scaled } from '@/theme/text';
import { motion, sizes } from '@/theme/tokens';
import type { PlayerSheetRow, PlayerSheetSection } from './playerSheet';

// How the list of a player's sheet opens, however long it is.

/** Rows that stay in sight above the chosen one: a phone on its side shows three. */
const ROWS_ABOVE = 1;

/** A row out of sight holds the place of its control: that costs several times as much to draw. */
export type ShownRow = PlayerSheetRow & { isStill?: boolean };
export type ShownSection = PlayerSheetSection & { rows: ShownRow[] };

/** The sections up to the row `to`, still up to the row `from`. What is pinned stays in sight. */
export function openingRows(
  sections: readonly PlayerSheetSection[],
  from: number,
  to: number,
): ShownSection[] {
  let at = 0;
  return sections.flatMap((section) => {
    const first = at;
    at += section.rows.length;
    if (first >= to) return [];
    const rows = section.rows
      .slice(0, to - first)
      .map((row, index) => (first + index < from && !section.pinned ? { ...row, isStill: true } : row));
    return [{ ...section, rows }];
  });
}

/**
 * The list opens at the choice in force; on a TV the focus sees to that. The controls out of sight then follow when the
 * sheet has come up. `chosenAt`: the place of that choice among all rows, -1 without one.
 */
export function useOpeningList(sections: PlayerSheetSection[], chosenAt: number) {
  const list = useRef<ScrollView>(null);
  const chosen = useRef<View>(null);
  const inSight = Math.ceil(useWindowFrame().height / scaled(sizes.settingsRow));
  const [isUp, setUp] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => startTransition(() => setUp(true)), motion.duration.slow);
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
  // A TV has the choice in the middle.
  const above = isTV ? Math.ceil(inSight / 2) : ROWS_ABOVE;
  return {
    shown: isUp ? sections : openingRows(sections, chosenAt - above, Math.max(0, chosenAt) + inSight),
    chosen,
    scrolling: isTV ? {} : { ref: list, onContentSizeChange: isUp ? undefined : show },
  };
}
