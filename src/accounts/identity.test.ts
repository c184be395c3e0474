import { beforeEach, expect, test, vi } from 'vitest';

const ota = vi.hoisted(() => ({
  enabled: true,
  embedded: true,
  updateId: '0123456789',
  createdAt: new Date(2031, 2, 3) as Date | null,
  runtimeVersion: null,
}));
vi.mock('@/platform/updates', () => ({ readOta: () => ota }));

const start = async () => {
  vi.resetModules(); // the app starts again; the stores below keep what they hold
  return import('./identity');
};
const kept = vi.hoisted(() => ({
  storage: new Map<string, string>(),
  secure: new Map<string, string>(),
  refuses: false,
}));
vi.mock('./stores', () => ({
  storage: {
    getString: (key: string) => kept.storage.get(key),
    set: (key: string, value: string) => kept.storage.set(key, value),
  },
  secureStore: {
    get: (key: string) => kept.secure.get(key) ?? null,
    set(key: string, value: string) {
      if (kept.refuses) throw new Error('no keystore');
      kept.secure.set(key, value);
    },
  },
}));

beforeEach(() => {
  kept.storage.clear();
  kept.secure.clear();
  kept.refuses = false;
  ota.embedded = true;
});

const deviceId = async () => (await start()).clientIdentity().deviceId;

test('the device id lasts, but a backup restored on a second device gives that one its own', async () => {
  const first = await deviceId();
  expect(first).toMatch(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/);
  expect(await deviceId()).toBe(first);
  kept.secure.clear();
  const second = await deviceId();
  expect(second).not.toBe(first);
  expect(await deviceId()).toBe(second);
});

test('without a secure store the device id lasts all the same', async () => {
  kept.refuses = true;
  expect(await deviceId()).toBe(await deviceId());
});

test('a running update shows in the version', async () => {
  ota.embedded = false;
  const { buildAuthHeader, clientIdentity, otaLabel, runningOta } = await start();
  expect(buildAuthHeader({ ...clientIdentity(), device: "Mara's TV", deviceId: 'd' }, 'a/b')).toBe(
    `MediaBrowser Client="Quorvane", Device="Mara's%20TV", DeviceId="d", Version="0.1.0%2B01234567", Token="a%2Fb"`,
  );
  expect(otaLabel(runningOta())).toBe('Update 01234567, 3 Mar');
  ota.createdAt = null;
  expect(otaLabel(runningOta())).toBe('Update 01234567');
  ota.embedded = true;
  expect(runningOta()).toBeNull();
});
