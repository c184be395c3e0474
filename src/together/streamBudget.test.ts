import { expect, test } from 'vitest';
import { bytesPerSecond, hostPath, streamWarning } from './streamBudget';

test.each([
  ['hotspot', 8, 0, null],
  ['hotspot', 8, 3, 'note: 3 guests at most'],
  ['hotspot', 8, 4, 'warning: More than 3 people stream from your hotspot.'],
  ['hotspot', 25, 1, 'note: 1 guest at most'],
  ['wifi', null, 8, null],
  ['wifi', 10, 2, null],
  ['wifi', 20, 2, 'note: This file is large.'],
  ['wifi', 20, 4, 'warning: More than 3 people stream from you.'],
] as const)('%s with a film of %s Mbit/s and %s streams: %s', (path, mbps, streaming, expected) => {
  const warning = streamWarning({ path, mbps, streaming });
  const text = warning && `${warning.tone}: ${warning.text}`;
  if (expected === null) expect(text).toBeNull();
  else for (const part of expected.split(': ')) expect(text).toContain(part);
});

test('the way that the host’s file takes', () => {
  const on = (kind: 'wifi' | 'ethernet' | 'other') => ({ address: '10.0.0.1', kind });
  expect([hostPath([on('ethernet'), on('wifi')], false), hostPath([on('ethernet')], false)]).toEqual([
    'wifi',
    'ethernet',
  ]);
  expect([hostPath([on('wifi')], true), hostPath([], false)]).toEqual(['hotspot', 'hotspot']);
  expect([bytesPerSecond(1000, 1e8), bytesPerSecond(0, 1e8), bytesPerSecond(1000, null)]).toEqual([
    100,
    null,
    null,
  ]);
});
