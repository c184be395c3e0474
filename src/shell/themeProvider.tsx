import { DarkTheme, DefaultTheme, ThemeProvider } from 'expo-router';
import { type ReactNode, useEffect } from 'react';
import { useWindowDimensions } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { StatusBar, setRootBackground, setSchemeOverride, useSystemScheme } from '@/platform/colorScheme';
import { isTV } from '@/theme/flags';
import { darkTheme, lightTheme, ThemeContext } from '@/theme/theme';
import { tvSafeInset } from '@/theme/tv';
import { resolveScheme, useAppearance } from '@/ui/appearance';

export function AppThemeProvider({ children }: { children: ReactNode }) {
  const choice = useAppearance((state) => state.choice);
  const system = useSystemScheme();
  const scheme = isTV ? 'dark' : resolveScheme(choice, system);
  const theme = scheme === 'light' ? lightTheme : darkTheme;
  const { c } = theme;
  useEffect(() => setSchemeOverride(choice === 'system' ? 'unspecified' : choice), [choice]);
  useEffect(() => setRootBackground(c.bg), [c]);
  const base = scheme === 'light' ? DefaultTheme : DarkTheme;
  const colors = {
    background: c.bg,
    card: c.bg,
    text: c.text,
    primary: c.accent,
    border: c.separator,
    notification: c.danger,
  };
  return (
    <ThemeContext value={theme}>
      <ThemeProvider value={{ ...base, colors }}>
        <StatusBar style={scheme === 'light' ? 'dark' : 'light'} />
        {children}
      </ThemeProvider>
    </ThemeContext>
  );
}

/** On a TV the safe area is the margin that the set may cut off the picture. */
export function TvSafeArea({ children }: { children: ReactNode }) {
  const { x, y } = tvSafeInset(useWindowDimensions().width);
  if (!isTV) return children;
  return (
    <SafeAreaInsetsContext value={{ top: y, bottom: y, left: x, right: x }}>{children}</SafeAreaInsetsContext>
  );
}
