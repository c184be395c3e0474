import { expect, test } from 'vitest';
import type { DetailPage } from '@/extensions/entries';
import { dropSettled, pressToggle, settleToggle, type Toggles, toggleOn, withActionState } from './toggles';
import { detailButtons, primaryLabel } from './view';

const request = { method: 'POST' as const, path: 'x' };
const save = {
  id: 'save',
  title: 'Save',
  icon: 'bookmark',
  state: { on: false, onTitle: 'Saved' },
  request,
};
const twice = pressToggle(pressToggle({}, save, true, 1), save, false, 2);
const settle = (toggles: Toggles, token: number, next: boolean, answer: { ok: boolean; on?: boolean }) =>
  settleToggle(toggles, 'save', token, next, answer as { ok: true });

test.each([
  ['both go well', [1, 2], [true, true], false],
  ['the second fails: what the first brought stays', [1, 2], [true, false], true],
  ['the second is answered first', [2, 1], [true, true], false],
  ['both fail', [1, 2], [false, false], false],
  [
    'the second is answered first, and fails; the late answer tells how things stand',
    [2, 1],
    [true, false],
    true,
  ],
])('two presses of a switch: %s', (_, order, went, on) => {
  let toggles = twice;
  for (const token of order) toggles = settle(toggles, token, token === 1, { ok: went[token - 1] ?? false });
  // What came late is kept for the next press that fails.
  expect(toggles.save?.confirmed).toBe(on);
  expect(toggles.save?.pending).toBe(false);
});

test('a switch shows the press at once, then what the extension says', () => {
  const pressed = pressToggle({}, save, true, 1);
  expect(toggleOn(pressed, save)).toBe(true);
  expect(toggleOn(settle(pressed, 1, true, { ok: true, on: false }), save)).toBe(false);
  expect(toggleOn(settle(pressed, 1, true, { ok: false }), save)).toBe(false);
  expect(dropSettled(pressed)).toBe(pressed);
  expect(dropSettled(settle(pressed, 1, true, { ok: true }))).toEqual({});
});

const page: DetailPage = {
  title: 'Kelp',
  lines: [],
  sections: [],
  progress: 0.3,
  shareUrl: 'https://video.example/kelp',
  media: { id: 'kelp', kind: 'video', playback: 'http://x/p', download: 'http://x/d' },
  actions: [save, { id: 'download', title: 'Send to the harbour', icon: 'no such icon', request }],
};

test('the buttons of a page: the app’s own first, an action keeps its meaning whatever its id', () => {
  const labels = (may: boolean, shown = page) =>
    detailButtons(shown, {}, { canDownload: may, canShare: may }).map(({ label }) => label);
  expect(labels(true)).toEqual(['Start over', 'Download', 'Share', 'Save', 'Send to the harbour']);
  expect(labels(false, withActionState({ ...page, progress: 1 }, 'save', true))).toEqual([
    'Saved',
    'Send to the harbour',
  ]);
  const last = detailButtons(page, {}, { canDownload: true, canShare: true }).at(-1);
  expect(last).toMatchObject({ icon: 'square.grid.2x2', does: { action: { id: 'download' } } });
  expect(primaryLabel(page)).toEqual({ label: 'Resume', progress: 0.3 });
  expect(primaryLabel({ ...page, progress: 1 })).toEqual({ label: 'Play', progress: null });
});
