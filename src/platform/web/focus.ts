// The remote's focus, as the browser's own focus: it moves as on Android TV, and obeys the same focus guides.
import { type Box, type Direction, isAhead, isBetter, turned } from './geometry';
import { isPresent, isReachable, scrollIntoSight } from './visibility';

export type FocusRules = { autoFocus?: boolean; destinations?: HTMLElement[] } & {
  [Side in Direction as `trapFocus${Side}`]?: boolean;
} & { [Side in Direction as `nextFocus${Side}`]?: HTMLElement | null };

const CONTROL = '[tabindex]:not([tabindex="-1"]),a[href],button:enabled,input:enabled,textarea:enabled';
const GUIDE = '[data-tv-guide]';
const rules = new WeakMap<Element, FocusRules>();
/** What had the focus last in a guide. */
const lastIn = new WeakMap<Element, HTMLElement>();

export function setFocusRules(element: HTMLElement, own: FocusRules): void {
  rules.set(element, own);
  element.toggleAttribute('data-tv-guide', Boolean(own.autoFocus || own.destinations?.length));
}

/** Still there, and not switched off. */
const isOn = (control: HTMLElement) => control.isConnected && control.matches(CONTROL);

/** The dialog on top, or the whole page. */
const scope = (): Element =>
  [...document.querySelectorAll('[aria-modal="true"],dialog[open]')].pop() ?? document.body;

/** The control that takes the focus when it enters this view: a guide sends it on. */
function landing(view: Element): HTMLElement | undefined {
  const own = rules.get(view);
  const destination = own?.destinations?.find((to) => to.isConnected);
  if (destination) return landing(destination);
  if (view.matches(CONTROL)) return view as HTMLElement;
  const last = own?.autoFocus ? lastIn.get(view) : undefined;
  if (last && isOn(last) && isPresent(last)) return last;
  const inside = [...view.querySelectorAll(`${CONTROL},${GUIDE}`)];
  const first = (canTake: (view: Element) => boolean) => {
    for (const one of inside) {
      const control = canTake(one) && landing(one);
      if (control) return control;
    }
  };
  return first(isReachable) ?? first(isPresent);
}

export function focusView(view: Element | null | undefined): boolean {
  const control = view && landing(view);
  if (!control) return false;
  control.focus({ preventScroll: true });
  scrollIntoSight(control);
  return document.activeElement === control;
}

/** Where a move may go. A guide without the focus stands for all that it holds. */
function candidates(from: Element, root: Element): Set<Element> {
  const outermost = new Map<Element | null, Element | null>();
  const guideOf = (view: Element | null): Element | null => {
    if (!view || view === root) return null;
    const known = outermost.get(view);
    if (known !== undefined) return known;
    const found = guideOf(view.parentElement) ?? (view.matches(GUIDE) && !view.contains(from) ? view : null);
    outermost.set(view, found);
    return found;
  };
  const found = new Set<Element>();
  for (const view of root.querySelectorAll(`${CONTROL},${GUIDE}`)) {
    if (!view.contains(from)) found.add(guideOf(view.parentElement) ?? view);
  }
  return found;
}

function trapOf(from: Element, top: Element, direction: Direction): Element {
  for (let view = from.parentElement; view && view !== top; view = view.parentElement) {
    if (rules.get(view)?.[`trapFocus${direction}`]) return view;
  }
  return top;
}

let isPageHeld = false;
export function setPageKeysHeld(held: boolean): void {
  isPageHeld = held;
}

export function moveFocus(direction: Direction): boolean {
  const top = scope();
  if (isPageHeld && top === document.body) return false;
  const from = document.activeElement;
  if (!from || from === document.body || !top.contains(from)) return recover();
  const fixed = rules.get(from)?.[`nextFocus${direction}`];
  if (fixed?.isConnected && isReachable(fixed)) return focusView(fixed);

  const start = turned(from.getBoundingClientRect(), direction);
  const ahead: { view: Element; box: Box }[] = [];
  for (const view of candidates(from, trapOf(from, top, direction))) {
    const box = turned(view.getBoundingClientRect(), direction);
    if (isAhead(start, box)) ahead.push({ view, box });
  }
  while (ahead.length > 0) {
    const best = ahead.reduce((a, b) => (isBetter(start, b.box, a.box, direction) ? b : a));
    if (isReachable(best.view) && focusView(best.view)) return true;
    ahead.splice(ahead.indexOf(best), 1);
  }
  return false;
}

let current: HTMLElement | null = null;
let guides: Element[] = [];
/** What had the focus, newest first. */
let recent: HTMLElement[] = [];
const MEMORY = 20;

/** A control that is switched off loses the focus, but the browser doesn't tell it. */
function tellOff(): void {
  if (current?.isConnected && !isOn(current))
    current.dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
  current = null;
}

/** Nothing has the focus: the nearest of its guides that shows takes it, or else what had it last and can still be seen. */
function recover(): boolean {
  tellOff();
  const top = scope();
  return (
    guides.some((view) => top.contains(view) && focusView(view)) ||
    focusView(recent.find((control) => top.contains(control) && isOn(control) && isReachable(control))) ||
    focusView(top)
  );
}

export function startFocus(): void {
  // Captured: a control may keep its focus event from what is around it.
  const note = (event: FocusEvent) => {
    tellOff();
    current = event.target as HTMLElement;
    guides = [];
    recent = [current, ...recent.filter((control) => control !== current && control.isConnected)];
    recent.length = Math.min(recent.length, MEMORY);
    for (let view = current.parentElement; view; view = view.parentElement) {
      if (!view.matches(GUIDE)) continue;
      guides.push(view);
      lastIn.set(view, current);
    }
  };
  addEventListener('focusin', note, true);
  new MutationObserver(() => {
    if (current && !isOn(current) && document.activeElement === document.body) recover();
  }).observe(document.body, { childList: true, subtree: true, attributeFilter: ['disabled', 'tabindex'] });
}
