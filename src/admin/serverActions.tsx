import { useState } from 'react';
import { View } from 'react-native';
import { queryClient } from '@/api/cache';
import { withoutEndSlashes } from '@/basics/slashes';
import { wait } from '@/basics/wait';
import { openUrl } from '@/platform/openUrl';
import { Group, SettingsRow } from '@/ui/settingsRows';
import { toastWarning } from '@/ui/toast';
import { ConfirmSheet } from './kit/sheets';
import { adminKeys } from './live';
import { useSystemInfo } from './sections/dashboard';
import type { AdminTarget } from './useAdminAccess';
import { useAdminAction } from './useAdminAction';

const webDashboardUrl = (serverUrl: string): string => `${withoutEndSlashes(serverUrl)}/web/#/dashboard`;

async function openDashboard({ serverUrl }: AdminTarget): Promise<void> {
  try {
    await openUrl(webDashboardUrl(serverUrl));
  } catch {
    toastWarning('Could not open the web dashboard.');
  }
}

export const WebDashboardGroup = ({ target }: { target: AdminTarget }) => (
  <Group
    title="More settings"
    footer="Plugins, transcoding and other server settings are in the web dashboard of the server."
  >
    <SettingsRow
      icon="arrow.up.right.square"
      label="Open web dashboard"
      onPress={() => openDashboard(target)}
      last
    />
  </Group>
);

const RECHECK_MS = 15_000;
const MOST_RECHECKS = 20;

/** A server that starts anew says nothing for a while: what is known of it is read again until it answers. */
async function readInfoOnceBack(target: AdminTarget): Promise<void> {
  for (let attempt = 0; attempt < MOST_RECHECKS; attempt++) {
    await wait(RECHECK_MS);
    try {
      queryClient.setQueryData(adminKeys.info(target), await target.api.systemInfo());
      return;
    } catch {
      // Not yet.
    }
  }
}

type ServerAction = 'restart' | 'shutdown';

const QUESTIONS = {
  restart: {
    title: 'Restart the server?',
    message: (name: string) =>
      `${name} stops and starts again. All playback stops. The server does not answer for some time.`,
    action: 'Restart',
    success: (name: string) => `${name} restarts. This can take a minute.`,
  },
  shutdown: {
    title: 'Shut down the server?',
    message: (name: string) =>
      `${name} stops. It does not start again by itself: someone must start it where it runs. Nobody can use it until then.`,
    action: 'Shut down',
    success: (name: string) => `${name} shuts down.`,
  },
};

export function ServerActionsGroup({ target }: { target: AdminTarget }) {
  const { data: info } = useSystemInfo(target);
  const { busy, run } = useAdminAction();
  const [asked, setAsked] = useState<ServerAction | null>(null);
  const name = info?.ServerName || target.serverName;
  const canRestart = info?.CanSelfRestart !== false;
  const question = QUESTIONS[asked ?? 'restart'];
  const confirm = async () => {
    if (!asked) return;
    const done = await run(asked, target.api[asked], { success: question.success(name), icon: 'power' });
    setAsked(null);
    if (done) void readInfoOnceBack(target);
  };
  return (
    <Group
      title="Server"
      footer={
        canRestart
          ? 'Everyone who watches or listens now is stopped.'
          : 'This server cannot restart itself. Restart it where it runs.'
      }
    >
      {canRestart && (
        <SettingsRow
          icon="arrow.clockwise"
          label="Restart server"
          trailing={<View />}
          onPress={() => setAsked('restart')}
        />
      )}
      <SettingsRow
        icon="power"
        label="Shut down server"
        trailing={<View />}
        onPress={() => setAsked('shutdown')}
        last
      />
      <ConfirmSheet
        visible={asked !== null}
        title={question.title}
        message={question.message(name)}
        action={question.action}
        typed={name}
        busy={busy('restart') || busy('shutdown')}
        onConfirm={confirm}
        onClose={() => setAsked(null)}
      />
    </Group>
  );
}
