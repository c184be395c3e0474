import type { RefObject } from 'react';
import type { FocusGuideMethods, View } from 'react-native';
import { focusedTextInput } from '@/platform/textInput';
import { requestTVFocus } from '@/platform/tv';
import { isTV } from '@/theme/flags';
import { type ClaimReason, claimTarget, NO_KEY, pageShouldTakeFocus } from './claimRules';
import type { TvKeyName } from './keys';

// Decides which page holds the focus of a TV's remote, and when a page may take it for itself.

/** A page and its controls know each other by this record; it stays the same while the page is mounted. */
export type TvPageHandle = {
  guide: RefObject<(View & Partial<FocusGuideMethods>) | null>;
  /** The control that asked for the first focus. */
  preferred: RefObject<View | null>;
  /** That control has had it. */
  isServed: RefObject<boolean>;
  /** When the page opened; it opens until one of its controls has had the focus. */
  openedAt: RefObject<number>;
  hadFocus: RefObject<boolean>;
  /** The list in which a control had the focus last. */
  keeper: RefObject<object | null>;
  /** The focus that enters next goes to a certain control. */
  hasHeir: RefObject<boolean>;
};

export const createPageHandle = (): TvPageHandle => ({
  guide: { current: null },
  preferred: { current: null },
  isServed: { current: false },
  openedAt: { current: 0 },
  hadFocus: { current: false },
  keeper: { current: null },
  hasHeir: { current: false },
});

export function createPageRegistry() {
  let active: TvPageHandle | null = null;
  const listeners = new Set<() => void>();
  const setActive = (page: TvPageHandle | null) => {
    if (page === active) return;
    active = page;
    for (const listener of [...listeners]) listener();
  };
  return {
    active: () => active,
    focus: (page: TvPageHandle) => setActive(page),
    blur: (page: TvPageHandle) => {
      if (page === active) setActive(null);
    },
    isHidden: (page: TvPageHandle | null) => page !== null && active !== null && page !== active,
    subscribe: (listener: () => void) => {
      listeners.add(listener);
      return () => {
        listeners.delete(listener);
      };
    },
  };
}

export const tvPages = createPageRegistry();

// State

const CLAIM_DELAY_MS = 60;
/** After this a key that went down has been told: a short press as it is let go, a long one as it begins (ms). */
const KEY_TOLD_MS = 600;
/** A page that takes longer to open may find its viewer in the menu (ms). */
const OPENING_MS = 1000;

let contentControl: View | null = null;
let contentGuide: View | null = null;
let menuFocused = false;
/** When the focus came to an entry of the menu. */
let menuFocusedAt = 0;
/** Until then keys are meant for the page that OK opens, though the focus has fallen into the menu meanwhile. */
let opensUntil = 0;
let lastKey = NO_KEY;
/** When the page in front came there. */
let activeSince = 0;
let controlFocused = false;
let focusPage: TvPageHandle | null = null;
const mountClaims = new Set<TvPageHandle>();

// A TV sets its clock some time after it was switched on: only this one never jumps.
const now = () => performance.now();

export function focusView(view: View | null | undefined): boolean {
  if (!view) return false;
  try {
    return requestTVFocus(view);
  } catch {
    return false;
  }
}

export function textFieldFocused(): boolean {
  return focusedTextInput() !== null;
}

export function focusActivePage(): boolean {
  return focusView(tvPages.active()?.guide.current ?? contentGuide);
}

export function setContentGuide(guide: View | null): void {
  contentGuide = guide;
}

export function setMenuFocused(focused: boolean): void {
  if (focused) {
    menuFocusedAt = now();
    if (!menuFocused && lastKey.key === 'select') opensUntil = lastKey.at + OPENING_MS;
  }
  menuFocused = focused;
}

/** A key that brings the focus into the menu is told afterwards. Without one it fell there, as what had it went away. */
const isViewerInMenu = () => menuFocused && lastKey.at >= menuFocusedAt && now() >= opensUntil;

/** The focus went to the menu from a control that is still there: the key that took it may not have been let go yet. */
const mayKeyBeDown = (page: TvPageHandle) =>
  menuFocused &&
  !isViewerInMenu() &&
  focusPage === page &&
  !hasLostFocus() &&
  now() - menuFocusedAt < KEY_TOLD_MS;

const MOVES: (TvKeyName | null)[] = ['left', 'right', 'up', 'down'];

/** A key led into a text field since the page came, and no guide remembers those. */
const hasMovedIntoText = () => textFieldFocused() && MOVES.includes(lastKey.key) && lastKey.at > activeSince;

export function isMenuFocused(): boolean {
  return menuFocused;
}

export function noteRemoteKey(key: TvKeyName): void {
  lastKey = { key, at: now() };
  // These lead into the menu from a page.
  if (key === 'left' || key === 'back') opensUntil = 0;
}

export function rememberContentFocus(view: View | null): void {
  if (!isTV || !view) return;
  contentControl = view;
  if (focusPage?.preferred.current === view) focusPage.isServed.current = true;
}

