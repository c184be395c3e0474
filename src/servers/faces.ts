import { useApi } from '@/accounts/session';
import { profileRows, services } from '@/registry/faces';
import { signOutUser } from './accountFlows';
import { resumeReinstalls } from './adoption';
import { offerFoundAddresses } from './offers';

function useSignOutRow() {
  const { scope } = useApi();
  return {
    icon: 'rectangle.portrait.and.arrow.right',
    label: 'Sign out',
    destructive: true,
    onPress: () => void signOutUser(scope),
  } as const;
}

profileRows.register({ id: 'signOut', order: 80, useShown: useSignOutRow });

services.register({ id: 'foundAddresses', order: 30, signedIn: true, start: () => offerFoundAddresses() });
services.register({ id: 'reinstalls', order: 31, signedIn: true, start: () => resumeReinstalls() });
