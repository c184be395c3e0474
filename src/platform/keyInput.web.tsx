import { useEffect, useEffectEvent } from 'react';
import { View } from 'react-native';
import { isNativeTV } from './device';
import type { KeyInputViewProps } from './keyInput';
import { isEditable } from './web/editable';

/** On a TV the keyboard is the remote. */
export const hasKeyInput: boolean = !isNativeTV;
export const reportsRelease: boolean = true;

/** A device's keys go to the window on top; here typing and open dialogs must be left out by hand. */
const isForScreen = (event: KeyboardEvent) =>
  !isEditable(event.target) && !document.querySelector('dialog[open],[aria-modal="true"]');
const pressesControl = (event: KeyboardEvent) =>
  (event.key === ' ' || event.key === 'Enter') &&
  event.target instanceof Element &&
  event.target.closest('button,a,[role="button"],[tabindex="0"]') !== null;

export function KeyInputView({ enabled = true, onKey, onKeyUp, style, children }: KeyInputViewProps) {
  const press = useEffectEvent((event: KeyboardEvent) => {
    if (!isForScreen(event) || pressesControl(event) || event.ctrlKey || event.metaKey) return;
    onKey({ key: event.key, shift: event.shiftKey, alt: event.altKey, repeat: event.repeat });
  });
  const release = useEffectEvent((event: KeyboardEvent) => onKeyUp?.(event.key));
  useEffect(() => {
    if (!enabled || !hasKeyInput) return;
    const down = (event: KeyboardEvent) => press(event);
    const up = (event: KeyboardEvent) => release(event);
    addEventListener('keydown', down);
    addEventListener('keyup', up);
    return () => {
      removeEventListener('keydown', down);
      removeEventListener('keyup', up);
    };
  }, [enabled]);
  return <View style={style}>{children}</View>;
}
