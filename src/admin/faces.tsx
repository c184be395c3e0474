import { useApi } from '@/accounts/session';
import { useIsAdministrator } from '@/api/rights';
import { profileRows, settingsSections } from '@/registry/faces';
import { isTV } from '@/theme/flags';
import { openAdmin } from './navigation';
import { AdminSettingsGroup } from './settingsGroup';

function useAdminRow() {
  const { serverId } = useApi().scope;
  const row = { icon: 'checkmark.shield', label: 'Admin panel', onPress: () => openAdmin(serverId) } as const;
  return useIsAdministrator() ? row : null;
}

profileRows.register({ id: 'admin', order: 50, useShown: useAdminRow });
if (!isTV) settingsSections.register({ id: 'admin', order: 35, component: () => <AdminSettingsGroup /> });
