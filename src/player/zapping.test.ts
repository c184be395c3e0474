import { expect, test } from 'vitest';
import { ZAP_IDLE, type ZapEvent, type ZapState, zapDeadline, zapReducer } from './zapping';

const step = (delta: 1 | -1, current: number, now: number, count = 5): ZapEvent => ({
  type: 'step',
  delta,
  current,
  count,
  now,
});
const at = (type: 'select' | 'tick' | 'tuned', current: number, now: number): ZapEvent => ({
  type,
  current,
  now,
});

function run(...events: ZapEvent[]) {
  let state: ZapState = ZAP_IDLE;
  const tunes = events.map((event) => {
    const result = zapReducer(state, event);
    state = result.state;
    return result.tune;
  });
  return { state, tunes };
}

test('a choice steps round the list, is tuned after a pause, and its banner goes', () => {
  const { state, tunes } = run(
    step(1, 4, 0),
    step(1, 4, 100),
    at('tick', 4, 799),
    at('tick', 4, 800),
    at('tick', 1, 3799),
  );
  expect(tunes).toEqual([null, null, null, 1, null]);
  expect(state).toEqual({ phase: 'shown', index: 1, at: 800 });
  expect(zapReducer(state, at('tick', 1, 3800)).state).toBe(ZAP_IDLE);
  expect(zapDeadline(state)).toBe(3800);
});

test.each<[string, ZapEvent[], ZapState['phase'], number | null]>([
  ['select tunes at once', [step(-1, 0, 0), at('select', 0, 50)], 'shown', 4],
  [
    'the playing channel is not tuned again',
    [step(1, 0, 0), step(-1, 0, 10), at('select', 0, 50)],
    'shown',
    null,
  ],
  ['back drops the choice', [step(1, 0, 0), { type: 'back' }], 'idle', null],
  ['back leaves a banner to the screen', [at('tuned', 2, 0), { type: 'back' }], 'shown', null],
  ['a list of one has nothing to choose', [step(1, 0, 0, 1)], 'idle', null],
])('%s', (_, events, phase, tune) => {
  const { state, tunes } = run(...events);
  expect(state.phase).toBe(phase);
  expect(tunes.at(-1)).toBe(tune);
});
