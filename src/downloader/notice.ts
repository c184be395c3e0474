import { type DownloadRecord, type DownloadRecords, fraction } from '@/downloads/records';
import { useDownloadsStore } from '@/downloads/store';
import { MAX_AUTO_RETRIES } from '@/downloads/transition';
import { useOnlineStore } from '@/net/reachability';
import { keepRunning } from '@/platform/notInFront';
import { type TransferNotice, transfers } from '@/platform/transfers';
import { isCutOff, isOwned } from './origins';

const MOST_BUTTONS = 3;
/** A server that stays away for longer isn't waited for with the device awake: by morning its battery would be empty. */
export const WAITS_FOR_MS = 30 * 60_000;

/** After that many failures a download is tried again only when the app is open anyway. */
const isTriedSoon = ({ retryAt, attempts }: DownloadRecord) =>
  retryAt !== null && attempts <= MAX_AUTO_RETRIES;

/** What goes on by itself: downloads that run, wait for their turn or are tried again later. */
const underWayIn = (records: DownloadRecords): DownloadRecord[] =>
  Object.values(records).filter(
    (record) =>
      record.state !== 'completed' &&
      (record.state === 'downloading' || record.state === 'queued' || isTriedSoon(record)) &&
      isOwned(record),
  );

/** Null when there is nothing to go on for. */
function noticeFor(records: DownloadRecords): TransferNotice | null {
  const underWay = underWayIn(records);
  const running = underWay.filter(({ state }) => state === 'downloading');
  const [first] = running;
  if (!underWay.length) return null;
  const nameOf = ({ item }: DownloadRecord) => item.Name || 'A download';
  const known = running.filter(({ bytesTotal }) => bytesTotal);
  const progress =
    known.length && known.length === running.length
      ? running.reduce((sum, it) => sum + fraction(it), 0) / running.length
      : null;
  const waiting = underWay.length - running.length;
  return {
    title: running.map(nameOf).join(', ') || 'Downloads',
    text: waiting ? `${waiting} waiting` : progress === null ? '' : `${Math.round(progress * 100)}%`,
    progress,
    buttons: running.slice(0, MOST_BUTTONS).map((it) => ({
      id: it.itemId,
      label: it === first && running.length === 1 ? 'Cancel' : `Cancel ${nameOf(it)}`,
    })),
  };
}

/** Keeps the app going for its downloads when it isn't in front. The network tells when it is back, also after that. */
export function keepDownloading(): void {
  let giveUp: ReturnType<typeof setTimeout> | undefined;
  const keep = () => {
    const underWay = underWayIn(useDownloadsStore.getState().records);
    if (underWay.length && underWay.every(isCutOff)) {
      giveUp ??= setTimeout(() => keepRunning('downloads', false), WAITS_FOR_MS);
      return;
    }
    clearTimeout(giveUp);
    giveUp = undefined;
    keepRunning('downloads', underWay.length > 0);
  };
  useDownloadsStore.subscribe(keep);
  useOnlineStore.subscribe(keep);
  keep();
}

/** Shows the system what goes on: without that it would end the app behind others. */
export function showNotices(onUnwanted: (id: string) => void): void {
  let shown = 'null';
  const show = () => {
    const notice = noticeFor(useDownloadsStore.getState().records);
    const text = JSON.stringify(notice);
    if (text === shown) return;
    shown = text;
    transfers?.setNotice(notice);
  };
  useDownloadsStore.subscribe(show);
  transfers?.addListener('unwanted', ({ id }) => onUnwanted(id));
  show();
}
