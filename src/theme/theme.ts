import { createContext, use } from 'react';
import { StyleSheet, type ViewStyle } from 'react-native';
import { type ColorPalette, dark, type ElevationLevel, elevation, light, type Scheme } from './tokens';

export type Theme = {
  scheme: Scheme;
  c: ColorPalette;
  shadow(level: ElevationLevel): ViewStyle;
};

function makeTheme(scheme: Scheme): Theme {
  return {
    scheme,
    c: scheme === 'dark' ? dark : light,
    shadow: (level) => elevation[level][scheme],
  };
}

export const darkTheme = makeTheme('dark');
export const lightTheme = makeTheme('light');

export const ThemeContext = createContext(darkTheme);

export function useTheme(): Theme {
  return use(ThemeContext);
}

type Styles<T> = T & StyleSheet.NamedStyles<T>;
export type StyleFactory<T> = ((theme: Theme) => T) & { sheets: WeakMap<Theme, T> };

/** Styles that depend on the theme. Declare them beside the component; each theme's sheet is built once. */
export function createStyles<T extends StyleSheet.NamedStyles<T> | StyleSheet.NamedStyles<unknown>>(
  factory: (theme: Theme) => Styles<T>,
): StyleFactory<T> {
  return Object.assign(factory, { sheets: new WeakMap<Theme, T>() });
}

export function useStyles<T extends StyleSheet.NamedStyles<T> | StyleSheet.NamedStyles<unknown>>(
  factory: StyleFactory<T>,
): T {
  const theme = useTheme();
  let sheet = factory.sheets.get(theme);
  if (!sheet) {
    sheet = StyleSheet.create<T>(factory(theme) as Styles<T>);
    factory.sheets.set(theme, sheet);
  }
  return sheet;
}