export function forgetContentFocus(view: View | null): void {
  if (!view || view !== contentControl) return;
  contentControl = null;
  // Nothing gained focus after it, and a view that is gone no longer tells that it lost it.
  controlFocused = false;
}

/** Nothing is left of what had the focus last: no key took it from there. */
export const hasLostFocus = (): boolean => contentControl === null;

// Claims

/** The page asks for the focus after a while, if it still may by then. */
export function claimFocus(
  page: TvPageHandle,
  reason: ClaimReason,
  delayMs = CLAIM_DELAY_MS,
): ReturnType<typeof setTimeout> {
  return setTimeout(() => {
    if (tvPages.active() !== page) return;
    // The viewer may have moved on since, with a key that is told only when it is let go.
    if (reason === 'firstFocusMounted' && page.isServed.current) return;
    const isOpening = reason === 'open' || reason === 'return';
    if (isOpening && hasMovedIntoText()) return;
    if (!isOpening && mayKeyBeDown(page)) {
      claimFocus(page, reason, KEY_TOLD_MS);
      return;
    }
    const textFocused = textFieldFocused();
    const viewerInMenu = isViewerInMenu();
    const focusOnPage = controlFocused && focusPage === page;
    const claims = pageShouldTakeFocus({
      reason,
      focusOnPage,
      focusOnHiddenPage: controlFocused && tvPages.isHidden(focusPage),
      focusNowhere: !controlFocused && !viewerInMenu && !textFocused,
      menuFocused: viewerInMenu,
      last: lastKey,
      now: now(),
      keyedSinceOpen: lastKey.at > page.openedAt.current,
      textFocused,
    });
    if (!claims) return;
    const preferred = page.preferred.current;
    if (claimTarget(reason, focusOnPage, preferred !== null) === 'preferred' && focusView(preferred)) return;
    focusView(page.guide.current);
  }, delayMs);
}

export type PageNavigation = {
  isFocused(): boolean;
  addListener(event: string, listener: (event: { data?: unknown }) => void): () => void;
};

/** Lets a page gain and lose focus with its screen. */
export function followScreen(page: TvPageHandle, navigation: PageNavigation): () => void {
  const claims: ReturnType<typeof setTimeout>[] = [];
  const claim = () => claims.push(claimFocus(page, page.hadFocus.current ? 'return' : 'open', 0));
  const gain = () => {
    if (!page.hadFocus.current) page.openedAt.current = now();
    if (tvPages.active() !== page) activeSince = now();
    tvPages.focus(page);
    claim();
  };
  if (navigation.isFocused()) gain();
  const stops = [
    navigation.addListener('focus', gain),
    navigation.addListener('blur', () => tvPages.blur(page)),
    navigation.addListener('transitionEnd', ({ data }) => {
      const closing = (data as { closing?: boolean } | undefined)?.closing;
      if (!closing) claim();
    }),
  ];
  return () => {
    for (const stop of stops) stop();
    for (const claim of claims) clearTimeout(claim);
    tvPages.blur(page);
  };
}

// What the controls tell

export function noteControlMounted(page: TvPageHandle | null): void {
  if (!isTV || !page || mountClaims.has(page)) return;
  mountClaims.add(page);
  setTimeout(() => mountClaims.delete(page), CLAIM_DELAY_MS);
  claimFocus(page, 'controlMounted');
}

export function notePreferredControl(page: TvPageHandle | null, view: View | null, preferred: boolean): void {
  if (!isTV || !page || !view) return;
  if (preferred) {
    page.preferred.current = view;
    page.isServed.current = controlFocused && contentControl === view;
    claimFocus(page, 'firstFocusMounted');
  } else if (page.preferred.current === view) {
    page.preferred.current = null;
  } else return;
  // A key may bring the focus onto the page before the page asks for it.
  if (!page.hadFocus.current) setHeir(page, page.preferred.current);
}

/** True when the focus was sent on, because the control's page is hidden behind another. */
export function noteControlFocus(page: TvPageHandle | null, focused: boolean): boolean {
  if (!isTV) return false;
  if (!focused) {
    if (focusPage === page) controlFocused = false;
    return false;
  }
  controlFocused = true;
  focusPage = page;
  if (page) {
    page.hadFocus.current = true;
    page.keeper.current = null;
    setHeir(page, null);
  }
  return tvPages.isHidden(page) && focusActivePage();
}

function setHeir(page: TvPageHandle, heir: View | null): void {
  if (!heir && !page.hasHeir.current) return;
  page.hasHeir.current = heir !== null;
  page.guide.current?.setDestinations?.(heir ? [heir] : []);
}

/** Takes the place of the control that had the focus last on its page: at once, or when the page is next entered. */
export function inheritFocus(page: TvPageHandle, heir: View): void {
  setHeir(page, heir);
  const isElsewhere = isViewerInMenu() || textFieldFocused() || (controlFocused && focusPage !== page);
  if (tvPages.active() === page && !isElsewhere) focusView(heir);
}
