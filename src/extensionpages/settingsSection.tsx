import { router } from 'expo-router';
import { takesLinks } from '@/extensions/manifest';
import { useExtensions } from '@/extensions/store';
import { Group, SettingsRow } from '@/ui/settingsRows';

export function ExtensionsSection() {
  const installed = useExtensions(({ list }) => list);
  const canSend = installed.some(({ enabled, manifest }) => enabled && takesLinks(manifest));
  return (
    <Group
      title="Extensions"
      footer="Extensions add buttons, Home rows and pages from your own servers, for example a downloader."
    >
      <SettingsRow
        icon="square.grid.2x2"
        label="Extensions"
        value={installed.length > 0 ? String(installed.length) : undefined}
        onPress={() => router.push('/(tabs)/(home)/extensions')}
        last={!canSend}
      />
      {canSend && (
        <SettingsRow icon="globe" label="Send link to…" onPress={() => router.push('/share')} last />
      )}
    </Group>
  );
}
