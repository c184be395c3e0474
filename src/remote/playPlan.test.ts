import type { BaseItemDto, BaseItemKind } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test } from 'vitest';
import type { PlayOrder } from './messages';
import { playPlan } from './playPlan';

const items = (Type: BaseItemKind, ...ids: string[]): BaseItemDto[] => ids.map((Id) => ({ Id, Type }));
const songs = items('Audio', 'a', 'b', 'c');
const episodes = items('Episode', 'e', 'f', 'g');
const order = (command: PlayOrder['command'], start: string): PlayOrder => ({
  kind: 'play',
  command,
  itemIds: [start],
  startIndex: 0,
  startPositionTicks: 50,
});

test.each<[string, PlayOrder, BaseItemDto[], 'audio' | 'video' | null, object]>([
  ['nothing that the server knows', order('PlayNow', 'a'), [], null, { kind: 'none' }],
  ['no photo', order('PlayNow', 'p'), items('Photo', 'p'), 'audio', { kind: 'none' }],
  [
    'songs from the second on',
    order('PlayNow', 'B'),
    songs,
    'video',
    { kind: 'audio', item: songs[1], list: songs, index: 1, shuffle: false, startPositionTicks: 50 },
  ],
  [
    'an album with a song beside it',
    order('PlayShuffle', 'x'),
    [...items('MusicAlbum', 'x'), ...songs],
    null,
    { kind: 'audio', list: null, index: 0, shuffle: true },
  ],
  [
    'episodes from the second on',
    order('PlayNow', 'f'),
    episodes,
    'audio',
    { kind: 'video', item: episodes[1], queue: [episodes[2]], startPositionTicks: 50 },
  ],
  ['a first one that is gone', order('PlayNow', 'z'), episodes, null, { kind: 'video', item: episodes[0] }],
  ['a mix', order('PlayInstantMix', 'b'), songs, 'video', { kind: 'mix', item: songs[1] }],
  [
    'songs behind those that play',
    order('PlayNext', 'a'),
    [...songs, ...episodes],
    'audio',
    { kind: 'queue', how: 'next', items: songs },
  ],
  ['songs behind a film', order('PlayNext', 'a'), songs, 'video', { kind: 'refuse' }],
  ['a film behind songs', order('PlayLast', 'e'), episodes, 'audio', { kind: 'refuse' }],
  [
    'a film behind nothing',
    order('PlayLast', 'e'),
    episodes,
    null,
    { kind: 'video', item: episodes[0], startPositionTicks: 0 },
  ],
])('plays %s', (_, given, found, playing, plan) => {
  expect(playPlan(given, found, playing)).toMatchObject(plan);
});
