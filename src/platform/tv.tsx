import { type HWEvent, TVEventHandler, type View } from 'react-native';

export { Pressable, TVFocusGuideView, useTVEventHandler } from 'react-native';

/** A key of the remote. `eventKeyAction`: 0 down, 1 up. */
export type TvEvent = HWEvent;

export function onTvEvent(listener: (event: TvEvent) => void): () => void {
  const subscription = TVEventHandler.addListener(listener);
  return () => subscription?.remove();
}

/** Gives a view the focus; a focus guide sends it on. False when there is no such view. */
export function requestTVFocus(view: View | null | undefined): boolean {
  if (!view) return false;
  view.requestTVFocus();
  return true;
}
