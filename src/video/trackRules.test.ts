/*
 * Checks the rules for tracks and stream requests on plain data: ids and change detection for
 * embedded tracks, request headers, remembered picks, pairing of server streams with player
 * tracks, and the search for an audio stream that spares a conversion. The fixtures german,
 * forced, full and playing are shared between tests, so changing one can shift expected values in
 * more than one place.
 */
import type { MediaStream } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test } from 'vitest';
import { headersForRequest } from '@/platform/web/hlsSource';
import type { EmbeddedTrack, EmbeddedTracks } from '@/playback/store';
import { engineAudioId, playableAudioInstead, playingAudioIndex } from './audioTracks';
import { fromPlayerTracks, hasTrackChoice, NO_EMBEDDED_TRACKS, sameEmbeddedTracks } from './embeddedTracks';
import { sourceHeaders } from './streamHeaders';
import {
  chooseTracks,
  EMPTY_TRACK_PREFS,
  matchPick,
  migrateTrackPrefs,
  rememberChoice,
  type TrackPrefs,
  toPick,
  withoutProvider,
} from './trackPreferences';

const track = (id: string, language: string | null, more: Partial<EmbeddedTrack> = {}): EmbeddedTrack => ({
  id,
  language,
  title: null,
  codec: null,
  isDefault: false,
  isForced: false,
  ...more,
});

test('tracks of the player keep their ids, with numbers or without', () => {
  const english = { id: '', language: 'en', label: 'English', name: ' ', isDefault: true, autoSelect: true };
  const tracks = fromPlayerTracks(
    [english, english],
    { ...english },
    [{ ...english, id: '7', name: 'Full' }],
    null,
  );
  // The two entries are alike but for their position, which keeps the ids distinct. The playing
  // track is passed as a copy, so it has to be found by content, and the first match wins.
  expect(tracks.audio.map(({ id, title }) => [id, title])).toEqual([
    ['ix:0:en:English', null],
    ['ix:1:en:English', null],
  ]);
  expect(tracks).toMatchObject({
    audioId: 'ix:0:en:English',
    subtitleId: null,
    subtitles: [{ id: 'id:7', title: 'Full' }],
  });
  expect(sameEmbeddedTracks(tracks, structuredClone(tracks))).toBe(true);
  expect(sameEmbeddedTracks(tracks, { ...tracks, subtitles: [track('id:7', 'en')] })).toBe(false);
  expect(
    [tracks, { ...tracks, subtitles: [] }, { ...NO_EMBEDDED_TRACKS, audio: [track('a', null)] }, null].map(
      hasTrackChoice,
    ),
  ).toEqual([true, true, false, false]);
});

test('headers that would smuggle in others are dropped, and none leaves its origin', () => {
  const headers = { ' Referer ': 'x', 'a:b': '1', bad: 'x\nHost: y', empty: '', 'user-agent': 'mine' };
  // The 'user-agent' among the headers wins over userAgent in spite of its lower case, and '
  // Referer ' comes out trimmed.
  expect(sourceHeaders({ headers, userAgent: 'other' })).toEqual({ Referer: 'x', 'user-agent': 'mine' });
  expect(sourceHeaders({ userAgent: 'VLC\r\nX: 1' })).toEqual({});
  const sent = (url: string) => headersForRequest({ a: '1' }, 'https://tv.example/live/a.m3u8', url);
  // The relative address resolves to the playlist's own origin and keeps the header; another host,
  // or a base that can't be parsed, gets none.
  expect([
    sent('b.ts'),
    sent('https://cdn.example/b.ts'),
    headersForRequest({ a: '1' }, 'no address', 'b'),
  ]).toEqual([{ a: '1' }, {}, {}]);
});

test('a remembered pick finds its like: title before forced before codec', () => {
  const latin = track('1', 'spa', { title: 'Latino' });
  const castilian = track('2', 'es', { title: 'castellano ' });
  const pick = toPick(track('x', 'es-ES', { title: 'Castellano' }));
  // 'spa', 'es' and 'es-ES' share a base language. With case and outer spaces ignored, the title
  // gives castilian 4 + 2 + 1 = 7 against 3 for latin.
  expect(matchPick([latin, castilian], pick)).toBe(castilian);
  expect(matchPick([track('1', null)], toPick(track('x', null)))).toBeNull();
  expect(
    matchPick([track('1', 'und', { title: 'Main' })], toPick(track('x', null, { title: 'main' })))?.id,
  ).toBe('1');
});

