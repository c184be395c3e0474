import { expect, type Page, type Route } from '@playwright/test';
import { FORMS, type Form, startAddress } from './forms';
import { ServerAccess } from './serverAccess';
import { signIn } from './signIn';
import { test } from './test';

const FILM = 'Arcadia Drowned';
const SHOW = 'The Tidewardens';

/** Signs in and opens an item's page by its address. */
async function openItem(page: Page, form: Form, server: string, type: string, name: string) {
  const access = await ServerAccess.signIn(server);
  const id = await access.find(type, name);
  await signIn(page, form);
  await page.goto(startAddress(form, `/item/${id}`));
  await page.getByRole('heading', { name }).waitFor();
  return { access, id };
}

/** Presses a key until the control of that name has the focus. */
async function steer(page: Page, key: string, name: string) {
  const focused = page.locator(':focus');
  for (let steps = 0; steps < 8 && (await focused.getAttribute('aria-label')) !== name; steps++)
    await page.keyboard.press(key);
  await expect(focused).toHaveAccessibleName(name);
}

/** Holds back what the server says to some requests, or this in its stead. */
async function hold(page: Page, url: RegExp, answer?: Parameters<Route['fulfill']>[0]): Promise<() => void> {
  let release = () => {};
  const held = new Promise<void>((resolve) => {
    release = resolve;
  });
  await page.route(url, async (route) => {
    await held;
    await (answer ? route.fulfill(answer) : route.continue());
  });
  return release;
}

/** What plays, and from which second on. */
async function played(page: Page, press: () => Promise<void>) {
  const start = page.waitForRequest((request) => request.url().endsWith('/Sessions/Playing'));
  await press();
  const { ItemId, PositionTicks } = (await start).postDataJSON();
  return { id: ItemId as string, second: Math.round(PositionTicks / 1e7) };
}

const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name }).filter({ visible: true });

