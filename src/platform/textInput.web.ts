import type { View } from 'react-native';
import { isEditable } from './web/editable';

export function focusedTextInput(): View | null {
  const focused = document.activeElement;
  return isEditable(focused) ? (focused as unknown as View) : null;
}
