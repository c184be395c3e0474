import { expect, test, vi } from 'vitest';
import type { EmbeddedTracks, NowPlaying } from '@/playback/store';
import type { StreamPlan } from '@/playback/streamPlan';
import { DEFAULT_PLAYBACK_SETTINGS } from '@/settings/playback';
import { channelSection } from './channelSheet';
import { openingRows } from './sheetList';
import { playbackSections } from './sheetSections';
import { trackSections } from './trackSections';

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

const rowsOf = (playing: NowPlaying, embedded: EmbeddedTracks | null = null) =>
  trackSections(playing, embedded).map(({ rows, empty = '' }) =>
    rows.length
      ? rows.map(({ label, detail, selected }) => `${label}|${detail ?? ''}${selected ? ' *' : ''}`)
      : empty,
  );

test('tracks tell what their labels leave out', () => {
  expect(rowsOf(now)).toEqual([
    ['English - Default|', 'German|Default *'],
    ['Off| *', 'Signs|Forced', 'English|Forced · Burned in by the server'],
  ]);
});

test('a title of a provider offers what the player finds in it, the files beside it, and its own qualities', () => {
  const source = { providerId: 'p', label: 'Reels', resolve: () => Promise.reject() };
  const qualities = ['hd', 'sd'].map((id) => ({ id, label: id.toUpperCase(), url: id, isHls: false }));
  const external = {
    items: [],
    index: 0,
    source,
    live: false,
    qualities,
    qualityId: null,
    mainQuality: 'hd',
  };
  const playing = {
    ...now,
    external,
    plan: { ...plan, subtitles: [{ ...option, index: 0, label: 'Dutch' }] },
  };
  const track = { title: null, language: 'de', codec: null, isDefault: true, isForced: false };
  const found = { audio: [{ ...track, id: '7' }], subtitles: [], audioId: '7', subtitleId: null };
  expect(rowsOf(playing, found)).toEqual([
    ['German|Default *'],
    'No subtitles in this stream',
    ['Off| *', 'Dutch|'],
  ]);
  expect(rowsOf(playing)[0]).toBe('This player cannot switch the tracks of this stream');
  const [quality] = playbackSections({ now: playing, rate: 1 }, DEFAULT_PLAYBACK_SETTINGS);
  expect(quality).toMatchObject({ title: 'Quality · Reels', rows: [{ label: 'HD', selected: true }, {}] });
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

test('of a long list the channels around the playing one are offered, by their place in the whole list', () => {
  const channels = Array.from({ length: 500 }, (_, at) => ({
    id: String(at),
    name: `Channel ${at}`,
    group: 'News',
    ...(at === 300 && { number: 7 }),
  }));
  const source = {
    providerId: 'a',
    resolve: async () => ({ candidates: [], userAgent: null, unsupported: null }),
  };
  const sectionAt = (index: number) => channelSection({ channels, index, source });
  const { title, rows } = sectionAt(299);
  expect([title, rows.length, rows[0]?.key, rows.at(-1)?.key]).toEqual(['News', 121, '239', '359']);
  expect(rows.filter(({ selected }) => selected).map(({ key }) => key)).toEqual(['299']);
  expect(rows[61]?.label).toBe('7  Channel 300');
  expect(
    sectionAt(0)
      .rows.map(({ key }) => key)
      .slice(-1),
  ).toEqual(['60']);
});

test('of a long sheet only the rows in sight are controls at first', () => {
  const rowsOf = (from: number, to: number) =>
    Array.from({ length: to - from }, (_, at) => ({ key: `${from + at}`, label: '', onPress() {} }));
  const sections = [
    { title: 'Search', pinned: true, rows: rowsOf(0, 1) },
    { title: 'News', rows: rowsOf(1, 122) },
    { title: 'More', rows: rowsOf(122, 130) },
  ];
  const rows = openingRows(sections, 60, 75).flatMap((section) => section.rows);
  expect(rows.map(({ key }) => key)).toEqual(rowsOf(0, 75).map(({ key }) => key));
  expect(rows.filter(({ isStill }) => !isStill).map(({ key }) => key)).toEqual([
    '0',
    ...rowsOf(60, 75).map(({ key }) => key),
  ]);
});
