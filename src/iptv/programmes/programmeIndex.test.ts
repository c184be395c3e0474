import { expect, test } from 'vitest';
import { foldText } from '../fold';
import { needsIndexRefresh } from './job';
import { migrateProgrammeIndex, ProgrammeIndexBuilder, sliceIndex } from './programmeIndex';
import { channelsByGuideId, PROGRAMME_SEARCH_LIMIT, programmePlayList, searchProgrammes } from './search';

const HOUR = 3_600_000;
const MINUTE = 60_000;

test.each([
  ['never built', null, true],
  ['built 23 hours ago, good for 25 more', { builtAt: -23, to: 25, failedAt: null }, false],
  ['built 25 hours ago', { builtAt: -25, to: 23, failedAt: null }, true],
  ['a short guide, 19 hours ago', { builtAt: -19, to: -7, failedAt: null }, false],
  ['a short guide, 20 hours ago', { builtAt: -20, to: -8, failedAt: null }, true],
  ['failed 11 hours ago', { builtAt: null, to: null, failedAt: -11 }, false],
  ['failed 12 hours ago', { builtAt: null, to: null, failedAt: -12 }, true],
  ['a clock that was set back', { builtAt: 5, to: 50, failedAt: 5 }, true],
])('an index is due: %s', (_, hours, due) => {
  const now = 1e12;
  const at = (value: number | null) => (value === null ? null : now + value * HOUR);
  const ledger = hours && { builtAt: at(hours.builtAt), to: at(hours.to), failedAt: at(hours.failedAt) };
  expect(needsIndexRefresh(ledger, now)).toBe(due);
});

test('two days of programmes go into minutes and titles, and come back as they were', () => {
  const builder = new ProgrammeIndexBuilder('p', 0, 48 * HOUR);
  builder.add('a', 60 * MINUTE, 90 * MINUTE, 'News');
  builder.add('a', 60 * MINUTE + 20_000, 95 * MINUTE, 'Same minute');
  builder.add('a', -10 * MINUTE, 60 * MINUTE, 'Film');
  builder.add('a', 60 * MINUTE, 99 * MINUTE, 'News');
  builder.add('constructor', 0, 200 * MINUTE, 'News');
  const index = migrateProgrammeIndex(JSON.parse(JSON.stringify(builder.build(5))));
  expect(index).toMatchObject({
    to: 200 * MINUTE,
    titles: ['News', 'Film'],
    channels: { a: [-10, 60, 1, 60, 90, 0], constructor: [0, 200, 0] },
  });
  if (!index) return;
  const slice = sliceIndex(index, 60 * MINUTE, 80 * MINUTE);
  expect(slice.map(({ guideId, start }) => [guideId, start / MINUTE])).toEqual([
    ['a', 60],
    ['constructor', 0],
  ]);
  for (const flat of [
    [0, 1],
    [0, 1, 2],
    [0, '1', 0],
    [0, 1, 0.5],
  ])
    expect(migrateProgrammeIndex({ ...index, channels: { a: flat } })).toBeNull();
});

test('a search finds what is on now or within the hour, on the user’s own channels', async () => {
  const now = 10 * HOUR;
  const programme = (guideId: string, title: string, from: number, to: number) => ({
    guideId,
    title,
    folded: ` ${foldText(title)} `,
    start: now + from * MINUTE,
    stop: now + to * MINUTE,
  });
  const channel = (id: string, epgId?: string) => ({ id, name: id, group: '', epgId });
  const source = {
    providerId: 'p',
    programmes: [
      programme('a', 'Night Train', 60, 90),
      programme('a', 'Train at Night', -30, 0),
      programme('b', 'The NIGHT-trainers', -5, 5),
      programme('a', 'Night Train II', 61, 90),
      programme('nobody', 'Night Train', 0, 5),
    ],
    channels: await channelsByGuideId(
      [channel('1', 'a'), channel('2', 'a'), channel('B ')],
      { b: 'b' },
      async () => {},
    ),
  };
  const hits = searchProgrammes([source, { ...source, providerId: 'q' }], 'train night', now);
  expect(hits.map(({ providerId, title, onNow }) => [providerId, title, onNow])).toEqual([
    ['p', 'The NIGHT-trainers', true],
    ['q', 'The NIGHT-trainers', true],
    ['p', 'Night Train', false],
    ['q', 'Night Train', false],
  ]);
  expect(programmePlayList([...hits, ...hits]).map(({ key }) => key)).toEqual(['p|B ', 'q|B ', 'p|1', 'q|1']);
  expect(searchProgrammes([source], ' n ', now)).toEqual([]);
  const many = Array.from({ length: 60 }, (_, at) => programme('a', 'Train', -at - 1, 5));
  expect(searchProgrammes([{ ...source, programmes: many }], 'train', now)).toHaveLength(
    PROGRAMME_SEARCH_LIMIT,
  );
});
