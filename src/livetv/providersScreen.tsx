import { router } from 'expo-router';
import { useEffect } from 'react';
import { View } from 'react-native';
import { useMinute, useProviders, useStartWith } from '@/iptv/hooks';
import { iptv } from '@/iptv/iptv';
import { ALL_PROVIDERS, type IptvProvider } from '@/iptv/records';
import { syncSoon } from '@/iptv/sync/runner';
import { SettingsPage } from '@/servers/settingsPage';
import type { IconName } from '@/ui/icon';
import { CheckRow } from '@/ui/settingsChoices';
import { Group, SettingsRow } from '@/ui/settingsRows';
import { providerFormHref, useLiveGroup } from './links';
import { describeProvider } from './providerTexts';

const SYNC_NOTE =
  'Your providers sync to your Jellyfin account, so your other devices get them. Admins of your server can read the provider logins.';
const ADD_NOTE =
  'Your provider gives you either an Xtream login (server, user name and password) or an M3U playlist address.';

const iconOf = ({ sharedBy, kind }: IptvProvider): IconName =>
  sharedBy ? 'person.2' : kind === 'm3u' ? 'list.bullet' : 'key';

/** The user's IPTV providers: which there are, which Live TV opens on, and their order. */
export function ProvidersScreen() {
  const providers = useProviders();
  const group = useLiveGroup();
  const now = useMinute();
  useEffect(syncSoon, []);
  const isLast = (at: number) => at === providers.length - 1;
  return (
    <SettingsPage title="IPTV Providers">
      {providers.length > 0 && (
        <Group title="Providers" footer={SYNC_NOTE}>
          {providers.map((provider, at) => (
            <SettingsRow
              key={provider.id}
              icon={iconOf(provider)}
              label={provider.name}
              detail={describeProvider(provider, now)}
              onPress={() => router.push(providerFormHref(group, { id: provider.id }))}
              last={isLast(at)}
            />
          ))}
        </Group>
      )}
      {providers.length > 1 && <StartChoice providers={providers} />}
      {providers.length > 1 && (
        <Group
          title="Order"
          footer="Select a provider to move it up one place. Live TV lists the providers in this order."
        >
          {providers.map(({ id, name }, at) => (
            <SettingsRow
              key={id}
              icon={at === 0 ? 'tv' : 'arrow.up'}
              label={name}
              value={at === 0 ? 'First' : 'Move up'}
              trailing={<View />}
              onPress={() => iptv.move(id, -1)}
              last={isLast(at)}
            />
          ))}
        </Group>
      )}
      <Group title="Add a provider" footer={providers.length ? ADD_NOTE : `${ADD_NOTE}\n\n${SYNC_NOTE}`}>
        <SettingsRow
          icon="key"
          label="Xtream login"
          onPress={() => router.push(providerFormHref(group, { kind: 'xtream' }))}
        />
        <SettingsRow
          icon="list.bullet"
          label="M3U playlist"
          onPress={() => router.push(providerFormHref(group, { kind: 'm3u' }))}
          last
        />
      </Group>
    </SettingsPage>
  );
}

function StartChoice({ providers }: { providers: readonly IptvProvider[] }) {
  const startWith = useStartWith();
  const choices: { value: string | null; label: string; icon: IconName }[] = [
    { value: null, label: 'The last one used', icon: 'clock.arrow.circlepath' },
    { value: ALL_PROVIDERS, label: 'All providers', icon: 'square.stack' },
    ...providers.map(({ id, name }) => ({ value: id, label: name, icon: 'tv' as const })),
  ];
  const choose = (value: string | null) => {
    iptv.setStartWith(value);
    if (value !== null) iptv.setActive(value);
  };
  return (
    <Group
      title="Open Live TV on"
      footer="All providers shows the favourites, recently watched channels and search of every provider together."
    >
      {choices.map(({ value, label, icon }, at) => (
        <CheckRow
          key={value}
          icon={icon}
          label={label}
          checked={value === startWith}
          onPress={() => choose(value)}
          last={at === choices.length - 1}
        />
      ))}
    </Group>
  );
}