test.describe('phone', () => {
  test.use(FORMS.phone.context);

  test('a page draws from its tile, and nothing moves when the rest arrives', async ({ page, servers }) => {
    await openItem(page, 'phone', servers.Den, 'Movie', FILM);
    const tile = page
      .getByRole('button', { name: /, \d{4}/ })
      .filter({ visible: true })
      .last();
    await tile.scrollIntoViewIfNeeded();
    const name = (await tile.getAttribute('aria-label'))?.split(',')[0] ?? '';
    const answer = await hold(page, /\/Items\/\w{32}\?/);
    await tile.click();
    await expect(page.getByRole('heading', { name }).last()).toBeVisible();
    const play = button(page, /^(Play|Resume .*)$/).last();
    const before = await play.boundingBox();
    answer();
    await expect(page.getByText('Cast & crew').last()).toBeVisible();
    await expect(page.getByRole('heading', { name }).last()).toBeVisible();
    expect(await play.boundingBox()).toEqual(before);
  });

  test('a show goes on where it was left', async ({ page, servers }) => {
    const { access, id } = await openItem(page, 'phone', servers.Den, 'Series', SHOW);
    const { Items } = await access.ask<{
      Items: { Id: string; UserData: { PlaybackPositionTicks: number } }[];
    }>(`/Shows/NextUp?seriesId=${id}&enableResumable=true`);
    const [next] = Items;
    const second = Math.round((next?.UserData.PlaybackPositionTicks ?? 0) / 1e7);
    expect(second).toBeGreaterThan(0);
    expect(await played(page, () => button(page, 'Resume S2 · E4').click())).toEqual({
      id: next?.Id,
      second,
    });
  });

  test('an episode’s page shows the one that follows', async ({ page, servers }) => {
    await openItem(page, 'phone', servers.Den, 'Episode', 'Undertow');
    await expect(button(page, 'The Gate, S2 · E8')).toBeInViewport({ ratio: 0.5 });
  });

  test('a switch shows its new state at once, and the truth when the server refuses', async ({
    page,
    servers,
  }) => {
    await openItem(page, 'phone', servers.Den, 'Series', SHOW);
    const favourite = button(page, 'Favourite');
    await expect(favourite).toHaveAttribute('aria-selected', 'false');
    const answer = await hold(page, /\/UserFavoriteItems\//, { status: 500 });
    await favourite.click();
    await expect(favourite).toHaveAttribute('aria-selected', 'true');
    answer();
    await expect(favourite).toHaveAttribute('aria-selected', 'false');
  });

  test('an item that is gone says so, and nothing is left of its page', async ({ page }) => {
    await signIn(page, 'phone');
    await page.route(/\/Items\/\w{32}\?/, (route) => route.fulfill({ status: 404 }));
    await button(page, new RegExp(FILM)).first().click();
    await page.getByText('The server does not have this item any more.').waitFor();
    await expect(button(page, 'Retry')).toBeVisible();
    await expect(button(page, 'More actions')).toBeHidden();
  });
});

for (const form of ['tv', 'tv-classic'] as const) {
  test.describe(form, () => {
    test.use(FORMS[form].context);

    test('opened by its address on a slow line, a page has a focus that goes on to its first button', async ({
      page,
      servers,
    }) => {
      const film = await (await ServerAccess.signIn(servers.Den)).findFilm(FILM);
      // Home loads the film, too, once its tile has had the focus for a moment.
      const answer = await hold(page, /\/Items\/\w{32}\?/);
      await signIn(page, form);
      await page.goto(startAddress(form, `/item/${film}`));
      const focused = page.locator(':focus');
      await expect(focused).toHaveAccessibleName('Loading');
      answer();
      await expect(focused).toHaveAccessibleName(/^Resume/);
    });

    test('the focus waits where something loads, for what comes there or else the next row', async ({
      page,
      servers,
    }) => {
      const episodes = await hold(page, /\/Episodes\?/);
      const similar = await hold(page, /\/Similar\?/, { json: { Items: [] } });
      await openItem(page, form, servers.Den, 'Series', 'Harbour Street');
      const focused = page.locator(':focus');
      // What covers the app as it starts takes the first keys.
      const press = (key: string, name: string | RegExp) =>
        expect(async () => {
          await page.keyboard.press(key);
          await expect(focused).toHaveAccessibleName(name, { timeout: 1000 });
        }).toPass();
      const loading = page.getByLabel('Loading').filter({ visible: true }).first();
      await expect(focused).toHaveAccessibleName(/^Play/);
      await loading.waitFor();
      await press('ArrowDown', 'Loading');
      await press('ArrowRight', 'Loading');
      episodes();
      await expect(focused).toHaveAccessibleName(/^42\. /);
      await expect(focused).toBeInViewport({ ratio: 0.9 });
      await press('ArrowDown', /^Amara/);
      await press('ArrowDown', 'Loading');
      similar();
      await expect(focused).toHaveAccessibleName(/^Amara/);

      const access = await ServerAccess.signIn(servers.Den);
      const tracks = await hold(page, /\/Items\?.*parentId/i);
      await page.goto(startAddress(form, `/item/${await access.find('MusicAlbum', 'Afterimage')}`));
      await expect(focused).toHaveAccessibleName('Play');
      await loading.waitFor();
      await press('ArrowDown', 'Loading');
      tracks();
      await expect(focused).toHaveAccessibleName(/^Postcards/);

      const films = await hold(page, /\/Items\?.*parentId/i);
      await page.goto(startAddress(form, `/library/${await access.findLibrary('Films')}`));
      await expect(focused).toHaveAccessibleName('Loading');
      await press('ArrowDown', 'Loading');
      films();
      await expect(focused).toHaveAccessibleName(/^88 Steps/);
    });

    test('the last episode of a season leaves the focus to the first of the next one', async ({
      page,
      servers,
    }) => {
      const access = await ServerAccess.signIn(servers.Den);
      const show = await access.find('Series', 'Counter Clockwise');
      type Episodes = { Items: { Id: string; ParentIndexNumber: number }[] };
      const { Items } = await access.ask<Episodes>(`/Shows/${show}/Episodes`);
      await access.ask(`/UserPlayedItems/${show}`, { method: 'DELETE' });
      const season = Items.filter(({ ParentIndexNumber }) => ParentIndexNumber === 1);
      for (const { Id } of season.slice(0, -1))
        await access.ask(`/UserPlayedItems/${Id}`, { method: 'POST' });
      await openItem(page, form, servers.Den, 'Series', 'Counter Clockwise');
      const last = button(page, /^10\. Closing Time/);
      await last.waitFor();
      await page.keyboard.press('ArrowDown');
      await page.keyboard.press('ArrowDown');
      await expect(last).toBeFocused();
      await page.keyboard.press('m');
      await page.getByRole('button', { name: 'Mark as played' }).focus();
      await page.keyboard.press('Enter');
      await expect(page.locator(':focus')).toHaveAccessibleName(/^1\. New Batteries/);
    });

    test('a remote reaches the seasons, the episodes and the menu', async ({ page, servers }) => {
      await openItem(page, form, servers.Den, 'Series', SHOW);
      await expect(button(page, 'Resume S2 · E4')).toBeFocused();
      await page.getByLabel('Season 2', { exact: true }).waitFor();
      await page.keyboard.press('ArrowDown');
      await expect(page.locator(':focus')).toHaveAccessibleName('Season 2');
      // The episodes begin where the button above goes on.
      const next = button(page, /^4\. The Bell at Skerry Point/);
      await expect(next).toBeVisible();
      await page.keyboard.press('ArrowDown');
      await expect(next).toBeFocused();
      await expect(next).toBeInViewport({ ratio: 0.9 });
      await steer(page, 'ArrowUp', 'Season 2');
      await steer(page, 'ArrowLeft', 'Season 1');
      await page.keyboard.press('Enter');
      const episode = button(page, /^1\. Low Water/);
      await expect(episode).toBeVisible();
      await page.keyboard.press('ArrowDown');
      await expect(episode).toBeFocused();

      await steer(page, 'ArrowUp', 'Resume S2 · E4');
      await steer(page, 'ArrowRight', 'More');
      await page.keyboard.press('Enter');
      await expect(page.locator(':focus')).toHaveAccessibleName('Play');
      await page.keyboard.press('Escape');
      await expect(page.locator(':focus')).toHaveAccessibleName('More');

      // Home's own menus know that the show's page, which a link opened, is no longer there.
      await page.keyboard.press('Escape');
      await expect(page.locator(':focus')).toHaveAccessibleName('Resume');
      await page.keyboard.press('ArrowDown');
      await expect(page.locator(':focus')).toHaveAccessibleName(/^Arcadia Drowned/);
      await page.keyboard.press('ArrowRight');
      await expect(page.locator(':focus')).toHaveAccessibleName(/^The Tidewardens/);
      await page.keyboard.press('m');
      await expect(button(page, 'Go to show')).toBeVisible();
    });
  });
}
