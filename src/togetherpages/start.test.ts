/*
 * Checks what a session starts with and which controller calls that leads to. The controllers and
 * the player are fakes, while the stores are the real ones, so a test sets what plays and then
 * reads the recorded calls and the state of the sheet. The fakes are installed once for all tests;
 * what they record and answer is reset before each.
 */
import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { beforeEach, expect, test, vi } from 'vitest';
import { setAudioState } from '@/audio/store';
import { initialPlayerState, type NowPlaying, setPlayerState } from '@/playback/store';
import { installTogether, type Nearby, type SyncPlay } from '@/together/controllers';
import { openTogetherSheet, togetherState } from '@/together/store';
import { startSession, targetFor } from './start';

/**
 * `vi.mock` is moved above the imports, so the mock must be created by `vi.hoisted` to exist when
 * the factory runs.
 */
const { playHere } = vi.hoisted(() => ({ playHere: vi.fn() }));
vi.mock('@/playback/player', () => ({ playHere }));

const film: BaseItemDto = { Id: 'vanta', Name: 'Vanta', Type: 'Movie' };
const album: BaseItemDto = { Id: 'departures', Name: 'Departures', Type: 'MusicAlbum' };
const song: BaseItemDto = { Id: 'oranges', Name: 'Eleven Oranges', Type: 'Audio' };

let calls: unknown[];
/**
 * What `openRoom` answers. It is read at the time of the call, so a test can change it after the
 * fakes are installed.
 */
let opens = true;
/**
 * Records the name and what was sent: an item by its name, anything else as JSON, and nothing when
 * the argument is missing. So `create(null)` gives 'create null', while `createForAudio()` gives
 * the bare name.
 */
const told = (name: string, answer?: () => unknown) => async (sent?: BaseItemDto) => {
  calls.push(sent === undefined ? name : `${name} ${sent?.Name ?? JSON.stringify(sent)}`);
  return answer?.();
};
installTogether('syncPlay', async () => {
  const group = { create: told('create'), createForAudio: told('createForAudio') };
  return group as unknown as SyncPlay;
});
installTogether('nearby', async () => {
  const room = {
    setFindable: told('setFindable'),
    openRoom: told('openRoom', () => opens),
    // `startSession` calls this before each server group. It leaves no entry, so the expected
    // lists hold only what creates a session.
    async stopAll() {},
  };
  return room as unknown as Nearby;
});

// The sheet has to be open at the start, or the tests that expect it closed or still open would
// prove nothing.
beforeEach(() => {
  calls = [];
  opens = true;
  playHere.mockClear();
  setPlayerState(initialPlayerState);
  openTogetherSheet('item');
});

const plays = (kind: 'audio' | 'video', item: BaseItemDto) =>
  setPlayerState({ owner: kind, now: { kind, item } as NowPlaying });

// The last column is the kind of the target; undefined means that there is no target. Playlists
// are told apart by their media type.
test.each<[string, BaseItemDto | null, string | undefined]>([
  ['a film', film, 'video'],
  ['an album', album, 'audio'],
  ['a playlist of songs', { Type: 'Playlist', MediaType: 'Audio' }, 'audio'],
  ['a playlist of films', { Type: 'Playlist', MediaType: 'Video' }, undefined],
  ['a series', { Type: 'Series' }, undefined],
  ['nothing', null, undefined],
])('%s', (_, item, kind) => {
  expect(targetFor(item, 'item')?.kind).toBe(kind);
  // At the music place the item is ignored, even a film: the target is what plays now.
  expect(targetFor(item, 'music')).toEqual({ kind: 'audio', item: null });
});

test('a group begins with what was chosen, or with the music as it plays', async () => {
  await startSession(targetFor(film, 'item'), 'server', 'anyone', 'item');
  plays('video', film);
  // Without a target nothing is adopted, so the film that plays is not taken along and the group
  // starts empty.
  await startSession(targetFor(null, 'item'), 'server', 'anyone', 'item');
  plays('audio', song);
  await startSession(targetFor(null, 'music'), 'server', 'anyone', 'music');
  // The song that plays has another id than the album, and the queue does not name the album as
  // its source, so the album starts anew.
  await startSession(targetFor(album, 'item'), 'server', 'anyone', 'item');
  // Now the queue comes from the album, so the same request adopts the music as it plays.
  setAudioState({
    queue: {
      entries: [],
      index: -1,
      original: [],
      shuffle: false,
      repeat: 'off',
      source: { id: 'departures', name: null, type: null },
    },
  });
  await startSession(targetFor(album, 'item'), 'server', 'anyone', 'item');
  expect(calls).toEqual([
    'create Vanta',
    'create null',
    'createForAudio',
    'create Departures',
    'createForAudio',
  ]);
  expect(togetherState().sheet.open).toBe(false);
});

test('a room takes up what plays, else the film waits for its guests', async () => {
  await startSession(targetFor(film, 'item'), 'nearby', 'code', 'item');
  // Nothing played before, so the film is loaded for the room but waits for a start.
  expect(playHere).toHaveBeenCalledWith({ item: film, autoplay: false });
  // The same film is now playing, so the room adopts it, and a second `playHere` would start it
  // anew.
  plays('video', film);
  await startSession(targetFor(film, 'player'), 'nearby', 'code', 'player');
  expect(playHere).toHaveBeenCalledOnce();
  // `setFindable` is recorded too and has to be filtered out.
  expect(calls.filter((call) => /openRoom/.test(String(call)))).toEqual([
    'openRoom {"adopt":false}',
    'openRoom {"adopt":true}',
  ]);
});

test('a guest who asks as the room opens is not hidden', async () => {
  const starting = startSession(targetFor(film, 'item'), 'nearby', 'anyone', 'item');
  // This must come before the await. `startSession` has already noted the sheet's `seq` and waits
  // for the room; the new opening changes that number, so the sheet is left open.
  openTogetherSheet('room');
  await starting;
  expect(togetherState().sheet).toMatchObject({ open: true, where: 'room' });
});

test('while no room opens, the sheet stays', async () => {
  opens = false;
  await startSession(targetFor(film, 'item'), 'nearby', 'anyone', 'item');
  // The early return comes before both steps: the sheet is not closed and the film is not loaded.
  expect([togetherState().sheet.open, playHere.mock.calls.length]).toEqual([true, 0]);
});
