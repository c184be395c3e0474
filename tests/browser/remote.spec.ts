import { type Browser, expect, type Page } from '@playwright/test';
import { FORMS, startAddress } from './forms';
import { ServerAccess } from './serverAccess';
import { signIn } from './signIn';
import { placeNear, test } from './test';

test.use(FORMS.phone.context);

/** The account's TV. */
async function openTv(browser: Browser, servers: Record<string, string>, user = 'admin'): Promise<Page> {
  const tv = await (await browser.newContext(FORMS.tv.context)).newPage();
  await placeNear(tv, servers);
  await signIn(tv, 'tv', user);
  return tv;
}

const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: typeof name === 'string' }).last();

/** Sends an item to the TV as people do: from its page's menu. */
async function playOnTv(phone: Page, server: ServerAccess, type: string, name: string) {
  await phone.goto(startAddress('phone', `/item/${await server.find(type, name)}`));
  await phone.getByRole('button', { name: /^More/ }).first().click();
  await button(phone, 'Play on…').click();
  await button(phone, /^Play on TV, Quorvane/).click();
  await expect(phone.getByText('Playing on TV')).toBeVisible();
}

type Session = {
  Id: string;
  Client: string;
  DeviceId: string;
  SupportsRemoteControl: boolean;
  NowPlayingItem?: { Name: string };
  PlayState: { PositionTicks?: number; IsPaused: boolean; IsMuted: boolean; SubtitleStreamIndex?: number };
};

async function tvSession(server: ServerAccess): Promise<Session | undefined> {
  const sessions = await server.ask<Session[]>('/Sessions');
  return sessions.find((session) => session.Client === 'Quorvane' && session.SupportsRemoteControl);
}

/** What the TV has told the server of what it plays. */
async function shown(server: ServerAccess) {
  const { NowPlayingItem, PlayState } = (await tvSession(server)) ?? {};
  return {
    ...PlayState,
    name: NowPlayingItem?.Name,
    minutes: Math.floor((PlayState?.PositionTicks ?? 0) / 6e8),
  };
}

test('a film goes on at its place on the TV, and the phone is its remote', async ({
  page,
  browser,
  servers,
}) => {
  const server = await ServerAccess.signIn(servers.Den);
  const tv = await openTv(browser, servers);
  await button(tv, /^Arcadia Drowned/).focus();
  await tv.keyboard.press('m');
  await expect(button(tv, 'Mark as played')).toBeVisible();
  await signIn(page, 'phone');
  await playOnTv(page, server, 'Movie', 'Arcadia Drowned');
  const tells = (state: Record<string, unknown>) => expect.poll(() => shown(server)).toMatchObject(state);
  await expect(tv).toHaveURL(/player/);
  await expect(button(tv, 'Mark as played')).toBeHidden();
  await tells({ name: 'Arcadia Drowned', minutes: 56 });

  await button(page, 'Control').click();
  await button(page, 'Pause').click();
  await tells({ IsPaused: true });
  // Each step counts, also before the TV has told of the one before.
  for (let step = 0; step < 4; step++) await button(page, 'Forward 30 seconds').click();
  await tells({ minutes: 58, IsPaused: true });
  await button(page, 'Back 10 seconds').click();
  await button(page, 'Mute').click();
  await tells({ IsMuted: true });
  await button(page, 'Subtitles').click();
  const german = page.getByRole('radio', { name: /^German/ });
  await german.click();
  await expect(german).toBeHidden();
  await expect.poll(async () => (await shown(server)).SubtitleStreamIndex).toBeGreaterThan(0);

  const bar = page.getByRole('slider', { name: 'Playback position' });
  const { x, y, width } = (await bar.boundingBox()) ?? { x: 0, y: 0, width: 0 };
  await page.touchscreen.tap(x + width / 4, y + 12);
  await tells({ minutes: 33 });

  // The TV's own remote goes on working, and the phone follows it.
  await tv.keyboard.press('Enter');
  await expect(button(page, 'Pause')).toBeVisible();
  await button(page, /^Stop playback on TV/).click();
  await expect(page.getByText('Nothing playing', { exact: true })).toBeVisible();
  await expect(tv).not.toHaveURL(/player/);
  await button(page, 'Done').click();
  await expect(button(page, /^Resume 33:/)).toBeVisible();
});

