import { useEffect } from 'react';
import { own } from '@/basics/guards';
import { currentAccount } from '@/extensions/context';
import { pendingUpdatesOf, useExtensionUpdates } from '@/extensions/install/pending';
import { prefill } from '@/extensions/install/prefill';
import { requestInstall } from '@/extensions/install/request';
import { safeHost } from '@/extensions/origin';
import { describePermission, type GrantKey, grantKeyOf } from '@/extensions/permissions';
import type { InstalledExtension } from '@/extensions/records';
import { getExtension, setEnabled, setGrant, useExtensions } from '@/extensions/store';
import { usePageParams } from '@/navigation/params';
import { SkipLabelGroup } from '@/preferences/skipSection';
import { SettingsPage } from '@/servers/settingsPage';
import type { IconName } from '@/ui/icon';
import { SwitchRow } from '@/ui/settingsChoices';
import { ActionRow, Group, InfoRow, SettingsRow } from '@/ui/settingsRows';
import { EmptyState } from '@/ui/states';
import { PagesGroup, PlacementGroups } from './placementGroups';
import { removeWithQuestions } from './remove';
import { SettingsGroup } from './settingsGroup';
import { useUpdateCheck } from './useUpdateCheck';

/** All that the user can change about one extension. */
export function ExtensionScreen() {
  const { id = '' } = usePageParams<{ id?: string }>();
  const installed = useExtensions(({ list }) => list.find(({ manifest }) => manifest.id === id));
  const isOn = installed?.enabled;
  useEffect(() => {
    const now = getExtension(id);
    if (now && isOn) void prefill(now);
  }, [id, isOn]);
  if (!installed)
    return (
      <SettingsPage title="Extension">
        <EmptyState icon="square.grid.2x2" title="Extension not found" message="It was removed." />
      </SettingsPage>
    );
  const { manifest, enabled } = installed;
  return (
    <SettingsPage title={manifest.name}>
      <Group footer={manifest.description}>
        <SwitchRow
          icon="checkmark.circle.fill"
          label="On"
          value={enabled}
          onChange={(value) => setEnabled(id, value)}
        />
        <InfoRow icon="info.circle" label="Version" value={manifest.version} />
        <InfoRow icon="globe" label="Server" value={safeHost(manifest.baseUrl)} last />
      </Group>
      <PermissionsGroup installed={installed} />
      <SettingsGroup installed={installed} />
      <SkipLabelGroup
        scope={id}
        labels={manifest.contributes.skipLabels ?? []}
        title="Skip"
        footer="What the player does in the parts of this extension's media. Skip automatically shows Undo for a few seconds."
      />
      <PlacementGroups installed={installed} />
      <PagesGroup installed={installed} />
      <UpdateGroup installed={installed} />
      <Group>
        <ActionRow label={`Remove ${manifest.name}`} onPress={() => void removeWithQuestions(manifest)} />
      </Group>
    </SettingsPage>
  );
}

const GRANT_ICONS: Record<GrantKey, IconName> = {
  itemPath: 'folder',
  playback: 'play.fill',
  downloads: 'arrow.down.circle',
  jellyfinToken: 'lock.fill',
};

function PermissionsGroup({ installed: { manifest, grants } }: { installed: InstalledExtension }) {
  return (
    <Group title="Permissions">
      {manifest.permissions.map((permission, at) => {
        const row = {
          label: describePermission(permission, manifest)?.title ?? permission,
          last: at === manifest.permissions.length - 1,
        };
        const key = grantKeyOf(permission);
        if (!key) return <InfoRow key={permission} icon="globe" value="" {...row} />;
        return (
          <SwitchRow
            key={permission}
            icon={GRANT_ICONS[key]}
            value={grants[key]}
            onChange={(value) => setGrant(manifest.id, key, value)}
            {...row}
          />
        );
      })}
    </Group>
  );
}

function UpdateGroup({ installed }: { installed: InstalledExtension }) {
  const { manifest, manifestUrl } = installed;
  const account = useExtensions((state) => state.account);
  const waiting = own(
    useExtensionUpdates((state) => pendingUpdatesOf(state, account)),
    manifest.id,
  );
  const { checking, check } = useUpdateCheck();
  return (
    <Group footer={currentAccount() ? undefined : 'Sign in to use this extension.'}>
      {waiting !== undefined && (
        <SettingsRow
          icon="arrow.down.circle"
          label="Review the update"
          value={waiting}
          onPress={() => void requestInstall([manifestUrl])}
        />
      )}
      <SettingsRow
        icon="arrow.clockwise"
        label={checking ? 'Checking' : 'Check for an update'}
        onPress={() => void check(installed)}
        last
      />
    </Group>
  );
}
