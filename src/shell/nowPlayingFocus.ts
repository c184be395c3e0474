import type { View } from 'react-native';

type NowPlayingPart = 'cover' | 'toggle' | null;

/** Which part of the menu's now-playing entry has the focus. */
export const nowPlayingFocus: { part: NowPlayingPart; toggleAt: number; toggle: View | null } = {
  part: null,
  toggleAt: 0,
  toggle: null,
};

/** The press that brought the focus to the toggle comes up only after it: it must not close the menu. */
const TOGGLE_FOCUS_GRACE_MS = 250;

/** What the remote's right key does in the menu. */
export function menuRightAction(
  part: NowPlayingPart,
  toggleAt: number,
  now: number,
): 'focus-toggle' | 'stay' | 'close' {
  if (part === 'cover') return 'focus-toggle';
  return part === 'toggle' && now - toggleAt < TOGGLE_FOCUS_GRACE_MS ? 'stay' : 'close';
}
