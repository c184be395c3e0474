import { useEffect, useEffectEvent } from 'react';
import { onBackPress } from '@/platform/back';
import { onTvEvent, type TvEvent } from '@/platform/tv';
import { isTV } from '@/theme/flags';

/**
 * While enabled, the remote's back key calls this instead of going back, unless it answers false. The hook enabled last
 * gets the key.
 */
export function useTvBack(enabled: boolean, onBack: () => unknown): void {
  const back = useEffectEvent(onBack);
  useEffect(() => {
    if (!isTV || !enabled) return;
    return onBackPress(() => back() !== false);
  }, [enabled]);
}

/** Hands over every key event of the remote while enabled. */
export function useTvRemote(enabled: boolean, handler: (event: TvEvent) => void): void {
  const handle = useEffectEvent((event: TvEvent) => {
    if (enabled) handler(event);
  });
  useEffect(() => (isTV ? onTvEvent(handle) : undefined), []);
}
