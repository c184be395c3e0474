import { useApi } from '@/accounts/session';
import { profileRows } from '@/registry/faces';
import { adminSupported, openAdmin } from './port';
import { useIsAdministrator } from './useIsAdministrator';

function useAdminRow() {
  const { serverId } = useApi().scope;
  const row = { icon: 'checkmark.shield', label: 'Admin panel', onPress: () => openAdmin(serverId) } as const;
  return useIsAdministrator() ? row : null;
}

if (adminSupported) profileRows.register({ id: 'admin', order: 50, useShown: useAdminRow });
