import { expect, type Page } from '@playwright/test';
import { beatsOf, lastHeard, recordDecks, recordingOf } from './decks';
import { FORMS, startAddress } from './forms';
import { pressLockScreen, recordLockScreen } from './lockScreen';
import { ServerAccess } from './serverAccess';
import { signIn } from './signIn';
import { test } from './test';

test.use(FORMS.phone.context);
test.describe.configure({ timeout: 240_000 });

type Song = { Id: string; Name: string; RunTimeTicks: number };

/** Reads what the app keeps under a key; with a value, changes it. */
const kept = (page: Page, key: string, value?: object): Promise<unknown> =>
  page.evaluate(
    async ([name, change]) => {
      const [database] = await indexedDB.databases();
      const done = <T>(request: IDBRequest<T>) =>
        new Promise<T>((resolve) => {
          request.onsuccess = () => resolve(request.result);
        });
      const db = await done(indexedDB.open(database?.name ?? ''));
      const table = db.transaction('values', 'readwrite').objectStore('values');
      const at = ['quorvane', name];
      const text = await done(table.get(at));
      if (change) await done(table.put(JSON.stringify({ ...JSON.parse(text ?? '{}'), ...change }), at));
      db.close();
      return JSON.parse(text ?? 'null');
    },
    [key, value] as const,
  );

test('two songs of different tempo are heard on one beat while they mix', async ({ page, servers }) => {
  const server = await ServerAccess.signIn(servers.Den);
  const songOf = async (album: string) => {
    const id = await server.find('MusicAlbum', album);
    return (await server.ask<{ Items: Song[] }>(`/Items?parentId=${id}&sortBy=IndexNumber`)).Items[0] as Song;
  };
  const songs = [await songOf('Left Channel'), await songOf('Right Channel')] as const;
  const { Id: playlist } = await server.ask<{ Id: string }>('/Playlists', {
    method: 'POST',
    body: { Name: 'Both turntables', Ids: songs.map(({ Id }) => Id), MediaType: 'Audio' },
  });
  await page.addInitScript(recordLockScreen);
  await page.addInitScript(recordDecks);
  await signIn(page, 'phone');
  await kept(page, 'settings.playback.v1', { fadeSeconds: 12 });
  await page.goto(startAddress('phone', `/item/${playlist}`));
  await page.getByRole('button', { name: 'Play', exact: true }).first().click();
  const nowPlaying = ({ Name }: Song) =>
    expect(page.getByRole('button', { name: `Now playing: ${Name}` })).toBeVisible({ timeout: 60_000 });
  await nowPlaying(songs[0]);
  // The second song's beats are saved beside those of the first.
  const beats = () => kept(page, 'audio.automix.changes.0.0');
  await expect.poll(beats, { timeout: 60_000 }).toBeTruthy();
  await pressLockScreen(page, 'seekto', songs[0].RunTimeTicks / 1e7 - 14);
  await nowPlaying(songs[1]);

  // The first song is gone once its player gives nothing any more.
  const isOver = async () => (await recordingOf(page)).decks[0]?.slice(-400).every((value) => value === 0);
  await expect.poll(isOver, { timeout: 30_000 }).toBe(true);
  const { decks, step } = await recordingOf(page);
  const [going = [], coming = []] = decks;
  const { to } = lastHeard(going, step);
  const { from } = lastHeard(coming, step);
  expect(to - from).toBeGreaterThan(7);
  // Until both are loud enough the beats aren't heard well.
  for (const second of [2, 3.5, 5]) {
    const part = { from: from + second, to: from + second + 2, period: 60 / 128 };
    const [a, b] = [beatsOf(going, step, part), beatsOf(coming, step, part)];
    expect([a.clarity > 6, b.clarity > 6]).toEqual([true, true]);
    const apart = Math.abs(a.phase - b.phase);
    expect(Math.min(apart, part.period - apart)).toBeLessThan(0.025);
  }
});
