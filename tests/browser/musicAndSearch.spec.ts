import { expect, type Page } from '@playwright/test';
import { FORMS, startAddress } from './forms';
import { ServerAccess } from './serverAccess';
import { signIn } from './signIn';
import { test } from './test';

test.describe.configure({ timeout: 180_000 });
const seen = expect.configure({ timeout: 60_000 });

const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name }).locator('visible=true');
const musicTab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true });
const field = (page: Page) => page.getByRole('textbox', { name: 'Search' });

test.describe('phone', () => {
  test.use(FORMS.phone.context);

  test('all liked songs play, also those that the list has not loaded yet', async ({ page, servers }) => {
    const server = await ServerAccess.signIn(servers.Den);
    const { Items } = await server.ask<{ Items: { Id: string }[] }>(
      '/Items?includeItemTypes=Audio&recursive=true&limit=130',
    );
    for (const { Id } of Items) await server.ask(`/UserFavoriteItems/${Id}`, { method: 'POST' });
    await signIn(page, 'phone');
    await page.getByRole('tab', { name: 'Music' }).click();
    await musicTab(page, 'Liked Songs').click();
    const count = Number.parseInt((await page.getByText(/^\d+ songs$/).textContent()) ?? '', 10);
    expect(count).toBeGreaterThanOrEqual(130);
    await button(page, 'Play').first().click();
    await button(page, /^Now playing/).click();
    await seen(button(page, `Queue, ${count - 1} up next`)).toBeVisible();
  });

  test('the Music tab opens the music, though the audiobooks come before it', async ({ page }) => {
    await signIn(page, 'phone', 'family');
    await page.getByRole('tab', { name: 'Music' }).click();
    await expect(musicTab(page, 'Albums')).toBeVisible();
  });

  test('a search is answered while typing, and kept once it was of use', async ({ page }) => {
    await signIn(page, 'phone');
    await page.getByRole('tab', { name: 'Search' }).click();
    await field(page).pressSequentially('fine thanks');
    await seen(button(page, /^Fine, Thanks, Album/)).toBeVisible();
    await button(page, /^Fine, Thanks, Album/).click();
    await expect(page).toHaveURL(/\/item\//);
    await page.goBack();
    await seen(field(page)).toHaveValue('fine thanks');
    await field(page).fill('');
    await button(page, 'Search for fine thanks').click();
    await seen(button(page, /^Fine, Thanks, Album/)).toBeVisible();

    await field(page).fill('film night');
    await seen(button(page, /^Film Night, Playlist/)).toBeVisible();
    await button(page, /^Play$/).click();
    await page.waitForFunction(() => (document.querySelector('video')?.currentTime ?? 0) > 0);
  });
});

test.describe('tv', () => {
  test.use(FORMS.tv.context);

  test('by remote: up from a song to the tabs, and from the search field to what was found', async ({
    page,
  }) => {
    await signIn(page, 'tv');
    await page.goto(startAddress('tv', '/music'));
    await seen(page.locator(':focus[aria-label*=", "]')).toBeVisible();
    await page.keyboard.press('ArrowUp');
    await seen(musicTab(page, 'Home')).toBeFocused();
    await page.keyboard.press('ArrowRight');
    await page.keyboard.press('Enter');
    await seen(button(page, /^Call It Morning/)).toBeVisible();
    await seen(musicTab(page, 'Liked Songs')).toBeFocused();
    // Up leads to the tab that is open, also where another one had the focus.
    await page.reload();
    await seen(page.locator(':focus[aria-label="Play"]')).toBeVisible();
    await page.keyboard.press('ArrowUp');
    await seen(musicTab(page, 'Liked Songs')).toBeFocused();

    await page.goto(startAddress('tv', '/search'));
    await seen(page.getByRole('button', { name: 'All', exact: true })).toBeFocused();
    await page.keyboard.press('ArrowUp');
    await seen(field(page)).toBeFocused();
    await page.keyboard.type('tidewardens');
    await seen(button(page, /^The Tidewardens, Show/)).toBeVisible();
    await page.keyboard.press('Enter');
    await seen(button(page, /^The Tidewardens, Show/)).toBeFocused();
    await page.keyboard.press('ArrowDown');
    await seen(button(page, /^The Tidewardens, 2021/)).toBeFocused();
    // Nothing more stands in this row.
    await page.keyboard.press('ArrowRight');
    await page.keyboard.press('ArrowDown');
    await seen(button(page, /A Tidewardens Winter/)).toBeFocused();
  });

  test('by remote: the focus stays in its row while that loads, and goes from "Retry" to what was found', async ({
    page,
  }) => {
    await signIn(page, 'tv');
    await page.route(/\/Items\?/, (route) => route.fulfill({ status: 500 }));
    await page.goto(startAddress('tv', '/search'));
    await seen(button(page, 'Retry')).toBeFocused();
    await page.unroute(/\/Items\?/);
    let answer = () => {};
    const answered = new Promise<void>((resolve) => {
      answer = resolve;
    });
    await page.route(/\/Items\?/, async (route) => {
      await answered;
      await route.continue();
    });
    await page.keyboard.press('Enter');
    const focused = page.locator(':focus');
    await seen(focused).toHaveAccessibleName('Loading');
    await page.keyboard.press('ArrowDown');
    answer();
    await seen(focused).toHaveAccessibleName(/, \d{4} –/);

    await page.route(/\/Items\?.*searchTerm/i, (route) => route.fulfill({ status: 500 }));
    await field(page).fill('tidewardens');
    await seen(button(page, 'Retry')).toBeVisible();
    await button(page, 'Retry').focus();
    await page.unroute(/\/Items\?.*searchTerm/i);
    await page.keyboard.press('Enter');
    await seen(button(page, /^The Tidewardens, Show/)).toBeFocused();
  });
});
