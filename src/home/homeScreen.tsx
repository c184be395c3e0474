import { useIsFocused } from 'expo-router';
import { useEffect } from 'react';
import { useApi } from '@/accounts/session';
import { refetchStale } from '@/api/cache';
import { fetchMe } from '@/api/rights';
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

const RIGHTS_KEPT_MS = 60_000;

/**
 * What was watched on another device, or taken from the account, shows once Home or the whole app is looked at again.
 */
function useFreshRows(): void {
  const { api, scope } = useApi();
  const isShown = useIsFocused();
  useEffect(() => {
    if (!isShown) return;
    const renew = () => {
      void refetchStale(scope);
      void fetchMe(api, scope, RIGHTS_KEPT_MS).catch(() => {});
    };
    renew();
    return onAppState((state) => {
      if (state === 'active') renew();
    });
  }, [api, isShown, scope]);
}
