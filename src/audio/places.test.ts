import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test } from 'vitest';
import { isLongFormItem, isLongFormList } from './longForm';
import {
  audioResumeTicks,
  MAX_POSITIONS,
  PositionStore,
  placeInBook,
  positions,
  resumeSeconds,
} from './places';
import { artistLine, slimItem } from './slimItem';

const S = 1e7;
const songs = (...seconds: number[]): BaseItemDto[] =>
  seconds.map((it) => ({ Type: 'Audio', RunTimeTicks: it * S }));

test.each([
  [songs(240, 250, 230), null, false],
  [songs(1500, 1400, 1600), null, true],
  [songs(1199), null, false],
  [songs(1200), null, true],
  [songs(500, 800), null, true],
  [songs(500, 650), null, false],
  [songs(200), { Genres: ['Audio Books'] }, true],
  [[{ Type: 'AudioBook' }, ...songs(100)] as BaseItemDto[], null, true],
])('long recordings %#', (items, context, expected) => {
  expect(isLongFormList(items, context)).toBe(expected);
});

test('a place is worth keeping between the first seconds and the last', () => {
  const kept: Record<string, string> = {};
  const store = {
    getString: (key: string) => kept[key],
    set(key: string, text: string) {
      kept[key] = text;
    },
  };
  let user = 'den:anna';
  const places = new PositionStore(store, () => user);
  places.save('a', 5, 3600);
  expect(kept).toEqual({});
  places.save('a', 300, 3600, 1);
  // Another account of the same server has its own beginning.
  user = 'den:ben';
  expect(places.get('a')).toBeNull();
  user = 'den:anna';
  expect(new PositionStore(store, () => user).get('a')).toMatchObject({
    seconds: 300,
    duration: 3600,
    at: 1,
  });
  for (let i = 1; i <= MAX_POSITIONS; i++) places.save(`b${i}`, 300, 3600, i + 1);
  expect([places.all().size, places.get('a')]).toEqual([MAX_POSITIONS, null]);
  places.save('b9', 3580, 3600);
  expect(places.get('b9')).toBeNull();
  kept['audio.positions'] = '{"old":{"seconds":60,"duration":0,"at":1}}';
  expect(new PositionStore(store, () => user).get('old')?.seconds).toBe(60);
});

test.each([
  ['nothing was heard', [0, 0, 0], 0, 0],
  ['its second file was begun', [1, 2, 0], 1, 1],
  ['two files were heard out', [1, 2, 0], 2, 2],
  ['all was heard', [1, 3, 2], 3, 0],
])('where a book goes on when %s', (_, days, played, place) => {
  const files = days.map((day, at) => ({
    UserData: { Key: '', ItemId: '', Played: at < played, LastPlayedDate: `2027-01-1${day}` },
  }));
  expect(placeInBook(files)).toBe(place);
});

test('the furthest place counts, and only long recordings have one', () => {
  const entry = (seconds: number) => ({ seconds, duration: 3600, at: 0 });
  expect([
    resumeSeconds(entry(300), 420, 3600),
    resumeSeconds(entry(8), 0, 3600),
    resumeSeconds(entry(3580), 0, 3600),
  ]).toEqual([420, 0, 0]);
  const chapter: BaseItemDto = { Id: 'chapter', Type: 'AudioBook', RunTimeTicks: 2700 * S };
  positions.save('chapter', 600.5, 2700);
  expect(audioResumeTicks(chapter)).toBe(600.5 * S);
  expect(
    audioResumeTicks({
      Id: 'song',
      Type: 'Audio',
      RunTimeTicks: 180 * S,
      UserData: { PlaybackPositionTicks: 60 * S } as never,
    }),
  ).toBeNull();
  expect(isLongFormItem({ Type: 'Audio', Genres: ['History'] })).toBe(true);
});

test('a queue keeps a song small', () => {
  const slim = slimItem({
    Id: 'a',
    Genres: [...'12345678'],
    ImageTags: { Primary: 't', Logo: 'l' },
    ImageBlurHashes: { Primary: { t: 'hash', old: 'x' } },
    ProviderIds: { MusicBrainz: 'm', YouTube: 'y' },
    Overview: 'long',
    MediaSources: [
      {
        Id: 's',
        Path: '/x',
        MediaStreams: [
          { Type: 'EmbeddedImage' },
          { Type: 'Audio', Codec: 'flac', Title: 'x' },
          { Type: 'Lyric' },
        ],
      },
      { Id: 'other' },
    ],
  });
  expect(JSON.parse(JSON.stringify(slim))).toEqual({
    Id: 'a',
    HasLyrics: true,
    Genres: [...'12345'],
    ImageTags: { Primary: 't' },
    ImageBlurHashes: { Primary: { t: 'hash' } },
    ProviderIds: { YouTube: 'y' },
    MediaSources: [{ Id: 's', MediaStreams: [{ Type: 'Audio', Codec: 'flac' }] }],
  });
  expect([{ Artists: ['', 'A', 'B'] }, { AlbumArtist: 'C' }, {}].map(artistLine)).toEqual([
    'A, B',
    'C',
    null,
  ]);
});
