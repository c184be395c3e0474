import { useState } from 'react';
import { useApi } from '@/accounts/session';
import { confirmDestructive } from '@/actions/confirm';
import { clearQueryCache } from '@/api/cache';
import { clearImages } from '@/platform/imageCache';
import { signOutUser } from '@/servers/accountFlows';
import { SettingsPage } from '@/servers/settingsPage';
import { isTV } from '@/theme/flags';
import { ActionRow, Group } from '@/ui/settingsRows';
import { toast } from '@/ui/toast';
import { AccountSection, QuickConnectSection, ServersSection } from './accountSections';
import { AppearanceSection, HomeSection, TvLookSection } from './appearanceSections';
import { DeviceSection } from './deviceSection';

/** Every preference of the app, each kept by the part that it belongs to. */
export function SettingsScreen() {
  return (
    <SettingsPage title="Settings">
      <AccountSection />
      <QuickConnectSection />
      <ServersSection />
      {isTV ? <TvLookSection /> : <AppearanceSection />}
      <HomeSection />
      <DeviceSection />
      <Group>
        <ActionRow label="Clear cache" onPress={clearCache} />
      </Group>
      <SignOut />
    </SettingsPage>
  );
}

async function clearCache(): Promise<void> {
  const message = 'Cached pages and images of all servers are removed. Nothing on the server changes.';
  if (!(await confirmDestructive('Clear cache?', message, 'Clear'))) return;
  clearQueryCache();
  await clearImages();
  toast('Cache cleared', { icon: 'checkmark' });
}

function SignOut() {
  const { session, scope } = useApi();
  const [busy, setBusy] = useState(false);
  const signOut = async () => {
    setBusy(true);
    await signOutUser(scope).catch(() => {});
    setBusy(false);
  };
  return (
    <Group>
      <ActionRow
        label={busy ? 'Signing out' : `Sign ${session.userName} out`}
        disabled={busy}
        onPress={signOut}
      />
    </Group>
  );
}
