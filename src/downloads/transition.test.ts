import { expect, test } from 'vitest';
import { savedRecord } from '../../tests/unit/downloads';
import { pickToStart, reorder, stallAction } from './queue';
import type { DownloadRecord } from './records';
import { type DownloadEvent, dueForPoll, dueForRetry, PREPARE_TOO_LONG, transition } from './transition';

const record = (more: Partial<DownloadRecord>) => savedRecord({ Id: 'a' }, { bytesDone: 0, ...more });
const run = (start: DownloadRecord, ...events: DownloadEvent[]) => events.reduce(transition, start);

test('after four failures in a row a download waits for the user', () => {
  let it = record({ state: 'queued' });
  const delays = [];
  for (let now = 0; now < 5; now++) {
    it = run(it, { kind: 'start', now }, { kind: 'fail', error: 'x', now });
    delays.push(it.retryAt && it.retryAt - now);
    expect(transition(it, { kind: 'autoRetry', now: 0 })).toBe(it);
    it = { ...it, state: 'queued', retryAt: null };
  }
  expect(delays).toEqual([15_000, 60_000, 240_000, 960_000, null]);
  expect(run({ ...it, state: 'failed' }, { kind: 'retry' })).toMatchObject({ state: 'queued', attempts: 0 });
});

test('a clock that was set back holds up no download', () => {
  const failed = run(record({ state: 'queued' }), { kind: 'fail', error: 'x', now: 5e12 });
  expect(dueForRetry([failed], 1e12)).toEqual([failed]);
  expect(dueForRetry([failed], 5e12)).toEqual([]);
});

test('the speed is smoothed, and events close together say nothing of it', () => {
  const progress = (now: number, bytesDone: number): DownloadEvent => ({
    kind: 'progress',
    now,
    bytesDone,
    bytesTotal: 5000,
  });
  const first = run(record({ state: 'queued' }), { kind: 'start', now: 0 }, progress(1000, 1000));
  expect(first.speed).toBe(1000);
  expect(run(first, progress(1150, 1500))).toMatchObject({ speed: 1000, bytesDone: 1500, progressAt: 1150 });
  expect(run(first, progress(2000, 3000)).speed).toBe(0.7 * 1000 + 0.3 * 2000);
  expect(run(first, progress(2000, 0))).toMatchObject({ speed: 1000, bytesDone: 0 });
});

test('an event that means nothing to a record gives that very record back', () => {
  const none: [DownloadRecord['state'], DownloadEvent][] = [
    ['paused', { kind: 'fail', error: 'x', now: 1 }],
    ['failed', { kind: 'complete', bytes: 1, now: 1 }],
    ['completed', { kind: 'pause' }],
    ['queued', { kind: 'missing' }],
    ['paused', { kind: 'prepare', progress: null, retryAfter: 1, now: 1 }],
    ['downloading', { kind: 'start', now: 1 }],
  ];
  for (const [state, event] of none) {
    const it = record({ state });
    expect(transition(it, event)).toBe(it);
  }
});

test('half an hour of preparing is too long, counted over all polls', () => {
  const ask = (now: number, retryAfter: number | null = 600): DownloadEvent => ({
    kind: 'prepare',
    progress: 2,
    retryAfter,
    now,
  });
  const first = run(record({ state: 'queued' }), { kind: 'start', now: 0 }, ask(0));
  expect(first).toMatchObject({ state: 'preparing', retryAt: 60_000, prepare: { since: 0, progress: 1 } });
  expect(dueForPoll([first], 59_999)).toEqual([]);
  const polled = run(first, { kind: 'poll', now: 60_000 });
  expect(run(polled, ask(1_799_999, null))).toMatchObject({ state: 'preparing', retryAt: 1_803_999 });
  const late = run(polled, ask(1_800_000));
  expect(late).toMatchObject({ state: 'failed', error: PREPARE_TOO_LONG, retryAt: null });
  expect(dueForRetry([late], Number.MAX_VALUE)).toEqual([]);
});

test('the queue starts by place, then by age, and only what there is room for', () => {
  const queue = [
    savedRecord({ Id: 'a' }, { state: 'queued', order: 2 }),
    savedRecord({ Id: 'b' }, { state: 'queued', order: 1, createdAt: 9 }),
    savedRecord({ Id: 'c' }, { state: 'queued', order: 1, createdAt: 8 }),
    savedRecord({ Id: 'd' }, { state: 'preparing', order: 0 }),
    savedRecord({ Id: 'e' }, { order: 7 }),
  ];
  const ids = (records: DownloadRecord[]) => records.map(({ itemId }) => itemId).join('');
  expect(ids(pickToStart(queue, 2))).toBe('cb');
  expect(ids(pickToStart([...queue, record({ state: 'downloading' })], 2))).toBe('c');
  expect(Object.fromEntries(reorder(queue, 'a', -3))).toEqual({ a: 0, d: 1, b: 2, c: 3 });
  expect(reorder(queue, 'e', 0).size).toBe(0);
});

test.each([
  [{}, { canNudge: true }, 'nudge'],
  [{}, { canNudge: false }, 'quiet'],
  [{ speed: 0 }, { canNudge: false }, 'none'],
  [{ bytesDone: 0 }, { canNudge: true }, 'quiet'],
  [{}, { canNudge: true, lastNudge: -100_000 }, 'quiet'],
  [{ progressAt: 50_000 }, { canNudge: true }, 'none'],
  [{ state: 'paused' }, { canNudge: true }, 'none'],
] as const)('a minute of silence from %o with %o: %s', (more, context, action) => {
  const it = record({ state: 'downloading', bytesDone: 5, speed: 9, progressAt: 0, ...more });
  expect(stallAction(it, 60_000, context)).toBe(action);
});
