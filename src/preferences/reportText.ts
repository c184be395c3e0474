import { clientIdentity, runningOta, runtimeVersionNow } from '@/accounts/identity';
import { diagEntries, flushDiag } from '@/basics/diag';
import { buildReport } from '@/basics/problemReport';
import { type DeviceFacts, device } from '@/platform/device';
import { liteNow } from '@/settings/lite';
import { isTV } from '@/theme/flags';

/** The installed app's version, with the number of its build when that is known. */
export function versionLabel({
  appVersion,
  buildNumber,
}: Pick<DeviceFacts, 'appVersion' | 'buildNumber'>): string {
  const version = appVersion || clientIdentity().version;
  return buildNumber ? `${version} (${buildNumber})` : version;
}

/** What went wrong in the user's words, and in those of the log up to now. */
export function reportText(words: string): string {
  flushDiag();
  const meta = {
    now: Date.now(),
    appVersion: versionLabel(device),
    updateId: runningOta()?.id ?? null,
    runtimeVersion: runtimeVersionNow(),
    platform: isTV ? 'android tv' : 'android',
    osVersion: device.osVersion ?? '',
    lite: liteNow(),
  };
  return buildReport(meta, words, diagEntries());
}
