import type { TvKeyName } from './keys';

// When a page may take the focus for itself.

/** Why a page wants the focus. */
export type ClaimReason = 'open' | 'return' | 'controlMounted' | 'firstFocusMounted';
export type LastKey = { key: TvKeyName | null; at: number };

export const NO_KEY: LastKey = { key: null, at: 0 };
/** While the viewer walks the side menu, pages behind it leave the focus alone for this long (ms). */
const MENU_KEY_MS = 1500;

export type ClaimFacts = {
  reason: ClaimReason;
  focusOnPage: boolean;
  focusOnHiddenPage: boolean;
  focusNowhere: boolean;
  menuFocused: boolean;
  last: LastKey;
  now: number;
  /** A key was pressed since the page opened. */
  keyedSinceOpen: boolean;
  textFocused: boolean;
};

function pageMayTakeFocus(menuFocused: boolean, last: LastKey, now: number, windowMs = MENU_KEY_MS): boolean {
  const inMenu = last.key === 'left' || last.key === 'up' || last.key === 'down';
  const age = now - last.at;
  return !(menuFocused && inMenu && age >= 0 && age <= windowMs);
}

export function pageShouldTakeFocus(facts: ClaimFacts): boolean {
  if (!pageMayTakeFocus(facts.menuFocused, facts.last, facts.now)) return false;
  const free = facts.focusOnHiddenPage || facts.focusNowhere;
  switch (facts.reason) {
    case 'open':
    case 'return':
      return true;
    case 'controlMounted':
      return !facts.focusOnPage && free;
    case 'firstFocusMounted':
      return !facts.textFocused && (free || !facts.keyedSinceOpen);
  }
}

/** The guide hands the focus to the control that had it last. */
export function claimTarget(
  reason: ClaimReason,
  focusOnPage: boolean,
  hasPreferred: boolean,
): 'guide' | 'preferred' {
  if (!hasPreferred || reason === 'return') return 'guide';
  return focusOnPage && reason !== 'firstFocusMounted' ? 'guide' : 'preferred';
}
