import { TextInput, type View } from 'react-native';

/** The text input that has the keyboard. */
export function focusedTextInput(): View | null {
  return (TextInput.State.currentlyFocusedInput() as View | null | undefined) ?? null;
}
