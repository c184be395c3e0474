import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { getItem } from '@/api/browse';
import { filesOfFilm, wholeFilm } from '@/api/filmFiles';
import { getResume } from '@/api/home';
import { fetchItems } from '@/api/lists';
import { reportPlaybackStart, reportPlaybackStopped } from '@/api/playback';
import { setPlayed } from '@/api/userData';
import { outboxSize } from '@/outbox/outbox';
import { playerState } from '@/playback/store';
import { usePlaybackSettings } from '@/settings/playback';
import { type Account, startServer } from '../../../tests/unit/server';
import { platformVideo, player } from '../../../tests/unit/videoPlayer';
import { videoSession } from '../session';

vi.mock('@/platform/video', () => platformVideo);
vi.mock('@/api/socket', () => ({ subscribeSocket: () => () => {} }));

const TICKS = 1e7;
let server: Awaited<ReturnType<typeof startServer>>;
let admin: Account;
/** The film itself, and its second file. */
let files: BaseItemDto[];
beforeAll(async () => {
  server = await startServer();
  admin = await server.account('admin');
  const { api, userId, ...session } = admin;
  useSessionStore.getState().signIn({ ...session, userId });
  const query = { userId, searchTerm: 'Zero Gravity Waltz', recursive: true, includeItemTypes: ['Movie'] };
  const [film = {}] = await fetchItems(api, '/Items', query);
  files = await filesOfFilm(api, userId, film);
});
beforeEach(async () => {
  await videoSession().stop();
  for (const { Id = '' } of files) await setPlayed(admin.api, admin.userId, Id, false);
});
afterAll(async () => {
  await videoSession().stop();
  await server.close();
});

const fileAt = (at: number) => files[at] ?? {};
const secondsOf = (at: number) => (fileAt(at).RunTimeTicks ?? 0) / TICKS;

async function play(startPositionTicks?: number) {
  await videoSession().play({ item: fileAt(0), startPositionTicks });
  player().start();
}
async function leaveAt(seconds: number) {
  player().reach(seconds);
  await videoSession().stop();
  await vi.waitFor(() => expect(outboxSize()).toBe(0));
}
const whatPlays = () => [
  files.findIndex(({ Id }) => Id === playerState().now?.item.Id),
  player().currentTime,
];

/** What pages show of the film, and whether it can be gone on with from Home. */
async function shown() {
  const { api, userId } = admin;
  const film = await wholeFilm(api, userId, await getItem(api, userId, fileAt(0).Id ?? ''));
  const row = await getResume(api, userId, 'Video');
  const { Played, PlayedPercentage } = film.UserData ?? {};
  const rows = row.flatMap(({ Id }) => files.findIndex((file) => file.Id === Id)).filter((at) => at >= 0);
  return { played: Played, percent: Math.round(PlayedPercentage ?? 0), rows };
}

test('a film that is left in its second file goes on there, and is over with that', async () => {
  await play(0);
  player().reach(secondsOf(0));
  const named = { Name: 'Zero Gravity Waltz' };
  expect(playerState().now?.next).toMatchObject(named);
  player().tell('playToEnd');
  await vi.waitFor(() => expect(whatPlays()).toEqual([1, 0]));
  expect(playerState().now?.item).toMatchObject(named);
  player().start();
  await leaveAt(1200);
  const percent = Math.round((100 * (secondsOf(0) + 1200)) / (secondsOf(0) + secondsOf(1)));
  expect(await shown()).toEqual({ played: false, percent, rows: [0] });
  await play();
  expect(whatPlays()).toEqual([1, 1200]);
  await leaveAt(secondsOf(1) - 5);
  expect(await shown()).toEqual({ played: true, percent: 0, rows: [] });
  await play();
  expect(whatPlays()).toEqual([0, 0]);
});

test('the second file stays as the first was seen', async () => {
  await play(0);
  const german = playerState().now?.plan.subtitles.find(({ language }) => language === 'deu')?.index ?? null;
  await videoSession().selectSubtitle(german);
  await videoSession().setQuality(4_000_000);
  videoSession().setRate(1.5);
  void videoSession().playNext();
  await vi.waitFor(() => expect(whatPlays()).toEqual([1, 0]));
  const { now, rate } = playerState();
  expect([now?.plan.subtitleIndex, now?.bitrateChoice, rate]).toEqual([german, 4_000_000, 1.5]);
});

test('the second file follows also where no next title may start by itself', async () => {
  usePlaybackSettings.setState({ autoplayNext: false });
  await play(0);
  player().reach(secondsOf(0));
  player().tell('playToEnd');
  await vi.waitFor(() => expect(whatPlays()).toEqual([1, 0]));
  usePlaybackSettings.setState({ autoplayNext: true });
});

test('left near the end of its first file it goes on there, and started over it forgets the second', async () => {
  const nearEnd = secondsOf(0) - 60;
  await play(0);
  await leaveAt(nearEnd);
  expect(await shown()).toMatchObject({ played: false, rows: [0] });
  await play();
  expect(whatPlays()).toEqual([0, nearEnd]);
  void videoSession().playNext();
  await vi.waitFor(() => expect(whatPlays()).toEqual([1, 0]));
  player().start();
  await leaveAt(1200);
  await play(0);
  await leaveAt(1000);
  await play();
  expect(whatPlays()).toEqual([0, 1000]);
});

test('what another player left in the second file goes on there, until the film is marked', async () => {
  const { api, userId } = admin;
  for (const [at, seconds] of [secondsOf(0), 1200].entries()) {
    const report = { ItemId: fileAt(at).Id, PositionTicks: seconds * TICKS };
    await reportPlaybackStart(api, report);
    await reportPlaybackStopped(api, report);
  }
  expect(await shown()).toMatchObject({ played: false });
  await play();
  expect(whatPlays()).toEqual([1, 1200]);
  await videoSession().stop();
  for (const { Id = '' } of files) await setPlayed(api, userId, Id, true);
  expect(await shown()).toEqual({ played: true, percent: 0, rows: [] });
});