test('a series goes on with the next episode, a playlist keeps its order and an audiobook its place', async ({
  page,
  browser,
  servers,
}) => {
  const server = await ServerAccess.signIn(servers.Den);
  const tells = (state: Record<string, unknown>) => expect.poll(() => shown(server)).toMatchObject(state);
  await openTv(browser, servers);
  await signIn(page, 'phone');
  await playOnTv(page, server, 'Series', 'The Tidewardens');
  await tells({ name: 'The Bell at Skerry Point', minutes: 18 });
  await button(page, 'Control').click();
  const series = await server.find('Series', 'The Tidewardens');
  const { Items: episodes } = await server.ask<{ Items: { Name: string }[] }>(`/Shows/${series}/Episodes`);
  const first = episodes.findIndex(({ Name }) => Name === 'The Bell at Skerry Point');
  // Each press counts, also while the TV still loads.
  for (let press = 0; press < 3; press++) await button(page, 'Next').click({ delay: 50 });
  await tells({ name: episodes[first + 3]?.Name });

  const list = await server.find('Playlist', 'Sunday Morning');
  const { Items: songs } = await server.ask<{ Items: { Name: string }[] }>(`/Playlists/${list}/Items`);
  await playOnTv(page, server, 'Playlist', 'Sunday Morning');
  await tells({ name: songs[0]?.Name });
  await button(page, 'Control').click();
  await button(page, 'Next').click();
  await tells({ name: songs[1]?.Name });

  const [third] = (
    await server.ask<{ Items: { Id: string; ParentId: string }[] }>(
      '/Items?includeItemTypes=AudioBook&recursive=true&searchTerm=Part%203&fields=ParentId',
    )
  ).Items;
  await server.ask('/Sessions/Playing', { method: 'POST', body: { ItemId: third?.Id } });
  await server.ask('/Sessions/Playing/Stopped', {
    method: 'POST',
    body: { ItemId: third?.Id, PositionTicks: 72e8 },
  });
  await playOnTv(page, server, 'Folder', 'Seventeen Lamps');
  await tells({ name: 'Part 3', minutes: 12 });
});

/** As when the phone's screen goes dark, and when it is lit again. */
const setVisible = (page: Page, state: 'hidden' | 'visible') =>
  page.evaluate((value) => {
    Object.defineProperty(document, 'visibilityState', { value, configurable: true });
    document.dispatchEvent(new Event('visibilitychange'));
  }, state);

test('the remote is right again after sleep, a lost line and an ended session, and nobody else has it', async ({
  page,
  browser,
  servers,
}) => {
  const server = await ServerAccess.signIn(servers.Den);
  const tv = await openTv(browser, servers);
  await signIn(page, 'phone');
  await playOnTv(page, server, 'Movie', 'Arcadia Drowned');
  await button(page, 'Control').click();
  await expect(button(page, 'Pause')).toBeVisible();

  await setVisible(page, 'hidden');
  await tv.keyboard.press('Enter');
  await expect.poll(async () => (await shown(server)).IsPaused).toBe(true);
  const asks = page.waitForRequest(/\/Sessions\?/, { timeout: 3000 }).catch(() => null);
  expect(await asks).toBeNull();
  await setVisible(page, 'visible');
  await expect(button(page, 'Play')).toBeVisible({ timeout: 1500 });

  await page.context().setOffline(true);
  await button(page, 'Play').click();
  await expect(page.getByText('Cannot reach the server')).toBeVisible();
  await expect(button(page, 'Play')).toBeVisible();
  await page.context().setOffline(false);
  await button(page, 'Play').click();
  await expect.poll(async () => (await shown(server)).IsPaused).toBe(false);

  const neighbour = await ServerAccess.signIn(servers.Den, 'family');
  const { Id, DeviceId } = (await tvSession(server)) ?? {};
  for (const order of ['Playing/Stop', 'Playing/Pause', 'Command/Mute'])
    await neighbour.ask(`/Sessions/${Id}/${order}`, { method: 'POST' });
  await page.waitForTimeout(1000);
  expect(await shown(server)).toMatchObject({ name: 'Arcadia Drowned', IsPaused: false, IsMuted: false });

  await server.ask(`/Devices?id=${DeviceId}`, { method: 'DELETE' });
  await expect(page.getByText('No other devices')).toBeVisible();
  await expect(tv).toHaveURL(/sign-in/);
  await signIn(tv, 'tv');
  await expect(page.getByText('Nothing playing', { exact: true })).toBeVisible();
});
