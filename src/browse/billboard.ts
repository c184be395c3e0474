import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { createContext } from 'react';
import { create } from 'zustand';
import { useSessionStore } from '@/accounts/session';

/** What the TV's menu and the pages tell each other. */
export const useTvChrome = create(() => ({
  menuOpen: false,
  /** How often the focus has moved among the rows of Home. */
  moves: 0,
}));

let pausePreview: (() => void) | null = null;

/** The trailer preview on screen hands in what pauses it; null when it goes. */
export function setPreviewPause(pause: (() => void) | null): void {
  pausePreview = pause;
}

export function noteHomeMove(): void {
  pausePreview?.();
  useTvChrome.setState(({ moves }) => ({ moves: moves + 1 }));
}

export type Settle<Value> = {
  push(value: Value, key: unknown): void;
  /** Takes back what was pushed under this key, if it still waits. */
  drop(key: unknown): void;
  cancel(): void;
};

type Timers = { set(run: () => void, ms: number): unknown; clear(timer: unknown): void };
const timers: Timers = {
  set: (run, ms) => setTimeout(run, ms),
  clear: (timer) => clearTimeout(timer as number),
};

/** Applies the last value pushed, once nothing else was pushed for a while. */
function createSettle<Value>(
  delayMs: number,
  apply: (value: Value) => void,
  { set, clear }: Timers = timers,
): Settle<Value> {
  let waiting: { timer: unknown; key: unknown } | null = null;
  const cancel = () => {
    if (waiting) clear(waiting.timer);
    waiting = null;
  };
  return {
    push(value, key) {
      cancel();
      const timer = set(() => {
        waiting = null;
        apply(value);
      }, delayMs);
      waiting = { timer, key };
    },
    drop(key) {
      if (key != null && waiting?.key === key) cancel();
    },
    cancel,
  };
}

export const FOCUS_REST_MS = 500;

/** What waits for a TV's focus to rest. The app has one slot, so passing over tiles asks for nothing. */
export const tvFocusRest = createSettle<() => void>(FOCUS_REST_MS, (run) => run());

/** The item that the focus chose for the TV's billboard. */
export const useBillboardStore = create(() => ({ item: null as BaseItemDto | null }));

export function showOnBillboard(item: BaseItemDto): void {
  const now = useBillboardStore.getState().item;
  if (!now || now.Id !== item.Id) useBillboardStore.setState({ item });
}

useSessionStore.subscribe((state, before) => {
  if (state.session === before.session) return;
  tvFocusRest.cancel();
  useBillboardStore.setState({ item: null });
});

/** True around the rows of a TV's Home: their focus drives the billboard. */
export const BillboardRows = createContext(false);
