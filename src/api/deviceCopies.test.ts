import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { afterAll, expect, test } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { downloadedChildren } from '@/downloads/shelf';
import { replaceDownloads } from '@/downloads/store';
import { savedRecord } from '../../tests/unit/downloads';
import { startServer } from '../../tests/unit/server';
import { getEpisodes } from './browse';
import { addToOutbox } from './cachedUserData';
import { nextOnDevice } from './deviceCopies';
import { fetchItems } from './lists';
import { setPlayed } from './userData';

const server = await startServer();
afterAll(() => server.close());

test('what was seen before the connection went, here or elsewhere, isn’t new without it, and a show goes on behind it', async () => {
  const { api, ...account } = await server.account('family');
  const { userId, serverId } = account;
  useSessionStore.getState().signIn(account);
  const [show = {}] = await fetchItems(api, '/Items', {
    userId,
    recursive: true,
    searchTerm: 'Harbour Street',
    includeItemTypes: ['Series'],
  });
  const seriesId = show.Id ?? '';
  await setPlayed(api, userId, seriesId, false, 'Series');
  const episodes = (await fetchItems(api, `/Shows/${seriesId}/Episodes`, { userId, season: 1 })).slice(0, 6);
  const [first = {}, second = {}] = episodes;
  const records = episodes.map((item) => [item.Id, savedRecord(item, { userId, serverId })]);
  replaceDownloads(Object.fromEntries(records), {});
  const next = () => nextOnDevice(account, show)?.IndexNumber;
  expect(next()).toBe(1);

  await api.post(`/UserPlayedItems/${first.Id}`, undefined, { userId });
  await getEpisodes(api, userId, seriesId, first.SeasonId ?? '');
  expect(next()).toBe(2);
  await setPlayed(api, userId, second.Id ?? '', true);
  expect(next()).toBe(3);

  const { Id: itemId = '', RunTimeTicks = 0 } = episodes[4] as BaseItemDto;
  const end = { positionTicks: RunTimeTicks ?? 0, runTimeTicks: RunTimeTicks };
  addToOutbox({ ...account, ...end, itemId, at: Date.now() });
  expect(next()).toBe(6);

  await setPlayed(api, userId, seriesId, false, 'Series');
  expect(downloadedChildren(seriesId)?.map(({ UserData }) => UserData?.Played)).toEqual(Array(6).fill(false));
});
