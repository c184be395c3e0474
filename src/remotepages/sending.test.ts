import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { ApiAccess } from '@/accounts/session';
import { getItem } from '@/api/browse';
import { fetchItems } from '@/api/lists';
import { createPlaylist } from '@/api/playlists';
import { remotePlay } from '@/api/remote';
import { setPlayed } from '@/api/userData';
import { type AudioPlayback, installPlayer, type VideoPlayback } from '@/playback/players';
import { initialPlayerState, setPlayerState } from '@/playback/store';
import { type Device, openDevice } from '../../tests/unit/device';
import { type Account, startServer } from '../../tests/unit/server';
import { leaveHere, startTicksFor, whatToSend } from './sending';

let server: Awaited<ReturnType<typeof startServer>>;
let user: Account;
let tv: Device;
let tvSession: string;
beforeAll(async () => {
  server = await startServer();
  user = await server.account('family');
  tv = await openDevice(server.url, 'family');
  tvSession = (await tv.get('/Sessions?deviceId=family')).json[0].Id;
});
afterAll(() => server.close());

const itemsOf = (query: Record<string, string | string[]>): Promise<BaseItemDto[]> =>
  fetchItems(user.api, '/Items', { userId: user.userId, recursive: true, ...query });
async function playUpTo(item: BaseItemDto | undefined, PositionTicks: number) {
  await user.api.post('/Sessions/Playing', { ItemId: item?.Id });
  await user.api.post('/Sessions/Playing/Stopped', { ItemId: item?.Id, PositionTicks });
}

/** What the player is told when the item is sent there. */
async function played(item: BaseItemDto) {
  const items = await whatToSend(item, user as unknown as ApiAccess);
  const ids = items.map(({ Id = '' }) => Id ?? '');
  await remotePlay(user.api, tvSession, ids, items[0] && startTicksFor(items[0]));
  const { ItemIds, StartPositionTicks } = (await tv.heard()).at(-1)?.Data ?? {};
  return { ids: ItemIds as string[], at: StartPositionTicks };
}

test('a series goes on at its next episode and place, not with its specials', async () => {
  const [series = {}] = await itemsOf({ includeItemTypes: 'Series', searchTerm: 'The Tidewardens' });
  const episodes: BaseItemDto[] = await fetchItems(user.api, `/Shows/${series.Id}/Episodes`, {
    userId: user.userId,
    isMissing: false,
  });
  const regular = episodes.filter(({ ParentIndexNumber }) => ParentIndexNumber);
  for (const { Id = '' } of episodes) await setPlayed(user.api, user.userId, Id, false, 'Episode');
  for (const { Id = '' } of regular.slice(0, 3)) await setPlayed(user.api, user.userId, Id, true, 'Episode');
  await playUpTo(regular[3], 6e9);
  const { ids, at } = await played(series);
  expect(at).toBe(6e9);
  expect(ids).toEqual(regular.slice(3).map(({ Id }) => Id));
});

test('a film goes on where it was left since its page was opened', async () => {
  const [film = {}] = await itemsOf({ includeItemTypes: 'Movie', searchTerm: 'Thaw' });
  await playUpTo(film, 15e9);
  expect(await played(film)).toEqual({ ids: [film.Id], at: 15e9 });
});

test('a playlist keeps its order, and one that is too long for an address its beginning', async () => {
  const songs = await itemsOf({ includeItemTypes: 'Audio', sortBy: 'SortName', sortOrder: 'Descending' });
  const order = songs.slice(0, 170).map(({ Id }) => Id ?? '');
  const Id = await createPlaylist(user.api, user.userId, 'Later', order, 'Audio');
  const { ids, at } = await played({ Id, Type: 'Playlist' });
  expect(ids).toEqual(order.slice(0, 150));
  expect(at).toBeUndefined();
});

test('an audiobook goes on where it was left, also in the third of its files', async () => {
  const [third] = await itemsOf({ includeItemTypes: 'AudioBook', searchTerm: 'Part 3', fields: 'ParentId' });
  await playUpTo(third, 9e9);
  const { ids, at } = await played(await getItem(user.api, user.userId, third?.ParentId ?? ''));
  expect([ids[0], ids.length, at]).toEqual([third?.Id, 10, 9e9]);
  expect(await played(await getItem(user.api, user.userId, third?.Id ?? ''))).toEqual({
    ids: [third?.Id],
    at: 9e9,
  });
});

test('what plays here goes on over there, and no longer here', () => {
  const stop = vi.fn(async () => {});
  const pause = vi.fn();
  installPlayer('video', () => ({ stop }) as unknown as VideoPlayback);
  installPlayer('audio', () => ({ pause, stop }) as unknown as AudioPlayback);
  const plays = (kind: 'audio' | 'video', item: BaseItemDto) =>
    setPlayerState({ owner: kind, now: { kind, item } as never, playing: true, position: 90 });

  const film: BaseItemDto = { Id: 'film', Type: 'Movie', UserData: { PlaybackPositionTicks: 8e8, Key: '' } };
  plays('video', film);
  expect(startTicksFor(film)).toBe(9e8);
  leaveHere(['other']);
  expect(stop).not.toHaveBeenCalled();
  leaveHere(['film']);
  expect(stop).toHaveBeenCalledOnce();

  plays('audio', { Id: 'book', Type: 'AudioBook' });
  leaveHere(['book']);
  expect(stop).toHaveBeenCalledTimes(2);
  plays('audio', { Id: 'song', Type: 'Audio', AlbumId: 'album' });
  leaveHere(['album']);
  expect(pause).toHaveBeenCalledOnce();
  setPlayerState(initialPlayerState);
});