const german = track('de', 'ger', { isDefault: true });
const forced = track('f', 'de', { isForced: true });
const full = track('s', 'en', { isDefault: true });
const playing: EmbeddedTracks = {
  audio: [track('en', 'en'), german],
  subtitles: [forced, full],
  audioId: 'en',
  subtitleId: null,
};
const prefs = (more: Partial<TrackPrefs>): TrackPrefs => ({ ...EMPTY_TRACK_PREFS, ...more });

// The audio playing at first is 'en'. Turning to German makes 'f' the fitting forced subtitle,
// even with subtitles off in general, while 'off' for the title itself keeps it hidden. The absent
// 'fr' finds nothing, which equals the current null, so no change is returned.
test.each([
  ['a file as it comes', prefs({}), { subtitleId: 's' }],
  [
    'German heard, no subtitles',
    prefs({ audioLanguage: 'de', subtitleLanguage: 'off' }),
    { audioId: 'de', subtitleId: 'f' },
  ],
  ['a subtitle language that is not there', prefs({ subtitleLanguage: 'fr' }), {}],
  [
    'subtitles off for this title',
    prefs({ audioLanguage: 'de', titles: { k: { at: 1, subtitle: 'off' } } }),
    { audioId: 'de' },
  ],
])('%s', (_, given, choice) => expect(chooseTracks(playing, given, 'k')).toEqual(choice));

test('picks teach the languages, and only so many titles are kept', () => {
  let learned = rememberChoice(EMPTY_TRACK_PREFS, 'p|film:0', 'audio', german, 0);
  learned = rememberChoice(learned, 'p|film:0', 'subtitle', forced, 1);
  expect(learned).toMatchObject({ audioLanguage: 'de', subtitleLanguage: null });
  expect(rememberChoice(learned, 'p|film:0', 'subtitle', null, 2).subtitleLanguage).toBe('off');
  // The first title was last picked at 1 and these run from 2 to 401, so the 401st title pushes it
  // out.
  for (let i = 1; i <= 400; i++) learned = rememberChoice(learned, `q|film:${i}`, 'subtitle', full, i + 1);
  expect(Object.keys(learned.titles)).toHaveLength(400);
  expect(learned.titles['p|film:0']).toBeUndefined();
  expect(withoutProvider(learned, 'p')).toBe(learned);
  expect(withoutProvider(learned, 'q').titles).toEqual({});
  expect(migrateTrackPrefs(JSON.parse(JSON.stringify(learned)))).toEqual(learned);
  // A number is no language, an entry that is no object is dropped, and a title of 200 characters
  // is one too long and becomes null.
  expect(
    migrateTrackPrefs({
      version: 1,
      subtitleLanguage: 5,
      titles: { a: 1, b: { audio: { title: 'x'.repeat(200) } } },
    }),
  ).toEqual(
    prefs({ titles: { b: { at: 0, audio: { title: null, language: null, codec: null, forced: false } } } }),
  );
});

test('server streams and player tracks pair only where both counted as many', () => {
  const options = [1, 2].map((index) => ({ index, label: '', language: null, isDefault: false }));
  // With no labels or languages to go by, 'en' in first place gives index 1, and index 2 gives the
  // second track, 'de'.
  expect([playingAudioIndex(options, playing), engineAudioId(options, playing, 2)]).toEqual([1, 'de']);
  const three = [...options, { index: 9, label: '', language: null, isDefault: false }];
  expect([playingAudioIndex(three, playing), engineAudioId(three, playing, 2)]).toEqual([null, null]);
});

test('another track of the same language spares a conversion', () => {
  const stream = (
    Index: number,
    Codec: string,
    Channels?: number,
    more: Partial<MediaStream> = {},
  ): MediaStream => ({
    Type: 'Audio',
    Index,
    Codec,
    Channels,
    Language: 'eng',
    ...more,
  });
  const MediaStreams = [
    stream(1, 'truehd', 8),
    stream(2, 'aac', 2),
    stream(3, 'AC3', 6),
    stream(4, 'ac3', 6, { Title: 'Director Commentary' }),
    stream(5, 'ac3', 6, { Language: 'ger' }),
  ];
  const instead = (reasons: string[], more = {}) =>
    playableAudioInstead({ MediaStreams, ...more }, reasons, { codecs: ['aac', 'ac3'], maxChannels: 6 });
  // Stream 1 has an unlisted codec and 8 channels. Stream 3 is expected over the stereo stream 2,
  // although its codec is in capitals.
  expect(instead(['AudioCodecNotSupported'])).toBe(3);
  // Another audio track would not cure the container, so none is offered.
  expect(instead(['AudioCodecNotSupported', 'ContainerNotSupported'])).toBeNull();
  expect(instead(['AudioCodecNotSupported'], { SupportsDirectPlay: true })).toBeNull();
});
