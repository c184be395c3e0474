/*
 * Checks the display text of embedded tracks, from a raw language code, title and codec up to the
 * labels of a whole list. The table runs one track at a time through embeddedTrackLabel; the later
 * tests cover telling equal labels apart and the helpers that reduce language and codec codes.
 */
import { expect, test } from 'vitest';
import type { EmbeddedTrack } from '@/playback/store';
import { baseLanguage, languageName } from './languages';
import { codecName, embeddedTrackLabel, embeddedTrackLabels } from './trackLabels';

const track = (language: string | null, title: string | null = null, more: Partial<EmbeddedTrack> = {}) => ({
  id: 'id:1',
  language,
  title,
  codec: null,
  isDefault: false,
  isForced: false,
  ...more,
});

test.each([
  ['eng', 'English', {}, 'English'],
  ['en', 'eng', {}, 'English'],
  ['en', "Director's commentary", {}, "English · Director's commentary"],
  ['de', 'German 5.1', {}, 'German 5.1'],
  ['pt_br', null, {}, 'Portuguese (Brazil)'],
  ['und', null, {}, 'Track 1'],
  ['xyz', null, {}, 'xyz'],
  ['xyz', 'XYZ', {}, 'xyz'],
  ['und-x', null, {}, 'und-x'],
  [null, 'Stereo', {}, 'Stereo'],
  ['en', null, { isForced: true }, 'English (Forced)'],
  ['en', 'English Forced', { isForced: true }, 'English Forced'],
  ['en', null, { codec: 'ac-3' }, 'English · AC3'],
])('%s, %s %o → %s', (language, title, more, label) =>
  expect(embeddedTrackLabel(track(language, title, more), 'audio', 1)).toBe(label),
);

test('equal labels are told apart', () => {
  expect(embeddedTrackLabels([track('en'), track('en'), track('de')], 'audio')).toEqual([
    'English · Track 1',
    'English · Track 2',
    'German',
  ]);
  // Neither null nor 'und' names a language, so both labels fall back to the numbered word; being
  // distinct already, they get no second number.
  expect(embeddedTrackLabels([track(null), track('und')], 'subtitle')).toEqual(['Subtitle 1', 'Subtitle 2']);
});

test('codes in all their forms', () => {
  expect(['eng', 'en-US', 'EN_gb', 'fil', 'zh-Hant', 'ger', 'mul', 'xx', '', null].map(baseLanguage)).toEqual(
    ['en', 'en', 'en', 'fil', 'zh', 'de', null, null, null, null],
  );
  expect(languageName('zh-Hant')).toBe('Chinese (Traditional)');
  // 'mp4a.40.34' has no entry of its own and is cut to 'mp4a.40', which gives AAC; 'vtt' is not in
  // the table, so it gives null.
  expect(['audio/mp4a.40.2', 'mp4a.40.34', 'application/x-subrip', 'vtt'].map(codecName)).toEqual([
    'AAC',
    'AAC',
    'SRT',
    null,
  ]);
});
