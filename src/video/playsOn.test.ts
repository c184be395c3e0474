import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { fetchItems } from '@/api/lists';
import { playerState } from '@/playback/store';
import { type Account, startServer } from '../../tests/unit/server';
import { platformVideo } from '../../tests/unit/videoPlayer';
import { videoSession } from './session';

vi.mock('@/platform/video', () => platformVideo);
vi.mock('@/api/socket', () => ({ subscribeSocket: () => () => {} }));

let server: Awaited<ReturnType<typeof startServer>>;
let admin: Account;
let episodes: BaseItemDto[];
beforeAll(async () => {
  server = await startServer();
  admin = await server.account('admin');
  const { api, userId, ...session } = admin;
  useSessionStore.getState().signIn({ ...session, userId });
  const query = { userId, searchTerm: 'The Tidewardens', recursive: true, includeItemTypes: ['Series'] };
  const [series] = await fetchItems(api, '/Items', query);
  episodes = await fetchItems(api, `/Shows/${series?.Id}/Episodes`, { userId, season: 1, isMissing: false });
});
afterAll(async () => {
  await videoSession().stop();
  await server.close();
});

const whatPlays = () => episodes.findIndex(({ Id }) => Id === playerState().now?.item.Id);

test.each([
  ['that was sent here with those behind it', () => episodes.slice(1)],
  ['whose next one must be asked for', () => []],
])('three steps on from an episode %s, however quick, are three episodes', async (_, queue) => {
  const play = () => videoSession().play({ item: episodes[0] ?? {}, queue: queue(), startPositionTicks: 0 });
  await play();
  for (let step = 0; step < 3; step++) videoSession().next();
  await vi.waitFor(() => expect(whatPlays()).toBe(3));
  await play();
  for (const { Id } of episodes.slice(1, 4)) {
    videoSession().next();
    // It still loads.
    await vi.waitFor(() => expect(playerState().picked).toMatchObject({ Id }), { interval: 1 });
  }
  await vi.waitFor(() => expect(whatPlays()).toBe(3));
});
