import { expect, test } from 'vitest';
import { secureStore } from '@/accounts/stores';
import { fillRandom } from '@/platform/random';
import { sessionDeviceKey } from './deviceKeys';

const STORE_KEY = 'together.devices.v1';
const DAY = 86_400_000;
const keyFor = (salt: string, day = 0) =>
  sessionDeviceKey(salt, (count) => fillRandom(new Uint8Array(count)), day * DAY);

test('a session knows a device again for a week, and another session doesn’t', () => {
  const key = keyFor('0a1b2c3d');
  expect(key).toMatch(/^[0-9a-f]{32}$/);
  expect(keyFor('0a1b2c3d', 6)).toBe(key);
  expect(keyFor('k:11223344', 12)).not.toBe(key);
  expect(keyFor('0a1b2c3d', 12)).toBe(key);
  keyFor('other', 19);
  expect(keyFor('0a1b2c3d', 19)).not.toBe(key);
});

test.each(['null', '[1]', '{"0a1b2c3d":{"id":"short","at":1}}', '{"0a1b2c3d":null}', '{'])(
  'a damaged book counts as empty: %s',
  (text) => {
    secureStore.set(STORE_KEY, text);
    const key = keyFor('0a1b2c3d');
    expect(keyFor('0a1b2c3d')).toBe(key);
  },
);

test('only the newest sessions are kept', () => {
  const first = keyFor('first');
  for (let place = 0; place < 64; place++) keyFor(`s${place}`, 1);
  expect(keyFor('first', 1)).not.toBe(first);
});
