import { expect, test } from 'vitest';
import { readJson } from '@/accounts/stores';
import { migrateSkipSettings, setSkipMode, skipChoices, skipModeFor } from './skip';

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

test('a choice is kept, and keeps its time when it is made again', () => {
  setSkipMode('jellyfin:intro', 'auto');
  const first = skipChoices();
  setSkipMode('jellyfin:intro', 'auto');
  setSkipMode('jellyfin:outro', null);
  expect(skipChoices()).toBe(first);
  expect(readJson('settings.skip', null)).toEqual({ version: 1, modes: first });
  expect(skipModeFor(first, 'jellyfin', 'intro')).toBe('auto');
  expect(skipModeFor(first, 'jellyfin', 'outro', { outro: 'off' })).toBe('off');
  expect(skipModeFor(first, 'jellyfin', 'constructor', {})).toBe('ask');
  setSkipMode('jellyfin:intro', null);
  expect(skipChoices()).toEqual({});
});
