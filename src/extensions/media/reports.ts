import type { ExternalReport, ExternalStream } from '@/iptv/playRequests';
import { whileSignedIn } from '../context';
import { urlOnOrigin } from '../origin';
import { refreshAfterWatching } from '../refreshes';
import { getExtension } from '../store';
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

/** For a title that streams: what doesn't arrive is told by the next report. */
export function streamReports(
  extId: string,
  mediaId: string,
  { url, intervalSeconds }: ReportEndpoint,
  headers: Record<string, string>,
): Hook {
  const isSameUser = whileSignedIn();
  return {
    intervalMs: intervalSeconds * 1000,
    async send(event, report) {
      // While the film goes on the user may remove it, or take back what it was allowed.
      if (isSameUser() && playRefusal(getExtension(extId))) return;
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

/** False when it is to be tried again. What can never arrive counts as done. */
export async function sendReport({
  extId,
  url,
  body,
}: Pick<PendingReport, 'extId' | 'url' | 'body'>): Promise<boolean> {
  const ext = getExtension(extId);
  if (!ext?.enabled || !urlOnOrigin(ext.manifest.baseUrl, url)) return true;
  try {
    const { status } = await postToExtension(url, await mediaHeaders(ext), body);
    return status < 500;
  } catch {
    return false;
  }
}
