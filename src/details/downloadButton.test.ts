import { expect, test } from 'vitest';
import type { DownloadStatus } from '@/downloads/status';
import { downloadButtonView, type GroupCounts } from './downloadButton';

test.each<[DownloadStatus, GroupCounts | null, label: string, a11y: string]>([
  [{ state: 'none' }, null, 'Download', 'Download'],
  [{ state: 'completed' }, null, 'Downloaded', 'Downloaded. Remove the download'],
  [{ state: 'completed' }, { done: 1, total: 1 }, 'Downloaded', 'Downloaded, 1 item. Remove the download'],
  [{ state: 'completed' }, { done: 3, total: 3 }, 'Downloaded', 'Downloaded, 3 items. Remove the download'],
  [
    { state: 'failed', missing: true, progress: 0 },
    { done: 2, total: 3 },
    'Download again',
    'The downloaded file is missing. Download it again',
  ],
  [
    { state: 'failed' },
    { done: 2, total: 3 },
    'Failed',
    'Download failed, 2 of 3 downloaded. Open Downloads',
  ],
  [{ state: 'queued', progress: 0 }, null, '0%', 'Waiting to download, 0 percent. Open Downloads'],
  [{ state: 'downloading', progress: 0.29 }, null, '29%', 'Downloading, 29 percent. Open Downloads'],
  [
    { state: 'paused', progress: 0.4 },
    { done: 2, total: 5 },
    'Paused',
    'Download paused, 2 of 5 downloaded. Open Downloads',
  ],
])('%o of %o reads "%s"', (status, counts, label, a11y) => {
  expect(downloadButtonView(status, counts)).toMatchObject({ label, a11y });
});
