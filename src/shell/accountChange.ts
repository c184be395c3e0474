import { useNavigationContainerRef } from 'expo-router';
import { CommonActions } from 'expo-router/react-navigation';
import { useEffect, useState } from 'react';
import { forgetSeeds } from '@/navigation/openItem';
import { forgetHistory } from '@/platform/history';
import { stopPlayback } from '@/servers/accountFlows';

export const NOBODY = 'none';

/**
 * Whether the screens of this account may be shown. After a change of account there are none for a moment:
 * the router would hand the old account's pages to the new one, and the browser would lead back to them.
 */
export function useSettledAccount(account: string): boolean {
  const [settled, setSettled] = useState(account);
  const navigation = useNavigationContainerRef();
  useEffect(() => {
    if (settled === account) return;
    let current = true;
    if (settled !== NOBODY) void stopPlayback();
    forgetSeeds();
    void forgetHistory().then(() => {
      if (!current) return;
      const root = navigation.getRootState().routes[0];
      if (root) navigation.dispatch(CommonActions.reset({ routes: [{ key: root.key, name: root.name }] }));
      setSettled(account);
    });
    return () => {
      current = false;
    };
  }, [account, settled, navigation]);
  return settled === account;
}
