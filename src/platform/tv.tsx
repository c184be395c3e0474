import type { ComponentType, Ref } from 'react';
import {
  type FocusGuideMethods,
  type FocusGuideProps,
  type HWEvent,
  Pressable as NativePressable,
  TVFocusGuideView as NativeTVFocusGuideView,
  type PressableProps,
  TVEventHandler,
  type View,
} from 'react-native';
import { isTV } from './device';
import { quorvaneAndroid } from './nativeModules';

export const Pressable: ComponentType<PressableProps & { ref?: Ref<View> }> = NativePressable;
export const TVFocusGuideView: ComponentType<FocusGuideProps & { ref?: Ref<View & FocusGuideMethods> }> =
  NativeTVFocusGuideView;

/** A key of the remote, told when it is let go. Held, it is told as "longUp" when that begins (0) and ends (1). */
export type TvEvent = HWEvent;

const LONG = { rewind: 'longRewind', fastForward: 'longFastForward' };
type WindingKey = keyof typeof LONG;

export function onTvEvent(listener: (event: TvEvent) => void): () => void {
  // React Native takes the end of their long press for a short one.
  let held: string | null = null;
  const keys = TVEventHandler.addListener((event) => {
    const eventType = event.eventType === held ? LONG[held as WindingKey] : event.eventType;
    held = null;
    listener({ ...event, eventType });
  });
  const longPresses = quorvaneAndroid?.addListener('onLongPress', ({ key }) => {
    held = key;
    listener({ eventType: LONG[key as WindingKey], eventKeyAction: 0 });
  });
  return () => {
    keys?.remove();
    longPresses?.remove();
  };
}

/**
 * Whether a control that gains the focus got it from the user. When a text field goes away that had the focus, Android
 * gives it to the first control it finds, also where fingers do the work.
 */
export const isFocusWanted = (): boolean => isTV || quorvaneAndroid?.isInTouchMode() === false;

/**
 * For a view under which the app itself acts on the remote's media keys. Without one on screen, Android gives them
 * to whatever plays.
 */
export const OWNS_MEDIA_KEYS: { nativeID?: string } = isTV ? { nativeID: 'ownsMediaKeys' } : {};

/** The remote's arrows leave the focus of the page alone. Dialogs have a window and keys of their own. */
export const setPageKeysHeld = (held: boolean): void => quorvaneAndroid?.setPageKeysHeld(held);

/** Gives a view the focus; a focus guide sends it on. False when there is no such view. */
export function requestTVFocus(view: View | null | undefined): boolean {
  if (!view) return false;
  view.requestTVFocus();
  return true;
}
