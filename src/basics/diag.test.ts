import { afterEach, expect, test, vi } from 'vitest';
import { DIAG_KEY, diag, diagEntries, makeEntry, parseLog, serializeLog, startDiagLog } from './diag';
import { buildReport } from './problemReport';

afterEach(() => vi.useRealTimers());

test('an entry holds nothing but short, clean facts', () => {
  const data = {
    n: 7.0006,
    inf: Number.NaN,
    off: false,
    gone: undefined,
    it: {},
    'a key!': null,
    url: 'http://x/y',
  };
  expect(makeEntry(Number.NaN, 'video', 'play now!', data)).toEqual({
    t: 0,
    area: 'video',
    event: 'playnow',
    data: { n: 7.001, inf: 'NaN', off: false, it: '<object>', akey: null, url: '<url>' },
  });
  const many = Object.fromEntries(Array.from({ length: 20 }, (_, i) => [`k${i}`, i]));
  expect(Object.keys(makeEntry(1, 'a', 'b', many).data ?? {})).toHaveLength(16);
});

test('the log is saved once for a burst, and found again after a start', () => {
  vi.useFakeTimers();
  const saved = new Map<string, string>([[DIAG_KEY, serializeLog([makeEntry(5, 'old', 'entry')])]]);
  const set = vi.fn((key: string, text: string) => void saved.set(key, text));
  diag('early', 'bird');
  startDiagLog({ getString: (key) => saved.get(key), set });
  diag('video', 'play');
  expect(diagEntries().map(({ area }) => area)).toEqual(['old', 'early', 'app', 'video']);
  expect(set).not.toHaveBeenCalled();
  vi.advanceTimersByTime(2000);
  expect(set).toHaveBeenCalledTimes(1);
  expect(parseLog(saved.get(DIAG_KEY))).toEqual(diagEntries());
  for (let i = 0; i < 700; i++) diag('many', `e${i}`);
  expect(diagEntries()).toHaveLength(600);
});

test('a log that is too long loses its oldest entries, a foreign one reads as empty', () => {
  const entries = Array.from({ length: 600 }, (_, t) => makeEntry(t, 'a', 'b', { text: 'x'.repeat(79) }));
  const text = serializeLog(entries, 20_000);
  expect(text.length).toBeLessThanOrEqual(20_000);
  expect(parseLog(text).at(-1)?.t).toBe(599);
  expect(
    ['{"v":2,"entries":[]}', 'no json', null, '{"v":1,"entries":[5,{"t":1,"area":"a"}]}'].map(parseLog),
  ).toEqual([[], [], [], []]);
});

test('the report of a problem', () => {
  const now = new Date(2026, 2, 4, 5, 6, 7, 8).getTime();
  const meta = {
    now,
    appVersion: '1.2',
    updateId: null,
    runtimeVersion: null,
    platform: 'android',
    osVersion: 34,
    lite: false,
  };
  const lines = buildReport(meta, '  ', [makeEntry(now, 'video', 'stop', { a: null, b: true })]).split('\n');
  expect(lines.slice(2, 6)).toEqual([
    'Update: none (build code)',
    'Runtime version: unknown',
    'Platform: android 34',
    'Lite mode: off',
  ]);
  expect(lines[6]).toMatch(/^Time: 2026-03-04 05:06:07\.008 [+-]\d\d:\d\d$/);
  expect(lines.slice(8)).toEqual([
    'What went wrong:',
    '(no text)',
    '',
    'Player log (1 entries, oldest first):',
    '05:06:07.008 video stop a=null b=true',
    '',
  ]);
});
