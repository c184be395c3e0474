import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test } from 'vitest';
import { playNow, setRepeat } from './queue';
import { pickRadio, radioPluginSeeds, radioSeeds, radioWanted, rememberPlayed } from './radio';

const song = (Id: string): BaseItemDto & { Id: string } => ({ Id, Type: 'Audio' });
const queue = (names: string, at: number) => playNow([...names].map(song), at);
const music = { enabled: true, longForm: false, together: false };

test('more songs are wanted when two are left, and only for music of one listener', () => {
  expect(
    [queue('abcd', 1), queue('abcd', 0), setRepeat(queue('a', 0), 'all'), queue('', 0)].map((it) =>
      radioWanted(it, music),
    ),
  ).toEqual([true, false, false, false]);
  for (const change of [{ enabled: false }, { longForm: true }, { together: true }])
    expect(radioWanted(queue('a', 0), { ...music, ...change })).toBe(false);
});

test('it begins with the last song, and takes none that was heard', () => {
  const list = playNow(
    [song('a'), { ...song('b'), AlbumArtists: [{ Name: 'x' }, { Id: 'artist' }] }, song('☁'), song('a')],
    0,
  );
  const usable = ({ Id }: BaseItemDto) => Id !== '☁';
  expect(radioSeeds(list, usable).map(({ Id }) => Id)).toEqual(['a']);
  expect(radioSeeds(queue('ab', 0), usable).map(({ Id }) => Id)).toEqual(['b', 'a']);
  const byArtist = playNow(
    list.entries.slice(0, 2).map(({ item }) => item),
    1,
  );
  expect(radioSeeds(byArtist, usable)).toEqual([
    byArtist.entries[1]?.item,
    { Id: 'artist', Type: 'MusicArtist' },
  ]);
  expect(radioPluginSeeds(list)).toEqual(['a', '☁', 'b']);
  const answer = [
    song('a'),
    song('x'),
    { Id: 'film', Type: 'Movie' as const },
    song('x'),
    song('old'),
    song('y'),
    song('z'),
  ];
  expect(pickRadio(answer, list, ['old'], 2).map(({ Id }) => Id)).toEqual(['x', 'y']);
  expect(rememberPlayed(['a', 'b'], 'b')).toEqual(['b', 'a']);
});
