import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test } from 'vitest';
import { groupsOf } from '@/downloads/lists';
import { type DownloadRecord, FILE_MISSING } from '@/downloads/records';
import { savedRecord } from '../../tests/unit/downloads';
import { groupLine, groupQuestion, statusLine } from './texts';

const film: BaseItemDto = { Id: 'f', Type: 'Movie', Name: 'Umbra', ProductionYear: 2014 };
const running = { state: 'downloading', bytesDone: 12e6, bytesTotal: 72e6, speed: 2e6 } as const;
const extension = {
  kind: 'extension',
  extId: 'x',
  mediaId: 'm',
  account: 'a',
  download: '/d',
  title: 'T',
} as const;

test.each<[string, Partial<DownloadRecord>]>([
  ['12 MB of 72 MB · 2.0 MB/s · a few seconds left', running],
  ['12 MB', { ...running, bytesTotal: null, speed: 0 }],
  ['Starting', { ...running, bytesDone: 0, bytesTotal: null, speed: 0 }],
  ['Waiting', { state: 'queued', bytesDone: 0, bytesTotal: null }],
  [
    'Preparing on the server… 43%',
    { state: 'preparing', source: extension, prepare: { since: 1, progress: 0.426 } },
  ],
  ['Paused · 12 MB of 72 MB', { ...running, state: 'paused' }],
  ['Paused. Starts again when you resume', { state: 'paused', method: 'transcode', bytesDone: 0 }],
  ['Failed. The download stopped. Tries again soon', { state: 'failed', retryAt: 5 }],
  ['The downloaded file is missing. Download it again', { state: 'failed', error: FILE_MISSING }],
])('an unfinished download reads "%s"', (text, more) => {
  expect(statusLine(savedRecord(film, more))).toBe(text);
});

test('what waits for somebody who is signed out says so', () => {
  const left = savedRecord(film, { state: 'queued' });
  expect(statusLine(left, true)).toBe('Waiting. Sign in to this server again to download');
});

const episode = (Id: string, IndexNumber: number): BaseItemDto => ({
  Id,
  IndexNumber,
  Type: 'Episode',
  Name: `Part ${IndexNumber}`,
  SeriesId: 's',
  SeriesName: 'The Tidewardens',
});

test.each<[BaseItemDto[], string, string]>([
  [[film], '2014 · 1 KB', 'Delete Umbra?'],
  [[episode('a', 1)], '1 episode · 1 KB', 'Delete 1 download?'],
  [[episode('a', 1), episode('b', 2)], '2 episodes · 2 KB', 'Delete 2 downloads?'],
])('a group tells what it holds, and asks before that goes', (items, line, title) => {
  const [group] = groupsOf(Object.fromEntries(items.map((it) => [it.Id, savedRecord(it)])), {});
  expect(group && [groupLine(group), groupQuestion(group)[0]]).toEqual([line, title]);
});
