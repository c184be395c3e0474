import { expect, test } from 'vitest';
import { ClockSync, isoToMs } from './clockSync';
import { DriftCorrector, positionAt, SEEK_ONLY_DRIFT } from './timeline';

test('the quickest exchanges tell how far the clocks are apart', () => {
  const clock = new ClockSync();
  clock.add({ t0: 1000, t1: 6004, t2: 6005, t3: 1009 });
  clock.add({ t0: 1120, t1: 6125, t2: 6126, t3: 1130 });
  clock.add({ t0: 1240, t1: 6244, t2: 6244, t3: 1250 });
  clock.add({ t0: 1360, t1: 6390, t2: 6391, t3: 1400 });
  expect(clock.estimate()).toMatchObject({ offset: 5000, rtt: 9, spread: 1.5, used: 3, minRtt: 8 });
});

test('of two exchanges both count, and what can not be true does not', () => {
  const clock = new ClockSync(2);
  expect(clock.estimate()).toBeNull();
  const refused = [
    { t0: 0, t1: 0, t2: 0, t3: 10_001 },
    { t0: 10, t1: 0, t2: 0, t3: 0 },
    { t0: 0, t1: isoToMs('never'), t2: 0, t3: 1 },
  ];
  expect(refused.map((sample) => clock.add(sample))).toEqual([null, null, null]);
  clock.add({ t0: 0, t1: 900, t2: 900, t3: 2 });
  clock.add({ t0: 0, t1: 105, t2: 105, t3: 10 });
  clock.add({ t0: 0, t1: 125, t2: 125, t3: 30 });
  expect(clock.estimate()).toMatchObject({ offset: 105, rtt: 20, samples: 2, used: 2 });
});

test('a timeline goes on from its anchor, and never begins before the film', () => {
  const anchor = { playing: true, rate: 2, hostTime: 1000, position: 3 };
  expect([positionAt(anchor, 2000), positionAt(anchor, -9000)]).toEqual([5, 0]);
  expect(positionAt({ ...anchor, playing: false }, 9000)).toBe(3);
});

test('a player 0.3 s behind is a little faster for 10 s, and then just right', () => {
  const corrector = new DriftCorrector();
  const changes: [tick: number, rate: number][] = [];
  let [position, rate] = [0, 1];
  for (let tick = 1; tick <= 60; tick++) {
    const look = { expected: 0.3 + tick / 2, actual: position + 0.5, groupRate: 1, now: tick * 500 };
    const decision = corrector.decide(look);
    if (decision.kind === 'rate' && decision.rate !== rate) changes.push([tick, decision.rate]);
    if (decision.kind === 'rate') rate = decision.rate;
    position += rate / 2;
  }
  expect(changes).toEqual([
    [1, 1.03],
    [22, 1],
  ]);
});

test.each([
  ['a moment after a jump', 1400, 10, { kind: 'none' }],
  ['soon after it', 2000, 0.1, { kind: 'rate', rate: 1.288 }],
  ['long after it', 20_000, 0.1, { kind: 'none' }],
  ['far ahead', 20_000, -0.5, { kind: 'rate', rate: 1.175 }],
  ['much too far behind', 20_000, 1.2, { kind: 'seek', position: 101.325 }],
])('%s', (_, now, error, decision) => {
  const corrector = new DriftCorrector();
  corrector.noteSeek(0);
  expect(corrector.decide({ expected: 100 + error, actual: 100, groupRate: 1.25, now })).toEqual(decision);
});

test('a player that can only jump learns how far ahead it must land', () => {
  const corrector = new DriftCorrector(SEEK_ONLY_DRIFT);
  const decide = (now: number, error: number) =>
    corrector.decide({ expected: 50 + error, actual: 50, groupRate: 1, now });
  expect([decide(0, 0.11).kind, decide(0, 0.13).kind, decide(2600, 0.2).kind]).toEqual([
    'none',
    'seek',
    'seek',
  ]);
  expect(corrector.seekLead).toBeCloseTo(0.63);
});
