import { useEffect, useEffectEvent, useRef } from 'react';
import { View } from 'react-native';
import { onEscape } from './back.web';
import { isTV } from './device';
import type { KeyInputViewProps } from './keyInput';
import { isEditable } from './web/editable';

/** The keys that a device tells of, beside those that write a character. Backspace is the back key here. */
const NAMED = /^(Arrow(Left|Right|Up|Down)|Enter|Escape|Delete|PageUp|PageDown|Home|End)$/;
const isTold = ({ key, ctrlKey, metaKey }: KeyboardEvent) =>
  !ctrlKey && !metaKey && (key.length === 1 || NAMED.test(key));

/** A device's keys go to the window on top; here typing and open dialogs must be left out by hand. */
const isForScreen = (event: KeyboardEvent) =>
  !isEditable(event.target) && !document.querySelector('dialog[open],[aria-modal="true"]');
/** On a device fingers and the mouse leave no focus behind: the control that they pressed doesn't hear the next key. */
let focusFromKeys = false;
const noteFocus = ({ target }: FocusEvent) => {
  focusFromKeys = target instanceof Element && target.matches(':focus-visible');
};
const pressesControl = ({ key, target }: KeyboardEvent, screen: View | null) =>
  focusFromKeys &&
  (key === ' ' || key === 'Enter') &&
  target instanceof Element &&
  (screen as unknown as HTMLElement).contains(target) &&
  target.closest('button,a,[role="button"],[tabindex="0"]') !== null &&
  target.closest('[aria-hidden="true"]') === null;

export function KeyInputView({ enabled = true, onKey, style, children }: KeyInputViewProps) {
  const screen = useRef<View>(null);
  const press = useEffectEvent((event: KeyboardEvent) => {
    if (!isTold(event) || !isForScreen(event) || pressesControl(event, screen.current)) return;
    if (event.key === ' ' || event.key === 'Enter') {
      event.preventDefault();
      event.stopPropagation();
    }
    onKey({ key: event.key, shift: event.shiftKey, alt: event.altKey, repeat: event.repeat });
  });
  const pressEscape = useEffectEvent(() => onKey({ key: 'Escape', shift: false, alt: false, repeat: false }));
  useEffect(() => {
    // On a TV the keyboard is the remote.
    if (!enabled || isTV) return;
    const down = (event: KeyboardEvent) => press(event);
    const stopEscape = onEscape(() => {
      pressEscape();
      return true;
    });
    // On the way down: controls keep their keys to themselves.
    addEventListener('keydown', down, true);
    addEventListener('focusin', noteFocus, true);
    return () => {
      stopEscape();
      removeEventListener('keydown', down, true);
      removeEventListener('focusin', noteFocus, true);
    };
  }, [enabled]);
  return (
    <View ref={screen} style={style}>
      {children}
    </View>
  );
}
