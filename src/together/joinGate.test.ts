import { expect, test } from 'vitest';
import { deviceKey, JoinGate } from './joinGate';

let now = 0;
const empty = { guests: 0, pending: [] };
const waiting = (count: number) =>
  Array.from({ length: count }, (_, place) => ({ device: `d:${place}`, at: now }));

test('a device that keeps asking is refused until a minute has passed', () => {
  const gate = new JoinGate(() => now);
  const tries = () => Array.from({ length: 4 }, () => gate.screen('d:a', empty));
  expect(tries()).toEqual([null, null, null, 'rate']);
  now += 59_999;
  expect(gate.screen('d:a', empty)).toBe('rate');
  now += 60_000;
  expect(gate.screen('d:a', empty)).toBeNull();
});

test('many devices at once', () => {
  const gate = new JoinGate(() => now);
  const answers = Array.from({ length: 13 }, (_, place) => gate.screen(`d:${place}`, empty));
  expect(answers.map((it) => it !== null)).toEqual([...Array(12).fill(false), true]);
  now += 10_000;
  expect(gate.screen('d:x', { guests: 0, pending: waiting(24) })).toBe('rate');
});

test('the reason that weighs most is told', () => {
  const gate = new JoinGate(() => now);
  const full = { guests: 16, pending: waiting(1) };
  expect(gate.screen('d:0', { ...full, guests: 15 })).toBe('duplicate');
  expect(gate.screen('d:0', full)).toBe('full');
  gate.locked = true;
  expect(gate.screen('d:0', full)).toBe('locked');
  gate.remove('d:0', true);
  expect(gate.screen('d:0', full)).toBe('blocked');
});

test('who was in the room comes back without being asked about, but for who was removed', () => {
  const gate = new JoinGate(() => now);
  gate.remove('d:out', false);
  gate.remove('d:never', true);
  const returns = () => ['d:in', 'd:out', 'd:never'].map((device) => gate.screenReturn(device));
  expect(returns()).toEqual([null, 'ask', 'blocked']);
  gate.locked = true;
  expect(returns()).toEqual([null, 'locked', 'blocked']);
});

test('requests without an answer, and who asks', () => {
  const gate = new JoinGate(() => now);
  const [old, young] = [now - 60_000, now - 59_999].map((at) => ({ device: 'd:a', at }));
  expect(gate.expired([old, young] as { device: string; at: number }[])).toEqual([old]);
  expect([deviceKey('s', 'm', 'k'), deviceKey('s', 'm'), deviceKey('s')]).toEqual(['d:k', 'm:m', 'p:s']);
});
