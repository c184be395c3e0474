import { expect, test } from 'vitest';
import { type ActiveDownload, downloadsDetail } from './profileRow';

test.each<[number, ActiveDownload[], string | null]>([
  [12, [], '12'],
  [0, [], null],
  [3, [{ done: 40, total: 100 }], '40%'],
  [0, [{ done: 130, total: 100 }], '100%'],
  [
    0,
    [
      { done: 50, total: 100 },
      { done: 25, total: 100 },
    ],
    '2 downloading · 37%',
  ],
  [0, [{ done: 50, total: 100 }, { done: 25 }], '2 downloading'],
])('%i downloads and %o under way read "%s"', (completed, active, text) => {
  expect(downloadsDetail(completed, active)).toBe(text);
});
