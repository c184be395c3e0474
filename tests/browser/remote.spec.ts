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

/** What the TV has told the server: "playing Arcadia Drowned 56:20". */
async function shown(server: ServerAccess) {
  const sessions =
    await server.ask<
      {
        Client: string;
        SupportsRemoteControl: boolean;
        NowPlayingItem?: { Name: string };
        PlayState: {
          PositionTicks?: number;
          IsPaused: boolean;
          IsMuted: boolean;
          SubtitleStreamIndex?: number;
        };
      }[]
    >('/Sessions');
  const tv = sessions.find(
    ({ Client, SupportsRemoteControl }) => Client === 'Quorvane' && SupportsRemoteControl,
  );
  const { PositionTicks = 0, ...state } = tv?.PlayState ?? { IsPaused: false, IsMuted: false };
  return { name: tv?.NowPlayingItem?.Name, minutes: Math.floor(PositionTicks / 6e8), ...state };
}

test('a film goes on at its place on the TV, and the phone is its remote', async ({
  page,
  browser,
  servers,
}) => {
  const server = await ServerAccess.signIn(servers.Den);
  const tv = await openTv(browser, servers);
  await signIn(page, 'phone');
  await playOnTv(page, server, 'Movie', 'Arcadia Drowned');
  const tells = (state: Record<string, unknown>) => expect.poll(() => shown(server)).toMatchObject(state);
  await expect(tv).toHaveURL(/player/);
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
});
