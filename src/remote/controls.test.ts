import type { SessionInfoDto } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test } from 'vitest';
import { progressAt, remoteCommands, seekTarget, seekToFraction, volumeStep } from './controls';

const SECOND = 10_000_000;
const playing: SessionInfoDto = {
  SupportsRemoteControl: true,
  SupportedCommands: ['SetVolume', 'Mute', 'SetAudioStreamIndex'],
  NowPlayingItem: { RunTimeTicks: 100 * SECOND },
  NowPlayingQueue: [{ Id: 'a' }, { Id: 'b' }],
  PlayState: { CanSeek: true, PositionTicks: 98 * SECOND },
};
const shown = (session: SessionInfoDto) =>
  Object.entries(remoteCommands(session))
    .flatMap(([name, allowed]) => (allowed ? name : []))
    .join(' ');

test.each<[string, SessionInfoDto, string]>([
  ['all that it knows', {}, 'playPause seek skip stop audio volume mute'],
  ['no seeking without a length', { NowPlayingItem: {} }, 'playPause skip stop audio volume mute'],
  ['no next in a queue of one', { NowPlayingQueue: [{}] }, 'playPause seek stop audio volume mute'],
  ['only the volume while nothing plays', { NowPlayingItem: undefined }, 'volume mute'],
  ['nothing where it may not be told', { SupportsMediaControl: false }, ''],
])('a player shows %s', (_, change, commands) => {
  expect(shown({ ...playing, ...change })).toBe(commands);
});

test('the position runs on while it plays, up to the end', () => {
  const at = (ms: number, change: SessionInfoDto = {}) => progressAt({ ...playing, ...change }, 1000, ms);
  expect(at(2500)).toEqual({ positionTicks: 99.5 * SECOND, runtimeTicks: 100 * SECOND, fraction: 0.995 });
  expect(at(9000).fraction).toBe(1);
  expect(at(500).fraction).toBe(0.98);
  expect(at(9000, { PlayState: { IsPaused: true, PositionTicks: SECOND } }).positionTicks).toBe(SECOND);
  expect(at(5000, { NowPlayingItem: {} })).toMatchObject({ positionTicks: 102 * SECOND, fraction: null });
});

test('no step leads out of the film or off the scale', () => {
  expect(seekTarget(12 * SECOND, -30, 100 * SECOND)).toBe(0);
  expect(seekTarget(90 * SECOND, 30, 100 * SECOND)).toBe(100 * SECOND);
  expect(seekTarget(90 * SECOND, 30, 0)).toBe(120 * SECOND);
  expect([seekToFraction(0.25, 100), seekToFraction(7, 100), seekToFraction(-1, 100)]).toEqual([25, 100, 0]);
  expect([volumeStep(undefined, -10), volumeStep(95, 10), volumeStep(3, -10)]).toEqual([40, 100, 0]);
});
