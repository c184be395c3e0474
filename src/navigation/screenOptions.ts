import type { NativeStackNavigationOptions } from 'expo-router';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { HEADER_END } from '@/platform/header';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { type Theme, useTheme } from '@/theme/theme';
import { spacing, type } from '@/theme/tokens';

/** Pages on a TV let the shell's background through. */
export const TV_PAGE_BG = 'transparent';

const stackOptionsFor = ({ c }: Theme): NativeStackNavigationOptions => ({
  // A page without a title of its own would show the name of its route file.
  title: '',
  headerShown: !isTV,
  headerTintColor: c.accent,
  headerTitleStyle: { color: c.text, fontWeight: type.headline.fontWeight },
  headerStyle: { backgroundColor: c.bg },
  headerTransparent: false,
  headerShadowVisible: false,
  headerLargeTitleShadowVisible: false,
  headerBackButtonDisplayMode: 'minimal',
  contentStyle: { backgroundColor: isTV ? TV_PAGE_BG : c.bg },
  ...(isTV && { animation: 'none' }),
});

/** What every screen of a tab's stack starts from. */
export const useStackOptions = (): NativeStackNavigationOptions => stackOptionsFor(useTheme());

/** Lets the last thing in a header end where the page's content does; `inset` is what it leaves free itself. */
export const useHeaderEnd = (inset = 0): { marginRight: number } => ({
  marginRight: Math.max(0, useLayout().gutter - HEADER_END - inset),
});

/** An item's page runs up beneath its header. */
export const detailScreenOptions: NativeStackNavigationOptions = {
  headerTransparent: true,
  headerTitle: '',
  headerStyle: { backgroundColor: 'transparent' },
};

/** For the first screen of a tab. `bar` keeps a header for its buttons. */
export function useRootScreenOptions({
  bar = false,
  background,
}: {
  bar?: boolean;
  background?: string;
} = {}): NativeStackNavigationOptions {
  const { c } = useTheme();
  const { top } = useSafeAreaInsets();
  const backgroundColor = background ?? (isTV ? TV_PAGE_BG : c.bg);
  if (bar && !isTV)
    return {
      headerShown: true,
      headerTitle: '',
      headerLargeTitleEnabled: false,
      headerStyle: { backgroundColor },
      contentStyle: { backgroundColor },
    };
  return {
    headerShown: false,
    headerLargeTitleEnabled: false,
    contentStyle: { backgroundColor, paddingTop: isTV ? 0 : top + spacing.xs },
  };
}
