import { expect, type Page } from '@playwright/test';
import { FORMS, startAddress } from './forms';
import { ServerAccess } from './serverAccess';
import { signIn } from './signIn';
import { test } from './test';

const film = (page: Page, number: number) => page.getByLabel(new RegExp(`^Film ${number},`));
const films = (page: Page) => page.getByLabel(/^Film /);

test.describe('phone', () => {
  test.use(FORMS.phone.context);

  test('a grid of 20,000 films scrolls to its end with few of them mounted', async ({ page }) => {
    await signIn(page, 'phone');
    await page.goto(startAddress('phone', '/dev/gallery?group=Grid'));
    await expect(film(page, 1)).toBeVisible({ timeout: 30_000 });
    await film(page, 1).evaluate(async (tile) => {
      let list = tile.parentElement;
      while (list && getComputedStyle(list).overflowY !== 'auto') list = list.parentElement;
      for (let at = 0; at < 20; at++) {
        if (list) list.scrollTop = at < 10 ? at * 3000 : list.scrollHeight;
        await new Promise((done) => setTimeout(done, 50));
      }
    });
    await expect(film(page, 20_000)).toBeInViewport();
    expect(await films(page).count()).toBeLessThan(150);
  });

  test('a phone that is turned shows the same films as before', async ({ page }) => {
    await signIn(page, 'phone');
    await page.goto(startAddress('phone', '/dev/gallery?group=Grid'));
    await film(page, 1).hover({ timeout: 30_000 });
    await page.mouse.wheel(0, 6000);
    await expect(film(page, 80)).toBeInViewport();
    await page.setViewportSize({ width: 915, height: 412 });
    const top = (number: number) => film(page, number).evaluate((tile) => tile.getBoundingClientRect().top);
    // Five in a row, where there were three.
    await expect.poll(async () => (await top(80)) - (await top(76))).toBe(0);
    await expect(film(page, 80)).toBeInViewport();
  });
});

test.describe('tv', () => {
  test.use(FORMS.tv.context);

  test('a grid keeps up with a held key, row by row', async ({ page }) => {
    await signIn(page, 'tv');
    await page.goto(startAddress('tv', '/dev/gallery?group=Grid'));
    await expect(film(page, 1)).toBeFocused({ timeout: 30_000 });
    for (let row = 0; row < 40; row++) {
      await page.keyboard.press('ArrowDown');
      await page.waitForTimeout(60);
    }
    await expect(film(page, 40 * 7 + 1)).toBeFocused();
    await expect(film(page, 40 * 7 + 1)).toBeInViewport({ ratio: 1 });
    expect(await films(page).count()).toBeLessThan(100);
  });

  test('the last row leaves the edge of the screen when further titles come', async ({ page, servers }) => {
    let answer = () => {};
    const held = new Promise<void>((resolve) => {
      answer = resolve;
    });
    await page.route(/\/Items\?.*startIndex=/, async (route) => {
      const url = new URL(route.request().url());
      if (url.searchParams.get('startIndex') === '0') url.searchParams.set('limit', '28');
      else await held;
      await route.continue({ url: url.href });
    });
    await signIn(page, 'tv');
    const films = await (await ServerAccess.signIn(servers.Den)).findLibrary('Films');
    await page.goto(startAddress('tv', `/library/${films}`));
    const focused = page.locator(':focus');
    await expect(focused).toHaveAccessibleName(/^88 Steps/);
    const top = async () => (await focused.boundingBox())?.y ?? 0;
    for (let row = 1; row < 4; row++) {
      const before = await focused.getAttribute('aria-label');
      await page.keyboard.press('ArrowDown');
      await expect(focused).not.toHaveAccessibleName(before ?? '');
    }
    await expect.poll(top).toBeGreaterThan(500);
    answer();
    await expect.poll(top).toBeLessThan(400);
  });
});
