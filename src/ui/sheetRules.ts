import { holdPageKeys } from '@/platform/pageKeys';
import { spacing } from '@/theme/tokens';

export type SheetPhase = 'hidden' | 'waiting' | 'shown' | 'leaving';
export type SheetEvent = 'open' | 'close' | 'clear' | 'left';

const NEXT: Record<SheetPhase, Partial<Record<SheetEvent, SheetPhase>>> = {
  hidden: { open: 'waiting' },
  waiting: { close: 'hidden', clear: 'shown' },
  shown: { close: 'leaving' },
  leaving: { open: 'shown', left: 'hidden' },
};

export function nextPhase(phase: SheetPhase, event: SheetEvent): SheetPhase {
  return NEXT[phase][event] ?? phase;
}

export function modalUp(phase: SheetPhase): boolean {
  return phase === 'shown' || phase === 'leaving';
}

const DISMISS_DISTANCE = 80;

/** A long drag or a flick down closes the sheet. */
export function shouldDismiss(translationY: number, velocityY: number): boolean {
  'worklet';
  return translationY > DISMISS_DISTANCE || (translationY > 12 && velocityY > 800);
}

/** The panel's greatest height. Short windows give it all but a strip at the top. */
export function sheetHeight(windowHeight: number, topInset: number): `${number}%` {
  if (windowHeight <= 0 || windowHeight >= 500) return '80%';
  const free = windowHeight - Math.max(topInset, spacing.xl);
  return `${Math.max(80, Math.floor((100 * free) / windowHeight))}%`;
}

export type SheetTurns = {
  leaving(id: number): void;
  gone(id: number): void;
  /** Runs the callback once no sheet is on its way out; returns how to cancel it. */
  whenClear(callback: () => void): () => void;
};

/** Lets one sheet leave before the next one comes. */
export function createSheetTurns(): SheetTurns {
  const leaving = new Set<number>();
  let waiting: { callback: () => void }[] = [];
  return {
    leaving: (id) => void leaving.add(id),
    gone(id) {
      if (!leaving.delete(id) || leaving.size > 0) return;
      const ready = waiting;
      waiting = [];
      for (const { callback } of ready) callback();
    },
    whenClear(callback) {
      if (leaving.size === 0) {
        callback();
        return () => {};
      }
      const entry = { callback };
      waiting.push(entry);
      return () => {
        waiting = waiting.filter((other) => other !== entry);
      };
    },
  };
}

export const sheetTurns = createSheetTurns();

let lastSheetId = 0;
export function nextSheetId(): number {
  lastSheetId += 1;
  return lastSheetId;
}

/**
 * Runs a follow-up (the next sheet, an action, a move to another screen) once the closing sheet is gone.
 * The timer lets a sheet that was told to close in this same step say first that it is leaving.
 */
export function afterSheets(callback: () => void, turns: SheetTurns = sheetTurns): void {
  const releaseKeys = holdPageKeys();
  const run = () => {
    // A sheet that this opens holds the keys by the next frame.
    requestAnimationFrame(() => setTimeout(releaseKeys, 0));
    callback();
  };
  setTimeout(() => turns.whenClear(run), 0);
}

const open = new Set<() => void>();
/** Returns what says that the sheet is no longer open. */
export function noteOpenSheet(close: () => void): () => void {
  open.add(close);
  return () => void open.delete(close);
}
/** Makes room for what nobody here has asked for, such as a film from another device. */
export function closeSheets(): void {
  for (const close of [...open]) close();
}
