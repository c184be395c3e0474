import { isBookOfParts } from '@/api/itemTypes';
import type { DownloadedGroup, ServerSection } from '@/downloads/lists';
import { etaSeconds } from '@/downloads/queue';
import { type DownloadRecord, isFileMissing } from '@/downloads/records';
import { counted, formatBytes, formatEta, formatSpeed, joined } from '@/ui/format';

function sizeOf({ bytesDone, bytesTotal }: DownloadRecord): string | null {
  if (bytesTotal) return `${formatBytes(bytesDone)} of ${formatBytes(bytesTotal)}`;
  return bytesDone > 0 ? formatBytes(bytesDone) : null;
}

/** What goes on with an unfinished download. `isLeft`: whoever asked for it is signed out. */
export function statusLine(record: DownloadRecord, isLeft = false): string {
  const size = sizeOf(record);
  switch (record.state) {
    case 'downloading': {
      const speed = record.speed > 0 && formatSpeed(record.speed);
      return joined(size ?? 'Starting', speed, formatEta(etaSeconds(record)));
    }
    case 'queued':
      return isLeft ? 'Waiting. Sign in to this server again to download' : joined('Waiting', size);
    case 'preparing': {
      const percent = Math.round((record.prepare?.progress ?? 0) * 100);
      return `Preparing on the server…${percent > 0 ? ` ${percent}%` : ''}`;
    }
    case 'paused':
      return record.method === 'transcode' && !record.bytesDone
        ? 'Paused. Starts again when you resume'
        : joined('Paused', size);
    case 'failed':
      if (isFileMissing(record)) return 'The downloaded file is missing. Download it again';
      return `Failed. ${record.error || 'The download stopped'}${record.retryAt ? '. Tries again soon' : ''}`;
    default:
      return '';
  }
}

/** Where a line is too long it breaks between its parts, not within them. */
export const unbroken = (line: string): string =>
  joined(...line.split(' · ').map((part) => part.replaceAll(' ', '\u00a0')));

const NOUNS = { MusicAlbum: 'song', Series: 'episode', Single: 'item' };

/** "12 songs" */
export const contentsOf = ({ type, item, records }: DownloadedGroup): string =>
  counted(records.length, isBookOfParts(item) ? 'part' : NOUNS[type]);

/** A film, an episode or a song that stands for itself. */
export const isSingle = ({ type, records }: DownloadedGroup): boolean =>
  type === 'Single' && records.length === 1;

export function groupLine(group: DownloadedGroup): string {
  const { records, bytes } = group;
  const size = formatBytes(bytes);
  if (!isSingle(group)) return joined(contentsOf(group), size);
  const { Type, SeriesName, ProductionYear } = records[0]?.item ?? {};
  return joined(Type === 'Episode' ? SeriesName : ProductionYear, size);
}

/** Within a sentence: its number and unit stay on one line. */
const sizeText = (bytes: number) => formatBytes(bytes).replace(' ', '\u00a0');

/** What is asked before something goes: title, message and the button that does it. */
export type Question = [title: string, message: string, confirm: string];

export const cancelQuestion = ({ item }: DownloadRecord): Question => [
  'Cancel download?',
  `${item.Name || 'This item'} stops downloading and what was saved is removed.`,
  'Cancel download',
];

export function groupQuestion(group: DownloadedGroup): Question {
  const { name, records, bytes } = group;
  const [title, subject] = isSingle(group)
    ? [`Delete ${name}?`, 'The download']
    : [`Delete ${counted(records.length, 'download')}?`, `Every download of ${name}`];
  const frees = `This frees ${sizeText(bytes)}.`;
  return [title, `${subject} is removed from this device. ${frees} Nothing changes on the server.`, 'Delete'];
}

export const itemQuestion = (name: string, bytes: number, server = 'the server'): Question => [
  `Delete ${name}?`,
  `This frees ${sizeText(bytes)} on this device. Nothing changes on ${server}.`,
  'Delete',
];

export function serverQuestion(name: string, { count, bytes }: ServerSection): Question {
  const what = `${counted(count, 'item')} (${sizeText(bytes)}) ${count === 1 ? 'is' : 'are'}`;
  return [
    `Delete the downloads of ${name}?`,
    `${what} removed from this device. Nothing changes on the server.`,
    'Delete',
  ];
}
