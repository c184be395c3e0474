import { expect, test } from 'vitest';
import { downloadFinished, popInStep } from './popIn';

const step = (before: [string, string] | null, after: [string, string]) => {
  const seen = ([scope, value]: [string, string]) => ({ scope, value: value as 'none' });
  return popInStep(before ? seen(before) : undefined, seen(after), downloadFinished);
};

test.each([
  [null, ['film', 'completed'], 'none'],
  [['film', 'downloading'], ['film', 'completed'], 'play'],
  [['film', 'queued'], ['film', 'completed'], 'play'],
  [['film', 'failed'], ['film', 'completed'], 'rest'],
  [['film', 'completed'], ['film', 'completed'], 'none'],
  [['other film', 'downloading'], ['film', 'completed'], 'rest'],
] as const)('from %s to %s: %s', (before, after, expected) => {
  expect(step(before && [...before], [...after])).toBe(expected);
});
