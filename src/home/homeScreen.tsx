import { useIsFocused } from 'expo-router';
import { useEffect } from 'react';
import { useApi } from '@/accounts/session';
import { refetchStale } from '@/api/cache';
import { onAppState } from '@/platform/appState';
import { useEntries } from '@/registry/faces';
import { homeSections } from '@/registry/homeSections';
import { isTV } from '@/theme/flags';
import { PhoneHome } from './phoneHome';
import { registerBuiltinHomeSections } from './sections';
import { TvHome } from './tvHome';

registerBuiltinHomeSections();

const Home = isTV ? TvHome : PhoneHome;

/** Every row of the registry in its order. The rows tell by themselves what they load, lack or couldn't get. */
export function HomeScreen() {
  useFreshRows();
  const sections = useEntries(homeSections);
  return <Home sections={sections} />;
}

/** What was watched on another device shows once Home or the whole app is looked at again. */
function useFreshRows(): void {
  const { scope } = useApi();
  const isShown = useIsFocused();
  useEffect(() => {
    if (!isShown) return;
    void refetchStale(scope);
    return onAppState((state) => {
      if (state === 'active') void refetchStale(scope);
    });
  }, [isShown, scope]);
}
