import { expect, test, vi } from 'vitest';
import { readJson, storage } from '@/accounts/stores';
import { createSettings } from './keep';

const readLevel = (stored: unknown) => {
  const level = (stored as { level?: unknown } | null)?.level;
  return { level: typeof level === 'number' ? level : 3 };
};

test('settings are whole whatever is stored, and each change is kept while there is room', () => {
  storage.set('test.level', '{"level":"high","other":1}');
  const settings = createSettings('test.level', readLevel);
  const change = (level: number) => {
    settings.getState().update({ level });
    return [settings.getState().level, readJson('test.level', null)];
  };
  expect(settings.getState().level).toBe(3);
  expect(change(5)).toEqual([5, { level: 5 }]);
  vi.spyOn(storage, 'set').mockImplementationOnce(() => {
    throw new Error('The device is full');
  });
  expect(change(7)).toEqual([7, { level: 5 }]);
});
