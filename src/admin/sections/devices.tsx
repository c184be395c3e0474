import type { DeviceInfoDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useQuery } from '@tanstack/react-query';
import { Text, View } from 'react-native';
import { confirmDestructive } from '@/actions/confirm';
import { useStyles, useTheme } from '@/theme/theme';
import { FocusCell, useFocusPlace } from '@/tvfocus/place';
import { Button } from '@/ui/button';
import { joined } from '@/ui/format';
import { Group, LeadingIcon } from '@/ui/settingsRows';
import { makeSettingsStyles } from '@/ui/settingsStyles';
import { LoadingState } from '@/ui/skeletons';
import { EmptyState, ErrorState } from '@/ui/states';
import { timeOf } from '../formats';
import { makeAdminStyles } from '../kit/styles';
import { adminKeys } from '../live';
import { useSince } from '../timeTexts';
import type { AdminTarget } from '../useAdminAccess';
import { useAdminAction } from '../useAdminAction';

const FRESH_MS = 30_000;

/**
 * The latest active first. The server lists a device once for each of its users, and removing it signs out all of them:
 * it is one row, with everybody's name.
 */
export function joinDevices(devices: readonly DeviceInfoDto[]): DeviceInfoDto[] {
  const byId = new Map<string, DeviceInfoDto[]>();
  const latestFirst = [...devices].sort((a, b) => {
    const [timeA, timeB] = [timeOf(a.DateLastActivity), timeOf(b.DateLastActivity)];
    return timeA === null || timeB === null ? 0 : timeB - timeA;
  });
  for (const device of latestFirst) {
    const id = device.Id ?? '';
    byId.set(id, [...(byId.get(id) ?? []), device]);
  }
  return [...byId.values()].map((entries) => ({
    ...entries[0],
    LastUserName: [...new Set(entries.flatMap(({ LastUserName }) => LastUserName || []))].join(', '),
  }));
}

/** Everything that is signed in to the server. */
export function DevicesSection({ target }: { target: AdminTarget }) {
  const { data, error, isError, refetch } = useQuery({
    queryKey: adminKeys.devices(target),
    queryFn: target.api.devices,
    staleTime: FRESH_MS,
  });
  const devices = joinDevices(data ?? []);
  const place = useFocusPlace(devices, ({ Id }) => Id ?? '');
  if (!data) return isError ? <ErrorState error={error} onRetry={refetch} /> : <LoadingState rows={6} />;
  if (!devices.length)
    return <EmptyState icon="iphone" title="No devices" message="No device is signed in to the server." />;
  return (
    <Group
      title={`Devices · ${devices.length}`}
      footer="Remove signs a device out. The device on which you use this app now cannot be removed here."
    >
      {devices.map((device, at) => (
        <FocusCell key={device.Id} place={place} id={device.Id ?? ''} index={at}>
          <DeviceRow device={device} target={target} last={device === devices.at(-1)} />
        </FocusCell>
      ))}
    </Group>
  );
}

// Under large letters the button goes below the words.
const WRAP = { flexWrap: 'wrap', alignContent: 'center' } as const;
const WORDS = { flexGrow: 1, flexShrink: 1, flexBasis: 160 };

function DeviceRow({ device, target, last }: { device: DeviceInfoDto; target: AdminTarget; last: boolean }) {
  const { c } = useTheme();
  const rows = useStyles(makeSettingsStyles);
  const { note } = useStyles(makeAdminStyles);
  const { busy, run } = useAdminAction();
  const { Id: id = '', AppName, AppVersion, LastUserName, DateLastActivity } = device;
  const isOwn = id === target.ownDeviceId;
  const known = device.CustomName || device.Name;
  const name = known || 'Device';
  const app = [AppName, AppVersion].filter(Boolean).join(' ');
  const active = useSince(DateLastActivity);

  const remove = async () => {
    const who = known || 'this device';
    const users = LastUserName ? ` (${LastUserName})` : '';
    const message = `${who} is signed out${users}. To use the server again, it must sign in again.`;
    if (!(await confirmDestructive(`Remove ${who}?`, message, 'Remove'))) return;
    await run('remove', () => target.api.deleteDevice(id ?? ''), {
      success: `${who} is removed and signed out`,
      icon: 'trash',
      invalidate: [adminKeys.devices(target), adminKeys.sessions(target)],
    });
  };
  return (
    <View style={rows.rowPad}>
      <LeadingIcon name="iphone" />
      <View style={[rows.row, rows.rowBody, !last && rows.rowBorder, WRAP]}>
        <View
          accessible
          accessibilityLabel={`${name}${isOwn ? ', this device' : ''}. ${app}. ${LastUserName}. Last active ${active ?? 'unknown'}`}
          style={WORDS}
        >
          <Text numberOfLines={1} style={rows.label}>
            {name}
            {isOwn && <Text style={[note, { color: c.accent }]}>{'  This device'}</Text>}
          </Text>
          <Text numberOfLines={2} style={note}>
            {joined(app, LastUserName, active && `active ${active}`)}
          </Text>
        </View>
        {!isOwn && (
          <Button
            variant="smallTonal"
            title="Remove"
            accessibilityLabel={`Remove ${name}`}
            loading={busy('remove')}
            onPress={remove}
          />
        )}
      </View>
    </View>
  );
}
