import { expect, type Page } from '@playwright/test';
import { FORMS } from './forms';
import { signIn } from './signIn';
import { test } from './test';

const OFFLINE = 'Offline. Showing downloaded and cached items.';

const headings = (page: Page) => page.getByRole('heading').locator('visible=true').allTextContents();

/** The name of the first film below the header: a list reuses its tiles, so that their order in the page tells nothing. */
const firstFilm = (page: Page) =>
  page
    .getByRole('button', { name: /, (19|20)\d\d/ })
    .locator('visible=true')
    .evaluateAll((tiles) => {
      const place = (tile: Element) => {
        const { x, y } = tile.getBoundingClientRect();
        return Math.round(y) * 10_000 + x;
      };
      const shown = tiles.filter((tile) => tile.getBoundingClientRect().y > 64);
      return shown.sort((a, b) => place(a) - place(b))[0]?.getAttribute('aria-label');
    });

/** The lists that the next start finds without the server, by their place in the cache. */
const savedLists = async (page: Page) => {
  const texts = await page.evaluate(async () => {
    const done = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve) => {
        request.onsuccess = () => resolve(request.result);
      });
    const [database] = await indexedDB.databases();
    const db = await done(indexedDB.open(database?.name ?? ''));
    const values: string[] = await done(db.transaction('values').objectStore('values').getAll());
    db.close();
    return values.filter((text) => text.startsWith('{"timestamp"'));
  });
  const saved: { hash: string }[] = texts.flatMap((index) => JSON.parse(index).queries);
  const places = saved.map(({ hash }) => JSON.parse(hash).slice(3).join(' '));
  return places.filter((place) => /^(resume|nextUp|latest) /.test(place));
};

