import { router } from 'expo-router';
import { Group, SettingsRow } from '@/ui/settingsRows';
import { providersHref } from './links';

/** The number of providers isn't known before Live TV is loaded. */
export const LiveTvSection = ({ providers = 0 }: { providers?: number }) => (
  <Group
    title="Live TV"
    footer="Watch live channels from your own IPTV provider: an Xtream login or an M3U playlist."
  >
    <SettingsRow
      icon="tv"
      label="IPTV providers"
      value={providers > 0 ? String(providers) : undefined}
      onPress={() => router.push(providersHref('(home)'))}
      last
    />
  </Group>
);
