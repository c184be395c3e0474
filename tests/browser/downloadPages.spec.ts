import { expect, type Page } from '@playwright/test';
import { FORMS, startAddress } from './forms';
import { ServerAccess } from './serverAccess';
import { enterAccount, signIn } from './signIn';
import { test } from './test';

test.use(FORMS.phone.context);
test.setTimeout(300_000);

const SLOW = { timeout: 120_000 };

/** Downloads a title from its page: a video in the quality asked for. */
async function take(page: Page, access: ServerAccess, type: string, name: string, quality?: RegExp) {
  await page.goto(startAddress('phone', `/item/${await access.find(type, name)}`));
  await page.getByRole('button', { name: 'Download', exact: true }).click();
  if (quality) await page.getByRole('button', { name: quality }).click();
  await expect(page.getByRole('button', { name: /Open Downloads$|Remove the download$/ })).toBeVisible();
}

/** Every call to the server fails from now on. */
const cutOff = (server: string) =>
  fetch(`${server}/sandbox/faults`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ path: '.*', times: 100_000, drop: true }),
  });

async function swipeAway(page: Page, name: RegExp) {
  const { x = 0, y = 0, width = 0 } = (await page.getByRole('button', { name }).boundingBox()) ?? {};
  await page.mouse.move(x + width / 2, y + 20);
  await page.mouse.down();
  await page.mouse.move(x + width / 2 - 150, y + 22, { steps: 10 });
  await page.mouse.up();
}

const answer = (page: Page, name: string) =>
  page.getByRole('alertdialog').getByRole('button', { name, exact: true }).click();

test('an album and a film are taken along, play without server and account, and go when asked', async ({
  page,
  servers,
}) => {
  const access = await ServerAccess.signIn(servers.Den);
  const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click();
  await signIn(page, 'phone');
  await take(page, access, 'MusicAlbum', 'Departures');
  await take(page, access, 'Movie', 'Umbra', /^Original/);
  await page.getByRole('tab', { name: /^Downloads/ }).click();
  await expect(page.getByRole('button', { name: /^Umbra\. 2024 · .*Downloaded$/ })).toBeVisible(SLOW);
  await expect(page.getByRole('button', { name: /^Departures\. 11 songs/ })).toBeVisible(SLOW);
  await expect(page.getByText(/IN PROGRESS/)).toHaveCount(0);

  await page.goto(startAddress('phone'));
  await press('Profile menu');
  await press('Sign out');
  await answer(page, 'Sign out');
  await cutOff(servers.Den);
  await press('Downloads · 12');

  await press(/^Departures/);
  await press(/^Eleven Oranges/);
  await press(/^Now playing: Eleven Oranges/);
  const place = () => page.getByRole('slider', { name: 'Playback position' }).getAttribute('aria-valuetext');
  await expect.poll(place, { timeout: 30_000 }).toMatch(/^[2-9] seconds/);
  await press('Lyrics');
  await expect(page.getByRole('button', { name: 'Hold the line, hold the weather' }).first()).toBeVisible();
  await press('Close the player. Music keeps playing');
  await expect(page).toHaveURL(/offline/);

  await press('Play Umbra');
  const seen = () => page.locator('video').evaluate((video: HTMLVideoElement) => video.currentTime);
  await expect.poll(seen, { timeout: 30_000 }).toBeGreaterThan(1);
  await page.keyboard.press('Escape');

  await swipeAway(page, /^Umbra/);
  await answer(page, 'Delete');
  await expect(page.getByRole('button', { name: /^Umbra/ })).toHaveCount(0);
  for (const choice of ['Cancel', 'Delete']) {
    await expect(page.getByText('DEN · 11')).toBeVisible();
    await press('Delete the downloads of Den');
    await answer(page, choice);
  }
  await expect(page.getByText('No downloads yet')).toBeVisible();
  await expect(page.getByLabel(/^Storage\. Quorvane uses 0 B/)).toBeVisible();
});

