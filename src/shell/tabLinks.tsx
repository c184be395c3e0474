import { LinkingContext } from 'expo-router/react-navigation';
import { type ComponentProps, type ReactNode, use } from 'react';

type Linking = ComponentProps<typeof LinkingContext>['value']['options'];

function remembering(linking: Linking): Linking {
  const find = linking?.getStateFromPath;
  if (!find) return linking;
  const found = new Map<string, ReturnType<typeof find>>();
  return {
    ...linking,
    getStateFromPath(path, config) {
      if (!found.has(path)) found.set(path, find(path, config));
      return found.get(path);
    },
  };
}

/**
 * Around the tabs. With every page that opens, the router asks anew where each tab leads, and goes through all
 * routes of the app for it. The answer stays the same.
 */
export function TabLinks({ children }: { children: ReactNode }) {
  const { options } = use(LinkingContext);
  return <LinkingContext value={{ options: remembering(options) }}>{children}</LinkingContext>;
}
