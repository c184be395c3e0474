import { beforeEach, expect, test, vi } from 'vitest';
import { useOnlineStore } from '@/net/reachability';
import { outboxPosition, outboxSize, outboxStore } from '@/outbox/outbox';
import {
  outboxOnly,
  type PlaySnapshot,
  ProgressReporter,
  type ReportTransport,
  reportAccount,
  toServerReport,
  withOutbox,
} from './reports';

const fields = {
  itemId: 'film',
  mediaSourceId: 'source',
  playSessionId: null,
  playMethod: 'DirectPlay' as const,
  canSeek: true,
};
const snapshot: PlaySnapshot = { positionTicks: 12.5, isPaused: false, playbackRate: 1 };

beforeEach(() => useOnlineStore.setState({ reachable: true }));

test('reports go out one after another, each as the player stood when it was made', async () => {
  const told: string[] = [];
  let answer = () => {};
  const answered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const transport: ReportTransport = {
    start: () => answered,
    progress: async (report, event) => {
      told.push(`${event} ${report.positionTicks}`);
      throw new Error('lost');
    },
    stopped: async (report) => void told.push(`stop ${report.positionTicks}`),
  };
  let position = 1;
  const timer = { start: vi.fn(() => 7), stop: vi.fn() };
  const lost = vi.fn();
  const reporter = new ProgressReporter(
    transport,
    () => ({ ...snapshot, positionTicks: position }),
    timer,
    10,
    lost,
  );
  await reporter.stop();
  reporter.start(fields);
  reporter.start(fields);
  reporter.tick('Seek');
  position = 2;
  reporter.tick('Pause');
  const stopped = reporter.stop({ positionTicks: -3.7 });
  reporter.tick('Seek');
  expect(told).toEqual([]);
  answer();
  await stopped;
  expect(told).toEqual(['Seek 1', 'Pause 2', 'stop 0']);
  expect(lost).toHaveBeenCalledTimes(2);
  expect(timer.start).toHaveBeenCalledTimes(1);
  expect(timer.stop).toHaveBeenCalledWith(7);
});

test('a server that was slow hears the newest of the positions that waited', async () => {
  const told: string[] = [];
  let answer = () => {};
  const transport: ReportTransport = {
    start: () => new Promise<void>((resolve) => (answer = resolve)),
    progress: async (report, event) => void told.push(`${event} ${report.positionTicks}`),
    stopped: async (report) => void told.push(`stop ${report.positionTicks}`),
  };
  let position = 0;
  const reporter = new ProgressReporter(transport, () => ({ ...snapshot, positionTicks: ++position }));
  reporter.start(fields);
  await Promise.resolve();
  for (const event of ['TimeUpdate', 'Pause', 'TimeUpdate', 'Seek', 'Seek'] as const) reporter.tick(event);
  answer();
  await reporter.stop();
  expect(told).toEqual(['Pause 3', 'Seek 6', 'stop 7']);
});

test('the body for the server', () => {
  const body = toServerReport({ ...fields, ...snapshot, volumeLevel: 37.6, queue: Array(150).fill('x') });
  expect(body).toMatchObject({ SubtitleStreamIndex: -1, VolumeLevel: 38, PlaySessionId: null });
  expect(body.NowPlayingQueue).toHaveLength(100);
  expect(JSON.parse(JSON.stringify(toServerReport({ ...fields, ...snapshot, queue: [] })))).toEqual({
    ItemId: 'film',
    MediaSourceId: 'source',
    PlaySessionId: null,
    PlayMethod: 'DirectPlay',
    CanSeek: true,
    PositionTicks: 12.5,
    IsPaused: false,
    PlaybackRate: 1,
    SubtitleStreamIndex: -1,
  });
});

test('what the server does not hear waits on the device until it does', async () => {
  const told: string[] = [];
  const answers = {
    start: async () => void told.push('start'),
    progress: vi.fn(async () => void told.push('progress')),
    stopped: async () => void told.push('stop'),
    userData: async () => ({}),
    withdraw: async () => {},
  };
  const hasPlayed = ({ positionTicks }: { positionTicks: number }) => positionTicks > 0;
  const transport = withOutbox(answers, { serverId: 's', userId: 'u', runTimeTicks: 1000 }, hasPlayed);
  const report = { ...fields, ...snapshot, positionTicks: 300, at: 5000 };
  const waiting = () => outboxPosition('s', 'u', 'film');

  useOnlineStore.setState({ reachable: false });
  await transport.start(report);
  await transport.progress({ ...report, positionTicks: 0 }, 'TimeUpdate');
  expect(outboxSize()).toBe(0);
  await transport.progress(report, 'TimeUpdate');
  expect(told).toEqual([]);
  expect(waiting()).toBe(300);

  useOnlineStore.setState({ reachable: true });
  answers.progress.mockRejectedValueOnce(new Error('500'));
  await expect(transport.progress({ ...report, positionTicks: 400 }, 'Seek')).rejects.toThrow('500');
  expect(waiting()).toBe(400);
  // However late it failed: a mark that the user set meanwhile is newer.
  expect(outboxStore.read()).toMatchObject([{ at: 5000 }]);
  await transport.stopped(report);
  expect(waiting()).toBeNull();
  expect(told).toEqual(['start', 'stop']);
});

test.each([
  ['Movie', 950, { played: true, positionTicks: 0 }],
  ['Movie', 300, { played: false, positionTicks: 300 }],
  // The server keeps no place in a song, and that of a book until shortly before its end.
  ['Audio', 300, { played: true, positionTicks: 0 }],
  ['AudioBook', 950, { played: false, positionTicks: 950 }],
] as const)('a %s that is left at %i of 1000 without a server', async (Type, positionTicks, kept) => {
  outboxStore.write([]);
  const account = reportAccount({ serverId: 's', userId: 'u' }, { Type, RunTimeTicks: 1000 });
  await outboxOnly(account).stopped({ ...fields, ...snapshot, positionTicks, at: 5000 });
  expect(outboxStore.read()).toMatchObject([kept]);
});