test('what one server gave plays while another is signed in to, and leads back to its account', async ({
  page,
  servers,
}) => {
  const access = await ServerAccess.signIn(servers.Den);
  await signIn(page, 'phone');
  await take(page, access, 'Movie', 'Umbra', /^Original/);
  await expect(page.getByRole('button', { name: /Remove the download$/ })).toBeVisible(SLOW);
  await page.goto(startAddress('phone', '/add-account'));
  await enterAccount(page, 'Barn', 'admin', 'admin');

  await page.getByRole('tab', { name: /^Downloads/ }).click();
  await expect(page.getByText('DEN · 1')).toBeVisible();
  await page.getByRole('button', { name: /^Umbra\./ }).click({ delay: 800 });
  await expect(page.getByText(/^Downloaded from Den\. It plays from this device/)).toBeVisible();
  await page.getByRole('button', { name: 'Play', exact: true }).click();
  const source = () => page.locator('video').evaluate((video: HTMLVideoElement) => video.currentSrc);
  await expect.poll(source, { timeout: 30_000 }).toContain('/local/');
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: 'Switch to Den' }).click();
  await expect(page.getByText('admin on Den')).toBeVisible();
});

test('on a flight a playlist and episodes are found where they always are, go on, and keep their marks', async ({
  page,
  servers,
}) => {
  const access = await ServerAccess.signIn(servers.Den);
  const series = await access.find('Series', 'Harbour Street');
  const { Items: episodes } = await access.ask<{ Items: { Id: string; Name: string }[] }>(
    `/Shows/${series}/Episodes?limit=2`,
  );
  const [first, second] = episodes.map(({ Id }) => Id);
  const nextName = new RegExp(episodes[1]?.Name ?? '-');
  await signIn(page, 'phone');
  await take(page, access, 'Playlist', 'Sunday Morning');
  for (const id of [first, second]) {
    await page.goto(startAddress('phone', `/item/${id}`));
    await page.getByRole('button', { name: 'Download', exact: true }).click();
    await page.getByRole('button', { name: /^480p/ }).click();
  }
  await page.goto(startAddress('phone'));
  await page.getByRole('tab', { name: /^Downloads/ }).click();
  await expect(page.getByRole('button', { name: /^Harbour Street\. 2 episodes/ })).toBeVisible(SLOW);

  await cutOff(servers.Den);
  await page.goto(startAddress('phone', '/music'));
  await page.getByRole('tab', { name: 'Playlists' }).click();
  await page.getByRole('button', { name: /^Sunday Morning/ }).click();
  await expect(page.getByRole('button', { name: /^Play$/ })).toBeVisible();
  await page.goto(startAddress('phone', '/search'));
  await page.getByRole('textbox', { name: 'Search' }).fill('harbour, street');
  await page
    .getByRole('button', { name: /^Harbour Street/ })
    .first()
    .click();
  await page.getByRole('button', { name: /^Season 1/ }).click();
  await expect(page.getByRole('button', { name: nextName })).toBeVisible();

  await page.goto(startAddress('phone', `/item/${first}`));
  await page.getByRole('button', { name: /^Play/ }).first().click();
  const video = page.locator('video');
  await expect
    .poll(() => video.evaluate((it: HTMLVideoElement) => it.currentTime), { timeout: 30_000 })
    .toBeGreaterThan(0);
  // Near its end the next one that is here is offered.
  await video.evaluate((it: HTMLVideoElement) => {
    it.currentTime = it.duration - 20;
  });
  await expect(page.getByText(nextName).filter({ visible: true }).first()).toBeVisible();
  await page.keyboard.press('Escape');
  await page.goto(startAddress('phone', `/item/${second}`));
  await page.getByRole('button', { name: /^(Mark as played|Played)/ }).click();

  await fetch(`${servers.Den}/sandbox/faults`, { method: 'DELETE' });
  const isPlayed = async () =>
    (await access.ask<{ UserData: { Played: boolean } }>(`/Items/${second}`)).UserData.Played;
  await expect.poll(isPlayed, { timeout: 60_000 }).toBe(true);
});
