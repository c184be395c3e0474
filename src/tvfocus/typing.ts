import { use, useRef } from 'react';
import type { View } from 'react-native';
import { isTV } from '@/theme/flags';
import { inheritFocus } from './engine';
import { TvPageContext } from './page';

/**
 * The key that closes the keyboard takes the focus from its text field, and Android gives it to the first control
 * of all. `box`, a view around the field that mustn't be collapsed, brings it back.
 */
export function useTypingEnd() {
  const page = use(TvPageContext);
  const box = useRef<View>(null);
  const isEnding = useRef(false);
  return {
    box,
    onSubmit() {
      isEnding.current = isTV;
    },
    onBlur() {
      if (isEnding.current && page && box.current) inheritFocus(page, box.current);
      isEnding.current = false;
    },
  };
}
