import { usePlayerStore } from '@/playback/store';

/** Whether something is loaded while no full-screen player shows it. */
export const useMiniPlayerVisible = (): boolean =>
  usePlayerStore(({ now, presentation }) => now !== null && presentation === 'mini');

/** The bar that stands for what plays while no full-screen player is open. */
export function MiniPlayer() {
  return null;
}