test.describe('phone', () => {
  test.use(FORMS.phone.context);

  test('Home keeps its order, and without the server the rows that can do without it', async ({
    page,
    servers,
  }) => {
    await signIn(page, 'phone');
    await expect(page.getByText('Genres', { exact: true })).toBeAttached();
    await expect(page.getByText(/^Because you watched/).first()).toBeAttached();
    const rows = await headings(page);
    const order = [
      'Continue watching',
      'Next up',
      'Because you',
      'Continue listening',
      'Short on time',
      'Recently added in',
      'Genre of the day',
      'Genres',
    ];
    const found = rows.map((row) => order.find((start) => row.startsWith(start)));
    expect([...new Set(found.filter((it) => !!it))]).toEqual(order);

    const kept = rows.filter((row) => !/^(Because|Directed|Starring|More like|Short|Genre)/.test(row));
    await expect.poll(() => savedLists(page)).toHaveLength(kept.length);
    await page.route(`${servers.Den}/**`, (route) => route.abort('connectionrefused'));
    await page.reload();
    await expect(page.getByText(OFFLINE)).toBeVisible();
    await expect(page.getByText('Short on time')).toHaveCount(0);
    // The rows below the screen come after those on it.
    await expect.poll(() => headings(page)).toEqual(kept);
  });

  test('a server that wakes up slowly is waited for behind the saved Home', async ({ page, servers }) => {
    await signIn(page, 'phone');
    await expect.poll(() => savedLists(page)).toContain('resume Video');
    let wake = () => {};
    const awake = new Promise<void>((resolve) => {
      wake = resolve;
    });
    await page.route(`${servers.Den}/**`, async (route) => {
      await awake;
      await route.continue();
    });
    await page.reload();
    await expect(page.getByText('Continue watching')).toBeVisible();
    // Longer than the choice between several addresses takes.
    await page.waitForTimeout(2500);
    await expect(page.getByText(OFFLINE)).toHaveCount(0);
    const answer = page.waitForResponse(/Users\/Me/);
    wake();
    await answer;
    await expect(page.getByText(OFFLINE)).toHaveCount(0);
  });

  test('with its first row Home is as long as with all', async ({ page }) => {
    await signIn(page, 'phone');
    await expect(page.getByText('Genres', { exact: true })).toBeAttached();
    const length = () =>
      page.evaluate(() => Math.max(...[...document.querySelectorAll('div')].map((it) => it.scrollHeight)));
    await page.waitForLoadState('networkidle');
    let whole = 0;
    // Rows that still come in change it.
    await expect(async () => {
      whole = await length();
      await page.waitForTimeout(1000);
      expect(await length()).toBe(whole);
    }).toPass();
    await page.addInitScript(() => {
      const look = () => {
        if (!document.body?.textContent.includes('Continue watching')) return requestAnimationFrame(look);
        const lengths = [...document.querySelectorAll('div')].map((it) => it.scrollHeight);
        document.body.dataset.firstLength = String(Math.max(...lengths));
      };
      requestAnimationFrame(look);
    });
    await page.reload();
    await expect(page.locator('body')).toHaveAttribute('data-first-length', String(whole));
  });

  test('a library can be sorted and filtered, and Back leads to the same place', async ({ page }) => {
    await signIn(page, 'phone');
    await page.getByRole('tab', { name: 'Library' }).click();
    await page.getByRole('button', { name: 'Films' }).click();
    await expect.poll(() => firstFilm(page)).toBeTruthy();
    const first = await firstFilm(page);

    await page.getByRole('button', { name: 'Sort by Name, ascending' }).click();
    await page.getByRole('radio', { name: 'Release date' }).click();
    await expect(page.getByRole('button', { name: 'Sort by Release date, ascending' })).toBeVisible();
    await expect.poll(() => firstFilm(page)).not.toBe(first);

    await page.mouse.move(200, 500);
    await page.mouse.wheel(0, 1800);
    await page.waitForTimeout(500);
    const place = page.getByRole('button', { name: (await firstFilm(page)) ?? '', exact: true });
    const before = await place.boundingBox();
    await place.click();
    await expect(page).toHaveURL(/\/item\//);
    await page.goBack();
    await expect.poll(() => place.boundingBox()).toEqual(before);

    await page.mouse.wheel(0, -3000);
    await page.getByRole('button', { name: 'Favourites' }).click();
    await page.getByRole('button', { name: 'All', exact: true }).click();
    await page.getByRole('radio', { name: 'Played', exact: true }).click();
    await page.getByRole('button', { name: 'Year', exact: true }).click();
    await page.getByRole('checkbox').last().click();
    await page.getByRole('button', { name: 'Done' }).click();
    await expect(page.getByText('Nothing matches these filters')).toBeVisible();
    await page.getByRole('button', { name: 'Clear filters' }).click();
    await expect.poll(() => firstFilm(page)).toBe(first);
  });
});

test.describe('tv', () => {
  test.use(FORMS.tv.context);

  test('the billboard follows the resting focus, and a preview plays until the next press', async ({
    page,
  }) => {
    await signIn(page, 'tv');
    await expect(page.getByRole('button', { name: /^(Resume|Play)/ })).toBeFocused();
    const title = page.getByRole('heading').first();
    const video = page.locator('video');
    await expect(video).toHaveJSProperty('paused', false);

    await page.keyboard.press('ArrowDown');
    await expect(video).toHaveJSProperty('paused', true);
    for (let steps = 0; steps < 3; steps++) await page.keyboard.press('ArrowRight');
    const focused = page.locator(':focus');
    const name = (await focused.getAttribute('aria-label')) ?? '';
    await expect(title).toHaveAccessibleName(name.split(',')[0] ?? '');

    await page.keyboard.press('ArrowDown');
    await page.keyboard.press('ArrowDown');
    await expect.poll(async () => (await focused.boundingBox())?.y).toBeLessThan(700);
  });

  test('the billboard shows what its button plays, also when that changes under the focus', async ({
    page,
  }) => {
    await signIn(page, 'tv');
    const resume = page.getByRole('button', { name: /^Resume/ });
    const title = page.getByRole('heading').first();
    await expect(resume).toBeFocused();
    await expect(title).toHaveAccessibleName('Arcadia Drowned');
    await expect.poll(() => savedLists(page)).toContain('resume Video');
    let answer = () => {};
    const held = new Promise<void>((resolve) => {
      answer = resolve;
    });
    await page.route(/\/UserItems\/Resume/, async (route) => {
      await held;
      const response = await route.fetch();
      const json = await response.json();
      await route.fulfill({ response, json: { ...json, Items: json.Items.toReversed() } });
    });
    // What it holds isn't asked for again at once.
    await page.addInitScript(() => {
      const now = Date.now;
      Date.now = () => now() + 10 * 60_000;
    });
    await page.reload();
    await expect(resume).toBeFocused();
    answer();
    await expect(title).toHaveAccessibleName('The Quiet Between Trains');
  });
});
