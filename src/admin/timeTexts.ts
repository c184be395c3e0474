import { useSyncExternalStore } from 'react';
import { serverTime } from '@/accounts/clock';
import { formatSince } from './formats';

const MINUTE_MS = 60_000;

const shown = new Set<() => void>();
let clock: ReturnType<typeof setInterval> | undefined;

function eachMinute(look: () => void): () => void {
  shown.add(look);
  clock ??= setInterval(() => {
    for (const text of shown) text();
  }, MINUTE_MS);
  return () => {
    shown.delete(look);
    if (shown.size) return;
    clearInterval(clock);
    clock = undefined;
  };
}

/** A text that grows old, such as "5 min ago". Made while its component draws, it would stay as it was at first. */
export const useTimeText = <Text extends string | null>(textAt: (now: number) => Text): Text =>
  useSyncExternalStore(eachMinute, () => textAt(serverTime()));

export const useSince = (time: string | null | undefined): string | null =>
  useTimeText((now) => formatSince(time, now));
