import type { ReactNode } from 'react';
import { Text } from 'react-native';
import { vi } from 'vitest';

export const router = {
  push: vi.fn(),
  replace: vi.fn(),
  back: vi.fn(),
  navigate: vi.fn(),
  setParams: vi.fn(),
  dismissTo: vi.fn(),
  canGoBack: vi.fn(() => false),
};
export const useNavigation = () => ({ isFocused: () => true, addListener: () => () => {} });
export const useNavigationContainerRef = () => ({
  isReady: () => false,
  getRootState: () => undefined,
  addListener: () => () => {},
});
export const useIsFocused = () => true;
export const useLocalSearchParams = vi.fn(() => ({}));
export const usePathname = vi.fn(() => '/');
export const useSegments = vi.fn(() => []);
export const Link = ({ href, children }: { href: string; children: ReactNode }) => (
  <Text role="link" onPress={() => router.push(href)}>
    {children}
  </Text>
);
