import { type DownloadRecord, type DownloadRecords, fraction, isExtensionRecord } from '@/downloads/records';
import { useDownloadsStore } from '@/downloads/store';
import { keepRunning } from '@/platform/notInFront';
import { type TransferNotice, transfers } from '@/platform/transfers';
import { ownerOf } from './accounts';

const MOST_BUTTONS = 3;

/** What goes on by itself: downloads that run, wait for their turn or are tried again later. */
const isUnderWay = (record: DownloadRecord) =>
  (record.state === 'downloading' || record.state === 'queued' || record.retryAt !== null) &&
  !isExtensionRecord(record) &&
  ownerOf(record) !== null;

/** Null when there is nothing to go on for. */
export function noticeFor(records: DownloadRecords): TransferNotice | null {
  const underWay = Object.values(records).filter((it) => it.state !== 'completed' && isUnderWay(it));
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

/** Shows the system what goes on, and keeps the app going for it when it isn't in front. */
export function showNotices(onUnwanted: (id: string) => void): void {
  let shown = 'null';
  const show = () => {
    const notice = noticeFor(useDownloadsStore.getState().records);
    const text = JSON.stringify(notice);
    if (text === shown) return;
    shown = text;
    keepRunning('downloads', !!notice);
    transfers?.setNotice(notice);
  };
  useDownloadsStore.subscribe(show);
  transfers?.addListener('unwanted', ({ id }) => onUnwanted(id));
  show();
}
