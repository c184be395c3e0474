import { usePlayerStore } from '@/playback/store';
import { isTV } from '@/theme/flags';
import { spacing } from '@/theme/tokens';
import { useRoomLabel } from '@/together/labels';

// What stands at the bottom of the tabs on a phone, and how far a page must scroll clear of it.

export const TAB_BAR_HEIGHT = 80;
/** How far the bar's labels grow with the system's letters: beyond that they wouldn't fit beside each other. */
export const TAB_LABEL_GROWTH = 1.15;
export const FLOATING_MINI_HEIGHT = 52;
export const ROOM_BAR_HEIGHT = 40;

/** The tab bar stands below the pages; only the bars that float above it cover them. */
const tabBarOverlap = ({
  tv,
  floatingMini,
  roomBar = false,
}: {
  tv: boolean;
  floatingMini: boolean;
  roomBar?: boolean;
}): number =>
  tv
    ? 0
    : (floatingMini ? FLOATING_MINI_HEIGHT + spacing.sm : 0) + (roomBar ? ROOM_BAR_HEIGHT + spacing.sm : 0);

/** Whether something is loaded while no full-screen player shows it. */
export const useMiniPlayerVisible = (): boolean =>
  usePlayerStore(({ now, picked, presentation }) => (now ?? picked) !== null && presentation === 'mini');

/** How high the bars stand that float above the tab bar. */
export function useTabBarOverlap(): number {
  const floatingMini = useMiniPlayerVisible();
  return tabBarOverlap({ tv: isTV, floatingMini, roomBar: useRoomLabel() !== null });
}

const CONTENT_PADDING = 2 * spacing.huge;

/** The bottom padding of a tab's scrolling content. */
export const useTabBottomPadding = (base = CONTENT_PADDING): number => base + useTabBarOverlap();
