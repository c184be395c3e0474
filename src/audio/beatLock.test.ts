import { expect, test } from 'vitest';
import { type BeatLock, lockRate, lockTransition, phaseError, startLock } from './beatLock';

const measure = (lock: BeatLock, at: number, error: number | null) =>
  lockTransition(lock, { type: 'measure', at, error });

test('a song that is off the beat is hurried or held until it is on it twice, and not for ever', () => {
  const off = measure(startLock(0), 250, 0.045);
  expect(off).toMatchObject({ kind: 'seeking', nudge: -0.03 });
  expect(measure(off, 500, 0.015)).toMatchObject({ nudge: -0.01 });
  const on = measure(off, 750, -0.009);
  expect([on, lockRate(on, 1.05, 750, 250)]).toEqual([expect.objectContaining({ nudge: 0 }), 1.05]);
  let lock = measure(on, 1000, 0.002);
  expect(lock.kind).toBe('locked');
  expect(measure(lock, 1250, 0.03)).toBe(lock);
  for (const kind of ['seeking', 'seeking', 'free']) {
    const lost = measure(lock, 1500, 0.04);
    expect(lost.kind).toBe(kind);
    lock = measure(measure(lost, 1750, 0), 2000, 0);
  }
  expect(measure(off, 8001, 0.001).kind).toBe('free');
});

test('after the mix a song comes back to its own speed in four seconds', () => {
  const lock = lockTransition(measure(startLock(0), 250, 0.03), { type: 'overlap-end', at: 1000 });
  const rates = [1000, 1249, 3000, 5000].map((now) => lockRate(lock, 1.05, now, 250));
  const expected = [1.029, 1.029, 1.0145, 1];
  rates.forEach((rate, i) => void expect(rate).toBeCloseTo(expected[i] ?? 0, 6));
  const after = (at: number) => lockTransition(lock, { type: 'tick', at }).kind;
  expect([after(4999), after(5000)]).toEqual(['ramp', 'done']);
});

test('the distance to the nearest beat', () => {
  const grid = { beatA: 10, periodA: 0.5, beatB: 1, periodB: 0.6, rate: 1.2 };
  expect(phaseError(grid, 20, 1 + 0.6 * 7)).toBeCloseTo(0);
  expect(phaseError(grid, 20, 1 + 0.6 * 7.1)).toBeCloseTo(0.05);
  expect(phaseError(grid, 20, 1 + 0.6 * 7.5)).toBeCloseTo(-0.25);
});
