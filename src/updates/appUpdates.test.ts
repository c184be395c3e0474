import { beforeEach, expect, test, vi } from 'vitest';

const device = vi.hoisted(() => ({
  allows: true,
  installed: [] as string[],
  settings: 0,
  kept: new Map<string, string>(),
  came: (_state: string) => {},
  feed: {} as object | null,
  download: async (): Promise<string> => 'new.apk',
}));
vi.mock('@/platform/updater', () => ({
  releaseHost: 'https://releases.example',
  releaseFetch: async () => new Response(JSON.stringify(device.feed)),
  appUpdater: {
    versionCode: 100,
    versionName: '1.0.0',
    canInstall: () => device.allows,
    download: () => device.download(),
    openInstallSettings: () => device.settings++,
    install: (file: string) => device.installed.push(file),
  },
}));
vi.mock('@/platform/appState', () => ({
  onAppState: (listener: (state: string) => void) => {
    device.came = listener;
  },
}));
vi.mock('@/accounts/stores', () => ({
  storage: {
    getString: (key: string) => device.kept.get(key),
    set: (key: string, text: string) => device.kept.set(key, text),
  },
}));
vi.mock('@/theme/flags', () => ({ isTV: true }));

const feed = { versionName: '1.1.0', versionCode: 110, url: 'a.apk', sha256: '0'.repeat(64), size: 5 };

async function start() {
  vi.resetModules();
  const updates = await import('./appUpdates');
  updates.startUpdateChecks();
  const state = () => updates.useUpdateStore.getState().state;
  return { ...updates, state, phase: () => state().phase.kind };
}
const away = () => {
  device.came('background');
  device.came('active');
};

beforeEach(() => {
  vi.useFakeTimers();
  Object.assign(device, { allows: true, installed: [], settings: 0, feed, download: async () => 'new.apk' });
  return () => vi.useRealTimers();
});

test('a new version is found by itself, loaded with one press, and is on offer again when the installer was closed', async () => {
  const { state, phase, installUpdate } = await start();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(state()).toMatchObject({ phase: { kind: 'available' }, open: true });
  await installUpdate();
  expect([phase(), device.installed]).toEqual(['installing', ['new.apk']]);
  away();
  expect(phase()).toBe('available');
});

test('who allows installing and comes back goes on by itself, also if a check was due meanwhile', async () => {
  const { phase, installUpdate, checkForUpdates } = await start();
  await checkForUpdates(true);
  device.allows = false;
  await installUpdate();
  expect([phase(), device.settings]).toEqual(['permission', 1]);
  await vi.advanceTimersByTimeAsync(4 * 60 * 60_000);
  away();
  expect(phase()).toBe('permission');
  device.allows = true;
  away();
  await vi.advanceTimersByTimeAsync(0);
  expect([phase(), device.installed]).toEqual(['installing', ['new.apk']]);
});

test('a look for newer versions that fails is no failure of the one that loads', async () => {
  const { state, checkForUpdates, installUpdate } = await start();
  await checkForUpdates(true);
  let end = (_failure: Error) => {};
  device.download = () => new Promise((_, reject) => (end = reject));
  const install = installUpdate();
  device.feed = null;
  await checkForUpdates();
  expect(state().phase.kind).toBe('downloading');
  end(new Error('The update arrived damaged.'));
  await install;
  expect(state().phase).toEqual({ kind: 'error', step: 'download', message: 'The update arrived damaged.' });
});

test('what was put off stays away after a restart, until there is a newer one', async () => {
  const first = await start();
  await first.checkForUpdates();
  first.laterUpdate();
  const { state, checkForUpdates } = await start();
  await checkForUpdates();
  expect(state().open).toBe(false);
  device.feed = { ...feed, versionCode: 111 };
  await checkForUpdates();
  expect(state().open).toBe(true);
});
