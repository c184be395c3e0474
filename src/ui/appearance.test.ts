import { expect, it, vi } from 'vitest';

vi.mock('@/platform/updates', () => ({ reloadApp: () => Promise.reject(new Error('not available')) }));

/** A start of the app with these records. */
async function start(records: Record<string, string> = {}) {
  vi.resetModules();
  const { storage } = await import('@/accounts/stores');
  for (const [key, value] of Object.entries(records)) storage.set(key, value);
  return { storage, ...(await import('./appearance')) };
}

it.each([
  ['"light"', 'light'],
  ['"sepia"', 'system'],
  ['7', 'system'],
  ['{', 'system'],
])('reads the stored scheme %s as %s', async (stored, choice) => {
  const { storage, useAppearance } = await start({ 'settings.appearance': stored });
  expect(useAppearance.getState().choice).toBe(choice);
  useAppearance.getState().setChoice('dark');
  expect(useAppearance.getState().choice).toBe('dark');
  expect(storage.getString('settings.appearance')).toBe('"dark"');
});

it('follows the device only when told to', async () => {
  const { resolveScheme } = await start();
  expect(resolveScheme('system', null)).toBe('dark');
  expect(resolveScheme('system', 'light')).toBe('light');
  expect(resolveScheme('light', 'dark')).toBe('light');
});

it('keeps whether the tab bar collapses', async () => {
  const { storage, useTabBarSettings, tabBarMinimizeBehavior } = await start({
    'settings.tabBar': '{"collapseOnScroll":"yes"}',
  });
  expect(tabBarMinimizeBehavior(useTabBarSettings.getState())).toBe('never');
  useTabBarSettings.getState().update({ collapseOnScroll: true });
  expect(storage.getString('settings.tabBar')).toBe('{"collapseOnScroll":true}');
  expect(tabBarMinimizeBehavior(useTabBarSettings.getState())).toBe('onScrollDown');
});

it('tells the user to restart by hand where the app cannot', async () => {
  const { restartApp, RESTART_FAILED } = await start();
  const { useToastStore } = await import('./toast');
  await restartApp();
  expect(useToastStore.getState().current?.text).toBe(RESTART_FAILED);
});
