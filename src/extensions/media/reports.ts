import type { ExternalReport, ExternalStream } from '@/iptv/playRequests';
import { urlOnOrigin } from '../origin';
import type { InstalledExtension } from '../records';
import { refreshAfterWatching } from '../refreshes';
import { extensionsState, getExtension } from '../store';
import { mediaHeaders, playRefusal, postToExtension } from './access';
import type { ReportEndpoint } from './streamDescription';

// How extensions hear what was watched of their films and songs.

type Hook = NonNullable<ExternalStream['progress']>;
type ReportEvent = Parameters<Hook['send']>[0];

/** Its members go out in this order. Seconds, to the tenth. */
type ExtensionPlaybackReport = {
  event: ReportEvent;
  mediaId: string;
  position: number;
  rate: number;
  offline: boolean;
  duration?: number;
  quality?: string;
};

const tenths = (seconds: number): number => Math.round(seconds * 10) / 10;
const isPositive = (value: number | null | undefined): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value > 0;

export function buildReport(
  event: ReportEvent,
  mediaId: string,
  { position, duration, rate, quality }: ExternalReport,
  offline = false,
): ExtensionPlaybackReport {
  return {
    event,
    mediaId,
    position: isPositive(position) ? tenths(position) : 0,
    rate: isPositive(rate) ? rate : 1,
    offline,
    ...(isPositive(duration) && { duration: tenths(duration) }),
    ...(quality && { quality }),
  };
}

export const isLast = (event: ReportEvent): boolean => event === 'stop' || event === 'finished';

/**
 * The extension, if it may hear what this account watches. While a film goes on, or its report waits, the user may turn it
 * off, remove it or take back what it was allowed.
 */
function listener(extId: string, account: string | null): InstalledExtension | undefined {
  const ext = getExtension(extId, account);
  return playRefusal(ext) ? undefined : ext;
}

/** For a title that streams: what doesn't arrive is told by the next report. */
export function streamReports(
  extId: string,
  mediaId: string,
  { url, intervalSeconds }: ReportEndpoint,
  headers: Record<string, string>,
): Hook {
  const { account } = extensionsState();
  return {
    intervalMs: intervalSeconds * 1000,
    async send(event, report) {
      if (!listener(extId, account)) return;
      try {
        await postToExtension(url, headers, buildReport(event, mediaId, report));
        if (isLast(event)) await refreshAfterWatching(extId);
      } catch {}
    },
  };
}

export type PendingReport = {
  extId: string;
  url: string;
  /** In ms since the epoch. */
  at: number;
  body: ExtensionPlaybackReport;
};

/** What this account watched. False when it is to be tried again. What can never arrive, or may not, counts as done. */
export async function sendReport(
  account: string,
  { extId, url, body }: Omit<PendingReport, 'at'>,
): Promise<boolean> {
  const ext = listener(extId, account);
  if (!ext || !urlOnOrigin(ext.manifest.baseUrl, url)) return true;
  // After a change of account it waits for the one who watched.
  if (account !== extensionsState().account) return false;
  try {
    const { status } = await postToExtension(url, await mediaHeaders(ext), body);
    return status < 500;
  } catch {
    return false;
  }
}
