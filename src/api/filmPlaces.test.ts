import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test } from 'vitest';
import { fileLeft, filmLeftAt } from './filmPlaces';

/** Each of 1000 seconds: where it was left, on which day, and whether it counts as played. */
type Left = [seconds: number, day?: number, played?: boolean];
const filesOf = (...left: Left[]): BaseItemDto[] =>
  left.map(([seconds, day, Played = false], at) => ({
    Id: `file${at}`,
    PartCount: at === 0 ? left.length : undefined,
    RunTimeTicks: 1000e7,
    UserData: {
      Key: '',
      ItemId: '',
      PlaybackPositionTicks: seconds * 1e7,
      Played,
      LastPlayedDate: day ? `2027-01-0${day}T20:00:00Z` : undefined,
    },
  }));
/** The film's own place while it is in a later file. */
const LATER = (filmLeftAt({ files: filesOf([0], [0]), at: 1 }, 500e7)?.positionTicks ?? 0) / 1e7;

test.each<[string, number, Left[]]>([
  ['in the first file, long after the others', 0, [[300, 3], [500, 1], [0]]],
  ['at the end of the first, before the second began', 0, [[990, 3], [500, 1], [0]]],
  ['in the second, by an app that was closed without a word', 1, [[990, 2], [500, 3], [0]]],
  ['in the second', 1, [[LATER, 3], [500, 3], [0]]],
  [
    'in the first minute of the second, with an old place in the third',
    1,
    [
      [LATER, 3],
      [0, 3],
      [500, 1],
    ],
  ],
  ['at the end of the second', 2, [[LATER, 3], [0, 3, true], [0]]],
  ['in the third, as saved on the device', 2, [[LATER], [0], [500]]],
  [
    'over',
    0,
    [
      [0, 3, true],
      [0, 1, true],
      [0, 2, true],
    ],
  ],
])('a film left %s goes on there', (_, at, left) => {
  expect(fileLeft(filesOf(...left))).toBe(at);
});
