import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { outboxStore } from '@/outbox/outbox';
import { type Account, startServer } from '../../tests/unit/server';
import { getEpisodes, getItem, getSeasons } from './browse';
import { addToOutbox } from './cachedUserData';
import { getDownloadChildren } from './downloads';
import { fetchItems } from './lists';
import { getNextEpisode, getPlaybackInfo, getText, resolvePlayable, updatePlayState } from './playback';
import { setPlayed } from './userData';

let server: Awaited<ReturnType<typeof startServer>>;
let user: Account;
let show: BaseItemDto;
let episodes: BaseItemDto[];
beforeAll(async () => {
  server = await startServer();
  user = await server.account('admin');
  show = await find('Series', 'The Tidewardens');
  const seasons = await getSeasons(user.api, user.userId, show.Id ?? '');
  expect(seasons[0]?.IndexNumber).toBe(0);
  const lists = seasons.map(({ Id }) => getEpisodes(user.api, user.userId, show.Id ?? '', Id ?? ''));
  episodes = (await Promise.all(lists)).flat().filter(({ ParentIndexNumber }) => ParentIndexNumber);
});
afterAll(() => server.close());

async function find(type: string, searchTerm?: string): Promise<BaseItemDto> {
  const query = { includeItemTypes: [type], recursive: true, searchTerm, userId: user.userId };
  const [item] = await fetchItems(user.api, '/Items', query);
  if (!item) throw new Error(`no ${type}`);
  return item;
}

const playableOf = async (item: BaseItemDto) => (await resolvePlayable(user.api, user.userId, item))?.Name;

test('a show goes on where its viewer stopped, and begins anew with its first regular episode', async () => {
  const [first, second] = episodes;
  await setPlayed(user.api, user.userId, show.Id ?? '', false);
  await setPlayed(user.api, user.userId, first?.Id ?? '', true);
  const positionTicks = (second?.RunTimeTicks ?? 0) / 2;
  await updatePlayState(user.api, user.userId, second?.Id ?? '', {
    positionTicks,
    played: false,
    at: Date.now(),
  });
  expect(await playableOf(show)).toBe(second?.Name);

  await setPlayed(user.api, user.userId, show.Id ?? '', true);
  expect(await playableOf(show)).toBe(first?.Name);
});

test('a show goes on behind the episodes that its server has yet to hear of', async () => {
  const [first, second, third] = episodes;
  await setPlayed(user.api, user.userId, show.Id ?? '', false);
  const { serverId, userId } = user;
  for (const { Id = '' } of [first ?? {}, second ?? {}])
    addToOutbox({ serverId, userId, itemId: Id, positionTicks: 0, played: true, at: Date.now() });
  expect(await playableOf(show)).toBe(third?.Name);

  const { Id: last = '' } = episodes.at(-1) ?? {};
  await setPlayed(user.api, user.userId, show.Id ?? '', true);
  await setPlayed(user.api, user.userId, last, false);
  addToOutbox({ serverId, userId, itemId: last, positionTicks: 0, played: true, at: Date.now() });
  expect(await playableOf(show)).toBe(first?.Name);
  outboxStore.write([]);
});

test('a season starts its first unwatched episode, a collection of an album and a show an episode', async () => {
  const [, , third] = episodes;
  const season = await getItem(user.api, user.userId, third?.SeasonId ?? '');
  await setPlayed(user.api, user.userId, season.Id ?? '', true);
  expect(await playableOf(season)).toBe(episodes[0]?.Name);
  await setPlayed(user.api, user.userId, third?.Id ?? '', false);
  expect(await playableOf(season)).toBe(third?.Name);

  const album = await find('MusicAlbum', 'Departures');
  const { Id } = await user.api.post<{ Id: string }>('/Collections', undefined, {
    name: 'Sea',
    ids: `${album.Id},${show.Id}`,
  });
  const collection = await getItem(user.api, user.userId, Id);
  expect(await resolvePlayable(user.api, user.userId, collection)).toMatchObject({ Type: 'Episode' });
});

test('episodes without a file are neither played next nor downloaded', async () => {
  const configuration = { ...(await user.api.get<{ Configuration: object }>('/Users/Me')).Configuration };
  await user.api.post('/Users/Configuration', { ...configuration, DisplayMissingEpisodes: true });
  const seasonId = episodes.at(-1)?.SeasonId ?? '';
  const season = await getEpisodes(user.api, user.userId, show.Id ?? '', seasonId);
  const missing = season.at(-1);
  expect(missing?.LocationType).toBe('Virtual');
  expect(await getNextEpisode(user.api, user.userId, season.at(-2) ?? {})).toBeNull();
  const downloads = await getDownloadChildren(user.api, user.userId, show);
  expect(downloads.map(({ Id }) => Id)).not.toContain(missing?.Id);
  expect(downloads.length).toBeGreaterThan(episodes.length - 2);
});

test('playback info that names an error fails with its text', async () => {
  const film = await find('Movie');
  const info = getPlaybackInfo(user.api, film.Id ?? '', { UserId: user.userId, MediaSourceId: 'unknown' });
  await expect(info).rejects.toThrow('The server has no stream this device can play.');
});

test('a slow text gets the time it needs', async () => {
  const address = `${server.url}/System/Info/Public`;
  await server.fail({ path: 'Info/Public', delayMs: 300, times: 2 });
  await expect(getText(user.api, address, { timeoutMs: 100 })).rejects.toMatchObject({
    code: 'ECONNABORTED',
  });
  expect(await getText(user.api, address)).toMatch(/^\{"/);
});
