import { expect, test } from 'vitest';
import { createGate, createKeyedGate, createSerialRunner } from './gates';

test('only the newest task of a gate is current', () => {
  const gate = createGate();
  expect([gate.begin(), gate.begin()]).toEqual([1, 2]);
  expect([gate.current(1), gate.current(2)]).toEqual([false, true]);
  gate.cancel();
  expect(gate.current(2)).toBe(false);
  expect(gate.begin()).toBe(4);
});

test('keys do not disturb each other', () => {
  const gate = createKeyedGate();
  expect([gate.begin('a'), gate.begin('b'), gate.begin('a')]).toEqual([1, 2, 3]);
  expect([gate.current('a', 1), gate.current('a', 3), gate.current('b', 2)]).toEqual([false, true, true]);
  gate.cancel('b');
  expect([gate.current('b', 2), gate.current('a', 3)]).toEqual([false, true]);
  gate.cancelAll();
  expect(gate.current('a', 3)).toBe(false);
});

/** A runner whose runs end when told to. */
function stage() {
  const ends: ((failure?: string) => void)[] = [];
  const runner = createSerialRunner(
    () =>
      new Promise<void>((resolve, reject) => {
        ends.push((failure) => (failure ? reject(new Error(failure)) : resolve()));
      }),
  );
  const end = async (failure?: string) => {
    ends.at(-1)?.(failure);
    await Promise.resolve()
      .then(() => {})
      .then(() => {});
  };
  return { runner, ends, end };
}

test.each([
  ['a failure, then success', 'first', undefined, 'fulfilled'],
  ['success, then a failure', undefined, 'second', 'rejected'],
])('requests during a run share one more run: %s', async (_case, first, second, status) => {
  const { runner, ends, end } = stage();
  const callers = Promise.allSettled([1, 2, 3, 4].map(() => runner.request()));
  expect(ends).toHaveLength(1);
  await end(first);
  expect(ends).toHaveLength(2);
  expect(runner.running()).toBe(true);
  await end(second);
  expect((await callers).map((it) => it.status)).toEqual([status, status, status, status]);
  expect(runner.running()).toBe(false);
  runner.request();
  expect(ends).toHaveLength(3);
});

test('a queued run can be dropped', async () => {
  const { runner, ends, end } = stage();
  const loop = runner.request();
  runner.request();
  runner.reset();
  await end();
  await loop;
  expect(ends).toHaveLength(1);
});

test('a task may ask for its own next run', async () => {
  let runs = 0;
  const runner = createSerialRunner(async () => {
    if (++runs < 3) runner.request();
  });
  await runner.request();
  expect(runs).toBe(3);
});
