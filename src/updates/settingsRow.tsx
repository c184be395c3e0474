import { SettingsRow } from '@/ui/settingsRows';
import { checkForUpdates, reopenUpdateCard, updatesSupported, useUpdateStore } from './appUpdates';
import { offerLabel, type UpdatePhase, type UpdateState } from './machine';
import { checkForOta, otaActive, otaShadowed, reopenOtaCard, useOtaStore } from './ota';
import { restartForUpdate } from './restart';

type Words = Partial<Record<UpdatePhase['kind'], string>>;
const OTA_VALUES: Words = {
  checking: 'Checking…',
  available: 'Downloading…',
  downloading: 'Downloading…',
  installing: 'Restarting…',
  error: 'Failed',
};
const APP_VALUES: Words = {
  checking: 'Checking…',
  downloading: 'Downloading…',
  installing: 'Installing…',
  permission: 'Needs permission',
  error: 'Failed',
};

const upToDate = ({ checkedAt }: UpdateState) => (checkedAt === null ? undefined : 'Up to date');

/** Where the app stands with updates, and a way to look for one. */
export function UpdateSettingsRow() {
  const app = useUpdateStore(({ state }) => state);
  const ota = useOtaStore(({ state }) => state);
  const hasOta = otaActive() && !otaShadowed(updatesSupported ? app : null);
  const isReady = hasOta && ota.phase.kind === 'ready';
  return (
    <>
      {isReady && (
        <SettingsRow
          icon="arrow.clockwise"
          label="Update ready"
          value="Restart"
          onPress={() => void restartForUpdate()}
        />
      )}
      {updatesSupported ? (
        <SettingsRow
          icon="arrow.down.circle"
          label="Check for Updates…"
          value={
            APP_VALUES[app.phase.kind] ??
            (app.offer ? `${offerLabel(app.offer)} is available` : upToDate(app))
          }
          onPress={() => {
            if (app.offer && app.phase.kind !== 'error') {
              reopenUpdateCard();
              return;
            }
            void checkForUpdates(true);
            if (hasOta) void checkForOta(false, 'manual');
          }}
        />
      ) : (
        hasOta &&
        !isReady && (
          <SettingsRow
            icon="arrow.down.circle"
            label="Check for updates"
            value={OTA_VALUES[ota.phase.kind] ?? upToDate(ota)}
            onPress={() => {
              if (ota.offer && OTA_VALUES[ota.phase.kind] === 'Downloading…') reopenOtaCard();
              else void checkForOta(true);
            }}
          />
        )
      )}
    </>
  );
}
