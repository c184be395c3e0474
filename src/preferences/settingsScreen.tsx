import { useApi } from '@/accounts/session';
import { confirmDestructive } from '@/actions/confirm';
import { clearQueryCache } from '@/api/cache';
import { clearImages } from '@/platform/imageCache';
import { settingsSections, useEntries } from '@/registry/faces';
import { leavingKey, signOutUser, useLeaving } from '@/servers/accountFlows';
import { SettingsPage } from '@/servers/settingsPage';
import { isTV } from '@/theme/flags';
import { ActionRow, Group } from '@/ui/settingsRows';
import { toast } from '@/ui/toast';
import { AccountSection, QuickConnectSection, ServersSection } from './accountSections';
import { AppearanceSection, HomeSection, TvLookSection } from './appearanceSections';
import { DeviceSection } from './deviceSection';
import { PlaybackSection } from './playbackSection';
import { SkipSection } from './skipSection';
import { SubtitlesSection } from './subtitlesSection';

const ClearCache = () => (
  <Group>
    <ActionRow label="Clear cache" onPress={clearCache} />
  </Group>
);

// Those of features stand between Subtitles and this device.
const BUILT_IN = [
  { id: 'account', order: 10, component: AccountSection },
  { id: 'quickConnect', order: 20, component: QuickConnectSection },
  { id: 'servers', order: 30, component: ServersSection },
  { id: 'appearance', order: 40, component: isTV ? TvLookSection : AppearanceSection },
  { id: 'home', order: 50, component: HomeSection },
  { id: 'playback', order: 60, component: PlaybackSection },
  { id: 'skip', order: 70, component: SkipSection },
  { id: 'subtitles', order: 80, component: SubtitlesSection },
  { id: 'device', order: 200, component: DeviceSection },
  { id: 'cache', order: 210, component: ClearCache },
  { id: 'signOut', order: 220, component: SignOut },
];
for (const section of BUILT_IN) settingsSections.register(section);

/** Every preference of the app, each kept by the part that it belongs to. */
export function SettingsScreen() {
  const sections = useEntries(settingsSections);
  return (
    <SettingsPage title="Settings">
      {sections.map(({ id, component: Section }) => (
        <Section key={id} />
      ))}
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
  const busy = useLeaving((leaving) => leaving[leavingKey(scope)]);
  return (
    <Group>
      <ActionRow
        label={busy ? 'Signing out' : `Sign ${session.userName} out`}
        disabled={busy}
        onPress={() => signOutUser(scope)}
      />
    </Group>
  );
}
