// The back key works from the start, not only once a page wants it.
import './back.web';
import { isTV } from './device';
import { TouchPressable, Pressable as TvPressable } from './web/controls';
import { focusView, startFocus } from './web/focus';
import { startRemote } from './web/remote';

export type { TvEvent } from './tv';
export { TVFocusGuideView } from './web/controls';
export { setPageKeysHeld } from './web/focus';
export { onTvEvent } from './web/remote';

// Off TV fingers and the mouse do the work.
if (isTV) {
  startFocus();
  startRemote();
}
export const Pressable = isTV ? TvPressable : TouchPressable;

/** Controls tell only of such a focus. */
export const isFocusWanted = (): boolean => true;

/** A page alone hears the keys anyway. */
export const OWNS_MEDIA_KEYS: { nativeID?: string } = {};

/** Whether the view took the focus, a device doesn't tell. */
export function requestTVFocus(view: unknown): boolean {
  if (!(view instanceof HTMLElement)) return false;
  focusView(view);
  return true;
}
