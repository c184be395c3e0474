import { expect, test } from 'vitest';
import { qrRuns } from './qrRuns';

test('a code is drawn by its dark runs, also where they reach the edge', () => {
  const { count, rows } = qrRuns('quorvane');
  // The squares in three of the corners.
  expect([count, rows.length]).toEqual([21, 21]);
  expect([rows[0]?.[0], rows[0]?.at(-1)]).toEqual([
    [0, 7],
    [14, 7],
  ]);
  expect(rows[1]?.slice(0, 2)).toEqual([
    [0, 1],
    [6, 1],
  ]);
  expect(qrRuns('Straße 東京'.repeat(9)).count).toBeGreaterThan(count);
});
