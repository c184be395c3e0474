import { expect, test, vi } from 'vitest';
import type { NowPlaying } from '@/playback/store';
import type { StreamPlan } from '@/playback/streamPlan';
import { DEFAULT_PLAYBACK_SETTINGS } from '@/settings/playback';
import { playbackSections, trackSections } from './sheetSections';

vi.mock('@/video/session', () => ({ videoSession: () => ({}) }));

const option = {
  language: null,
  isDefault: false,
  isForced: false,
  isText: true,
  url: null,
  isExternal: false,
};
const plan: StreamPlan = {
  url: '',
  isHls: false,
  playMethod: 'DirectPlay',
  mediaSourceId: 'a',
  playSessionId: null,
  audio: [
    { ...option, index: 1, label: 'English - Default', isDefault: true },
    { ...option, index: 2, label: 'German', isDefault: true },
  ],
  subtitles: [
    { ...option, index: 3, label: 'Signs', isForced: true },
    { ...option, index: 4, label: 'English', isForced: true, isText: false },
  ],
  audioIndex: 2,
  subtitleIndex: null,
  burnedSubtitle: false,
  original: null,
};
const now = { kind: 'video', plan, bitrateChoice: 200_000_000 } as unknown as NowPlaying;

test('tracks tell what their labels leave out', () => {
  const rows = trackSections(plan).map((section) =>
    section.rows.map(({ label, detail, selected }) => `${label}|${detail ?? ''}${selected ? ' *' : ''}`),
  );
  expect(rows).toEqual([
    ['English - Default|', 'German|Default *'],
    ['Off| *', 'Signs|Forced', 'English|Forced · Burned in by the server'],
  ]);
});

test('one quality and one speed are in force; a file on the device has none to choose', () => {
  const chosen = (playing: NowPlaying) =>
    playbackSections({ now: playing, rate: 1.005 }, DEFAULT_PLAYBACK_SETTINGS).map(
      ({ title, rows }) => `${title}: ${rows.filter(({ selected }) => selected).map(({ label }) => label)}`,
    );
  expect(chosen(now)).toEqual(['Quality · Direct play: Maximum', 'Playback Speed: Normal']);
  expect(chosen({ ...now, bitrateChoice: null })[0]).toBe('Quality · Direct play: Auto');
  expect(chosen({ ...now, plan: { ...plan, isLocal: true } })[0]).toBe(
    'Quality · Downloaded: Plays the file on this device',
  );
});
