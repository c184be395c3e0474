import { expect, test } from 'vitest';
import {
  commandEffect,
  groupCount,
  groupView,
  queueTarget,
  withUserJoined,
  withUserLeft,
} from './serverGroups';

const When = '2026-03-01T18:00:01.2400000Z';

test('commands move the timeline', () => {
  const told = (Command: string, more = {}) =>
    commandEffect({ Command, When, PositionTicks: 600e7, ...more });
  const hostTime = Date.UTC(2026, 2, 1, 18, 0, 1, 240);
  expect(told('Seek', { PlaylistItemId: 'p' })).toEqual({
    kind: 'anchor',
    anchor: { playing: false, rate: 1, hostTime, position: 600 },
    reportReady: true,
    track: 'p',
  });
  expect(told('Unpause')).toMatchObject({ anchor: { playing: true }, reportReady: false });
  expect(
    [told('Stop', { When: null }), told('Unpause', { When: 'soon' }), told('Hug')].map(({ kind }) => kind),
  ).toEqual(['stop', 'ignore', 'ignore']);
});

test('a list without its broken entries, and none without the one that plays', () => {
  const entry = (id: string) => ({ ItemId: id, PlaylistItemId: `p${id}` });
  const update = {
    Playlist: [{ ItemId: 'x' }, entry('a'), entry('b')],
    PlayingItemIndex: 2,
    StartPositionTicks: 5e7,
  };
  const target = queueTarget(update);
  expect(target).toMatchObject({
    itemId: 'b',
    startSeconds: 5,
    entryIndex: 1,
    shuffle: false,
    repeat: 'off',
  });
  expect([
    queueTarget({ ...update, PlayingItemIndex: 3 }),
    queueTarget({ ...update, PlayingItemIndex: 0 }),
  ]).toEqual([null, null]);
});

test('who left is not known until the server is asked', () => {
  const group = groupView({ GroupId: 'g', GroupName: '', Participants: ['Ana'] });
  if (!group) throw new Error('no group');
  expect(group).toMatchObject({ name: 'Group', state: 'Idle' });
  expect(groupCount(withUserJoined(group, 'Ben'))).toBe(2);
  expect(withUserJoined(group, 'Ana')).toBe(group);
  expect(groupCount(withUserLeft(group))).toBeNull();
  expect(groupView({ GroupName: 'Nobody' })).toBeNull();
});
