// @vitest-environment node
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { type Device, openDevice } from '../../../tests/unit/device';
import { type Sandbox, startSandbox } from '../../start';

const SECOND = 10_000_000;
let server: Sandbox;
let ana: Device;
let ben: Device;
let films: string[];
let group: string;
/** The entries of the group's list; the second is the current one. */
let entries: string[];

const state = async () => (await ana.get(`/SyncPlay/${group}`)).json.State;
const ready = (who: Device, PositionTicks = 0) =>
  who.post('/SyncPlay/Ready', { When: new Date(), PositionTicks, PlaylistItemId: entries[1] });

beforeAll(async () => {
  server = await startSandbox();
  ana = await openDevice(server.url, 'admin');
  ben = await openDevice(server.url, 'family');
  const found = await ana.get('/Items?recursive=true&includeItemTypes=Movie&limit=3');
  films = found.json.Items.map((film: { Id: string }) => film.Id);
});
afterAll(() => server.close());

beforeEach(async () => {
  group = (await ana.post('/SyncPlay/New', { GroupName: 'Film night' })).json.GroupId;
  await ben.post('/SyncPlay/Join', { GroupId: group });
  await ana.post('/SyncPlay/SetNewQueue', { PlayingQueue: films, PlayingItemPosition: 1 });
  const queue = (await ben.heard()).at(-1)?.Data.Data as
    | { Playlist: { PlaylistItemId: string }[] }
    | undefined;
  entries = (queue?.Playlist ?? []).map((entry) => entry.PlaylistItemId);
});

describe('what a request does to a group, and who hears of it', () => {
  const before: Record<string, () => Promise<unknown>> = {
    'about to play': async () => {},
    'about to pause': () => ana.post('/SyncPlay/Pause'),
    playing: async () => [await ready(ana), await ready(ben)],
    paused: async () => [await ready(ana), await ready(ben), await ana.post('/SyncPlay/Pause')],
    idle: () => ana.post('/SyncPlay/Stop'),
  };
  const bodies: Record<string, () => object> = {
    Seek: () => ({ PositionTicks: 60 * SECOND }),
    Ready: () => ({ When: new Date(), PlaylistItemId: entries[1] }),
    Buffering: () => ({ When: new Date(), PlaylistItemId: entries[1] }),
    NextItem: () => ({ PlaylistItemId: entries[1] }),
    // Not the current one any more.
    PreviousItem: () => ({ PlaylistItemId: entries[2] }),
    // Can't be played.
    SetNewQueue: () => ({ PlayingQueue: [] }),
    RemoveFromPlaylist: () => ({ ClearPlaylist: true, ClearPlayingItem: true }),
  };

  it.each([
    ['Unpause', 'idle', 'Waiting', 'PlayQueue NewPlaylist', 'PlayQueue NewPlaylist'],
    ['Unpause', 'about to play', 'Playing', 'Unpause, Playing Unpause', 'Unpause, Playing Unpause'],
    ['Unpause', 'about to pause', 'Waiting', 'Waiting Unpause', 'Waiting Unpause'],
    ['Unpause', 'playing', 'Playing', 'Unpause', ''],
    ['Pause', 'idle', 'Idle', 'Stop', ''],
    ['Pause', 'about to play', 'Waiting', 'Waiting Pause', 'Waiting Pause'],
    ['Pause', 'playing', 'Paused', 'Pause, Paused Pause', 'Pause, Paused Pause'],
    ['Stop', 'paused', 'Idle', 'Stop', 'Stop'],
    ['Seek', 'paused', 'Waiting', 'Seek, Waiting Seek', 'Seek, Waiting Seek'],
    ['Buffering', 'about to play', 'Waiting', 'Waiting Buffer', 'Waiting Buffer'],
    ['Buffering', 'paused', 'Waiting', 'Pause, Waiting Buffer', 'Waiting Buffer'],
    ['Buffering', 'playing', 'Waiting', 'Waiting Buffer', 'Pause, Waiting Buffer'],
    ['Ready', 'about to play', 'Waiting', 'Pause', ''],
    ['Ready', 'about to pause', 'Waiting', '', ''],
    ['Ready', 'paused', 'Paused', 'Pause', ''],
    ['NextItem', 'paused', 'Waiting', 'PlayQueue NextItem', 'PlayQueue NextItem'],
    ['PreviousItem', 'playing', 'Waiting', '', ''],
    ['SetNewQueue', 'playing', 'Playing', '', ''],
    ['SetNewQueue', 'about to play', 'Idle', '', ''],
    ['RemoveFromPlaylist', 'idle', 'Idle', 'PlayQueue RemoveItems, Stop', 'PlayQueue RemoveItems'],
    ['RemoveFromPlaylist', 'playing', 'Idle', 'PlayQueue RemoveItems, Stop', 'PlayQueue RemoveItems, Stop'],
  ])('%s, %s: %s', async (request, was, becomes, sender, other) => {
    await before[was]?.();
    await ana.heard();
    await ben.heard();
    expect((await ana.post(`/SyncPlay/${request}`, bodies[request]?.())).status).toBe(204);
    expect([await state(), await ana.told(), await ben.told()]).toEqual([becomes, sender, other]);
  });
});

it('three watch together', async () => {
  const lea = await openDevice(server.url, 'guest', '');
  const command = async (who: Device) => {
    const data = (await who.heard()).find((message) => message.MessageType === 'SyncPlayCommand')?.Data;
    const { When, EmittedAt, PositionTicks } = data as Record<string, string>;
    return { in: Date.parse(When ?? '') - Date.parse(EmittedAt ?? ''), at: Number(PositionTicks) };
  };

  // Play begins as soon as the slowest line allows.
  await ana.post('/SyncPlay/Ping', { Ping: 40 });
  await ben.post('/SyncPlay/Ping', { Ping: 90 });
  await ready(ana);
  await ready(ben);
  expect(await command(ben)).toEqual({ in: 180, at: 0 });

  // Whoever comes later is waited for.
  await ana.post('/sandbox/clock', { advanceMs: 60_000 });
  await lea.post('/SyncPlay/Join', { GroupId: group });
  expect(await lea.told()).toBe('GroupJoined, PlayQueue NewPlaylist');
  const { at } = await command(ben);
  expect(at / SECOND).toBeCloseTo(60, 0);
  await ready(lea, at);
  expect(await state()).toBe('Playing');

  // She may not see audiobooks, so nobody gets one, and nobody is told.
  const books = await ana.get('/Items?recursive=true&includeItemTypes=AudioBook&limit=1');
  await ana.heard();
  await ana.post('/SyncPlay/SetNewQueue', { PlayingQueue: [books.json.Items[0].Id] });
  expect([await ana.told(), await state()]).toEqual(['', 'Playing']);

  // Who loses the line is out, and the others go on.
  await lea.post('/SyncPlay/Buffering', { PlaylistItemId: entries[1] });
  await ben.heard();
  await lea.close();
  expect(await ben.told()).toBe('Unpause, Playing Unpause, UserLeft');
  await lea.open();
  expect((await lea.post('/SyncPlay/Pause')).status).toBe(403);
  await lea.post('/SyncPlay/Ping', { Ping: 40 });
  expect(await lea.told()).toMatch(/NotInGroup$/);
});
