import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Account, startServer } from '../../tests/unit/server';
import { getItem } from './browse';
import { fetchItems } from './lists';
import { reportPlaybackStopped, updatePlayState } from './playback';
import { addToPlaylist, renamePlaylist } from './playlists';
import { setFavorite, setPlayed } from './userData';

let server: Awaited<ReturnType<typeof startServer>>;
let user: Account;
let film: string;
beforeAll(async () => {
  server = await startServer();
  user = await server.account('admin');
  const query = { userId: user.userId, includeItemTypes: ['Movie'], recursive: true, limit: 1 };
  film = (await fetchItems(user.api, '/Items', query))[0]?.Id ?? '';
});
afterAll(() => server.close());

const changes: Record<string, () => Promise<unknown>> = {
  'a place': () => reportPlaybackStopped(user.api, { ItemId: film, PositionTicks: 1 }),
  'a place from the outbox': () =>
    updatePlayState(user.api, user.userId, film, { positionTicks: 1, played: false, at: 0 }),
  'a played mark': () => setPlayed(user.api, user.userId, film, true),
  'a favourite': () => setFavorite(user.api, user.userId, film, false),
  'a playlist': () => addToPlaylist(user.api, user.userId, 'any', [film]),
  "a playlist's name": () => renamePlaylist(user.api, 'any', 'Evening'),
};

test.each(Object.entries(changes))('%s that nobody took is no success', async (_name, change) => {
  for (const json of [{}, null, 'welcome', { Items: [] }]) {
    await server.fail({ path: '.', json, times: 1 });
    await expect(change()).rejects.toMatchObject({ code: 'ERR_UNREADABLE' });
  }
});

test('of two quick presses of a heart the last one holds', async () => {
  await server.fail({ path: 'Favorite', delayMs: 200, times: 1 });
  void setFavorite(user.api, user.userId, film, true);
  await setFavorite(user.api, user.userId, film, false);
  expect((await getItem(user.api, user.userId, film)).UserData?.IsFavorite).toBe(false);
});
