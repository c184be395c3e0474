import type { ReactNode } from 'react';
import { Dimensions, StyleSheet, Text, TextInput, type TextProps, type TextStyle } from 'react-native';
import { startParameter } from './startParameter';

// Android has a setting for the size of all letters, up to 2; a browser always reports 1. The start address sets it here.
const letters = Number(startParameter('letters')) || 1;

const SCALED = ['fontSize', 'lineHeight', 'letterSpacing'] as const;

function enlarged({ style, allowFontScaling = true, maxFontSizeMultiplier }: TextProps): TextStyle {
  const flat: TextStyle = { ...StyleSheet.flatten(style) };
  const factor = Math.min(letters, maxFontSizeMultiplier || letters);
  for (const name of allowFontScaling ? SCALED : []) {
    const size = flat[name];
    if (typeof size === 'number') flat[name] = size * factor;
  }
  return flat;
}

type Rendered = { render: (props: TextProps, ref: unknown) => ReactNode };

function enlargeTexts(component: unknown): void {
  const { render } = component as Rendered;
  (component as Rendered).render = (props, ref) => render({ ...props, style: enlarged(props) }, ref);
}

if (letters !== 1) {
  const report = (sizes: Record<'window' | 'screen', { fontScale: number }>) => {
    sizes.window.fontScale = letters;
    sizes.screen.fontScale = letters;
  };
  report({ window: Dimensions.get('window'), screen: Dimensions.get('screen') });
  // The first to hear of a new size: whoever comes later finds the letters in it.
  Dimensions.addEventListener('change', report);
  enlargeTexts(Text);
  enlargeTexts(TextInput);
}
