import type { SessionInfoDto, TaskInfo, TaskTriggerInfo } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test } from 'vitest';
import { formatDiskSize, formatSince, formatUntil } from './formats';
import { refreshDelay } from './live';
import { entriesOf } from './sections/activity';
import { joinDevices } from './sections/devices';
import { powersOver, sessionPlayInfo } from './sessionRules';
import { groupTasks, nextRun, taskStatus } from './taskRules';

const SECOND = 1000;
const HOUR = 3600 * SECOND;
const TICKS = 10_000;
/** A Monday, four in the morning. */
const now = new Date(2031, 2, 3, 4).getTime();
const at = (time: number) => new Date(time).toISOString();

test.each<[string, TaskTriggerInfo, number | null, number | null]>([
  [
    'a day after it ended, on the old grid',
    { Type: 'IntervalTrigger', IntervalTicks: 24 * HOUR * TICKS },
    -36 * HOUR,
    12 * HOUR,
  ],
  ['from now on', { Type: 'IntervalTrigger', IntervalTicks: HOUR * TICKS }, null, HOUR],
  ['tomorrow', { Type: 'DailyTrigger', TimeOfDayTicks: 3 * HOUR * TICKS }, null, 23 * HOUR],
  [
    'next Monday',
    { Type: 'WeeklyTrigger', DayOfWeek: 'Monday', TimeOfDayTicks: 3 * HOUR * TICKS },
    null,
    (7 * 24 - 1) * HOUR,
  ],
  ['with the server', { Type: 'StartupTrigger' }, null, null],
])('a task runs next %s', (_case, trigger, lastEnd, next) => {
  const LastExecutionResult = lastEnd === null ? undefined : { EndTimeUtc: at(now + lastEnd) };
  const date = nextRun({ Triggers: [trigger], LastExecutionResult }, now);
  expect(date && date.getTime() - now).toBe(next);
});

test('tasks say how they are, in groups by the alphabet', () => {
  expect(taskStatus({ State: 'Running', CurrentProgressPercentage: 42.6 }).label).toBe('Running · 43 %');
  expect(taskStatus({ State: 'Idle' }).label).toBe('Not run yet');
  const tasks: TaskInfo[] = [
    { Name: 'b', Category: 'Zoo' },
    { Name: 'c' },
    { Name: 'a', Category: 'Zoo' },
    { Name: 'd', Category: 'Zoo', IsHidden: true },
  ];
  const names = groupTasks(tasks).map(({ category, tasks: own }) => [category, own.map(({ Name }) => Name)]);
  expect(names).toEqual([
    ['Other', ['c']],
    ['Zoo', ['a', 'b']],
  ]);
});

test('times and sizes read as people say them', () => {
  const ago = [59, 61 * 60, 24 * 3600, 48 * 3600].map((s) => formatSince(at(now - s * SECOND), now));
  expect(ago).toEqual(['just now', '1 h ago', '1 day ago', '2 days ago']);
  expect(formatSince('never', now)).toBeNull();
  const ahead = [60, 90, 3570].map((s) => formatUntil(new Date(now + s * SECOND), now));
  expect(ahead).toEqual(['In less than a minute', 'In 2 min', 'In 1 h']);
  expect([0, 1.5e12, 2e13].map(formatDiskSize)).toEqual(['0 KB', '1.5 TB', '20 TB']);
});

test('a live list waits longer after each failure, and rests while nobody looks', () => {
  expect([0, 1, 3, 9].map((failures) => refreshDelay(true, 5000, failures))).toEqual([
    5000, 10_000, 40_000, 60_000,
  ]);
  expect(refreshDelay(false, 5000, 0)).toBe(false);
});

test.each<[string, SessionInfoDto, object]>([
  [
    'converts the sound only',
    {
      NowPlayingItem: { RunTimeTicks: 100 },
      PlayState: { PlayMethod: 'Transcode', PositionTicks: 150 },
      TranscodingInfo: {
        VideoCodec: 'h264',
        IsVideoDirect: true,
        AudioCodec: 'aac',
        HardwareAccelerationType: 'vaapi',
        TranscodeReasons: ['AudioCodecNotSupported', 'SomeNewReason' as 'AudioCodecNotSupported'],
      },
    },
    {
      method: 'Transcode',
      progress: 1,
      detail: 'Video H264 (direct) · Audio → AAC · HW vaapi',
      reasons: 'Audio codec not supported, Some New Reason',
    },
  ],
  [
    'plays the file itself',
    {
      NowPlayingItem: { MediaStreams: [{ BitRate: 7_900_000 }, { BitRate: 200_000 }] },
      PlayState: { PlayMethod: 'DirectPlay' },
    },
    { method: 'Direct Play', isTranscode: false, bitrate: '8.1 Mbps', progress: null },
  ],
  [
    'is idle, with the record of an old conversion',
    { TranscodingInfo: { VideoCodec: 'h264', IsVideoDirect: false } },
    { isTranscode: false, detail: null },
  ],
])('a session that %s', (_case, session, info) => {
  expect(sessionPlayInfo(session)).toMatchObject(info);
});

test.each<[string, SessionInfoDto, boolean, boolean]>([
  ['another app', { Client: 'Kodi', UserId: 'b2' }, true, true],
  ['his own TV', { Client: 'Quorvane', UserId: 'A-1' }, true, true],
  ["somebody's TV that obeys only its user", { Client: 'Quorvane', UserId: 'b2' }, false, false],
  ['a phone that obeys nobody', { Client: 'Kodi', SupportsMediaControl: false }, false, false],
  [
    'a deaf player whose conversion is known',
    { SupportsMediaControl: false, DeviceId: 'd', PlayState: { PlaySessionId: 'p' } as object },
    false,
    true,
  ],
])('can an administrator steer %s, and end its conversion', (_, player, command, stopTranscode) => {
  const session = { ...player, NowPlayingItem: {}, TranscodingInfo: { IsVideoDirect: false } };
  expect(powersOver(session, 'a1')).toEqual({ command, stopTranscode, message: true });
});

test('what the server lists twice stands there once', () => {
  const page = (...ids: number[]) => ({
    items: ids.map((Id) => ({ Id })),
    startIndex: 0,
    count: 2,
    total: 9,
  });
  expect(entriesOf([page(5, 4), page(4, 3)]).map(({ Id }) => Id)).toEqual([5, 4, 3]);
  const tv = { Id: 'tv', AppName: 'Quorvane' };
  const devices = joinDevices([
    { ...tv, LastUserName: 'kim', DateLastActivity: at(now - HOUR) },
    { Id: 'phone', LastUserName: 'ben', DateLastActivity: at(now - 2 * HOUR) },
    { ...tv, LastUserName: 'ben', DateLastActivity: at(now) },
  ]);
  expect(devices.map(({ Id, LastUserName }) => `${Id}: ${LastUserName}`)).toEqual([
    'tv: ben, kim',
    'phone: ben',
  ]);
});
