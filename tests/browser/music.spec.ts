import { expect } from '@playwright/test';
import { FORMS, startAddress } from './forms';
import { pressLockScreen, recordLockScreen } from './lockScreen';
import { ServerAccess } from './serverAccess';
import { signIn } from './signIn';
import { test } from './test';
import { VideoPage } from './videoPage';

test.use(FORMS.phone.context);
test.describe.configure({ timeout: 180_000 });

type Song = { Id: string; Name: string; RunTimeTicks: number };

test('an album plays on into its next song, and is there again after a reload', async ({ page, servers }) => {
  const server = await ServerAccess.signIn(servers.Den);
  const album = await server.find('MusicAlbum', 'Afterimage');
  const { Items } = await server.ask<{ Items: Song[] }>(`/Items?parentId=${album}&sortBy=IndexNumber`);
  const [first, second] = Items as [Song, Song];
  const { reports } = new VideoPage(page, server);
  await page.addInitScript(recordLockScreen);
  await signIn(page, 'phone');
  await page.goto(startAddress('phone', `/item/${album}`));
  const nowPlaying = (song: Song) =>
    expect(page.getByRole('button', { name: `Now playing: ${song.Name}` })).toBeVisible({ timeout: 30_000 });
  const title = () => page.evaluate(() => navigator.mediaSession.metadata?.title);

  await page.getByRole('button', { name: 'Play', exact: true }).first().click();
  await nowPlaying(first);
  const end = Math.floor(first.RunTimeTicks / 1e7);
  await pressLockScreen(page, 'seekto', end - 4);
  await nowPlaying(second);
  expect(await title()).toBe(second.Name);
  await pressLockScreen(page, 'pause');
  const steps = () =>
    reports.filter((step) => !/^progress/.test(step)).map((step) => step.split(' ', 2).join(' '));
  await expect.poll(steps).toEqual([`start ${first.Id}`, `stop ${first.Id}`, `start ${second.Id}`]);
  expect(reports.find((step) => step.startsWith('stop'))).toContain(`${first.Id} ${end}`);

  await page.reload();
  await nowPlaying(second);
  await page.getByRole('button', { name: 'Play', exact: true }).last().click();
  await expect.poll(title).toBe(second.Name);
});
