import { expect, test, vi } from 'vitest';
import { readJson } from '@/accounts/stores';
import {
  migrateSkipSettings,
  onSkipChoicesChange,
  replaceSkipChoices,
  setSkipMode,
  skipChoices,
  skipModeFor,
} from './skip';

test('what another version or device wrote is checked entry by entry', () => {
  const good = { mode: 'auto', at: -5, extra: 1 };
  const modes = {
    'jellyfin:intro': good,
    'no colon': good,
    [`x:${'y'.repeat(199)}`]: good,
    'x:a': { mode: 'never' },
  };
  expect(migrateSkipSettings({ version: 9, modes })).toEqual({
    version: 1,
    modes: { 'jellyfin:intro': { mode: 'auto', at: 0 } },
  });
  const many = Object.fromEntries(Array.from({ length: 600 }, (_, i) => [`s:${i}`, good]));
  expect(Object.keys(migrateSkipSettings({ modes: many }).modes)).toHaveLength(500);
  expect(migrateSkipSettings([]).modes).toEqual({});
});

test('a choice is kept and told once', () => {
  const told = vi.fn();
  const stop = onSkipChoicesChange(told);
  setSkipMode('jellyfin:intro', 'auto', 5);
  setSkipMode('jellyfin:intro', 'auto', 9);
  setSkipMode('jellyfin:outro', null);
  expect(told.mock.calls).toEqual([[{ 'jellyfin:intro': { mode: 'auto', at: 5 } }]]);
  expect(readJson('settings.skip', null)).toEqual({ version: 1, modes: skipChoices() });
  expect(skipModeFor(skipChoices(), 'jellyfin', 'intro')).toBe('auto');
  expect(skipModeFor(skipChoices(), 'jellyfin', 'outro', { outro: 'off' })).toBe('off');
  expect(skipModeFor(skipChoices(), 'jellyfin', 'constructor', {})).toBe('ask');
  setSkipMode('jellyfin:intro', null);
  expect(skipChoices()).toEqual({});
  replaceSkipChoices({ 'x:y': { mode: 'off', at: 1 } });
  expect(skipChoices()).toEqual({ 'x:y': { mode: 'off', at: 1 } });
  stop();
});
