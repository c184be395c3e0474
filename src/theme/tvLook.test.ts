import { expect, test, vi } from 'vitest';

type Device = { manufacturer?: string; brand?: string; modelName?: string };

async function start({ tv = true, device = {} as Device, lite = false, stored = undefined as unknown }) {
  vi.resetModules();
  vi.doMock('@/platform/device', () => ({
    device: { manufacturer: null, brand: null, modelName: 'TV', ...device },
    isTV: tv,
    startLook: null,
  }));
  vi.doMock('@/settings/lite', () => ({ liteNow: () => lite }));
  const { writeJson } = await import('@/accounts/stores');
  writeJson('settings.tvLook', stored ?? null);
  return import('./tvLook');
}

test.each([
  ['a TV', {}, 'modern'],
  ['a TV in lite mode', { lite: true }, 'classic'],
  ['a Fire TV by its maker', { device: { brand: ' AMAZON ' } }, 'classic'],
  ['a Fire TV by its model', { device: { modelName: 'aftmm' } }, 'classic'],
  ['a Fire TV whose user chose', { device: { modelName: 'AFTMM' }, stored: 'modern' }, 'modern'],
  ['a choice that nobody knows', { stored: 'Modern' }, 'modern'],
  ['a phone', { tv: false, stored: 'modern' }, 'classic'],
])('the look of %s', async (_name, facts, look) => {
  expect((await start(facts)).tvLook).toBe(look);
});

test('a new choice waits for the next start', async () => {
  const { tvLookPending, tvLookLabel, tvLook, useTvLookSetting } = await start({});
  useTvLookSetting.getState().setChoice('classic');
  expect(tvLook).toBe('modern');
  expect(tvLookPending('classic')).toBe(true);
  expect(tvLookPending('auto')).toBe(false);
  expect(tvLookLabel('auto', tvLook)).toBe('Auto (Modern)');
  const phone = await start({ tv: false });
  expect(phone.tvLookPending('modern')).toBe(false);
});
