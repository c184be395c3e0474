import { type Page, expect as quickExpect } from '@playwright/test';
import { FORMS, type Form, startAddress } from './forms';
import { signIn } from './signIn';
import { test } from './test';

/** A picture may take its time to come. */
const expect = quickExpect.configure({ timeout: 30_000 });
test.describe.configure({ timeout: 180_000 });

/** The films and series of the sandbox's provider, as their user sees them. */
class Catalogue {
  constructor(readonly page: Page) {}

  button = (name: string | RegExp) =>
    this.page.getByRole('button', { name, exact: true }).filter({ visible: true });

  /** Signs in, adds the provider and opens a page of Live TV. */
  async open(form: Form, provider: string, path: string, kind: 'xtream' | 'm3u' = 'xtream') {
    const tab = form.startsWith('tv') ? '(live)' : '(library)';
    await signIn(this.page, form);
    await this.page.goto(startAddress(form, `/(tabs)/${tab}/live-tv/provider?kind=${kind}`));
    if (kind === 'm3u') await this.page.getByLabel('Playlist address').fill(`${provider}/tv.m3u`);
    else {
      await this.page.getByLabel('Server address').fill(provider);
      await this.page.getByLabel('User name').fill('aerial');
      await this.page.getByLabel('Password').fill('aerial');
    }
    await this.button('Add provider').click();
    await expect(this.page.getByText('Provider added')).toBeVisible();
    await this.page.goto(startAddress(form, `/(tabs)/${tab}/live-tv${path}`));
  }

  time = () => this.page.locator('video').evaluate(({ currentTime }: HTMLVideoElement) => currentTime);

  /** Watches up to that second, or to so many seconds before the end, and leaves the player. */
  async watch(second: number) {
    await expect.poll(this.time).toBeGreaterThan(0);
    await this.page.locator('video').evaluate((it: HTMLVideoElement, to) => {
      it.currentTime = to < 0 ? it.duration + to : to;
    }, second);
    await expect.poll(this.time).toBeGreaterThan(Math.abs(second));
  }

  async leavePlayer() {
    // The first press may only put the controls away.
    await expect(async () => {
      if (this.page.url().includes('/player')) await this.page.keyboard.press('Escape');
      await quickExpect(this.page).not.toHaveURL(/player/, { timeout: 1000 });
    }).toPass();
    await expect(this.page.locator('video')).toHaveCount(0);
  }
}

test.describe('by touch', () => {
  test.use(FORMS.phone.context);

  test('a film opens without a jump, is resumed, liked, and taken out of what to go on with', async ({
    page,
    aerial,
  }) => {
    const films = new Catalogue(page);
    await films.open('phone', aerial, '');
    await films.button('Films').click();
    await films.button('All films').click();
    const tile = films.button(/^Where Rivers Are Made, 2022 · ★ 8.3$/);
    await tile.scrollIntoViewIfNeeded();
    const place = await tile.boundingBox();

    let answer = () => {};
    const held = new Promise<void>((resolve) => {
      answer = resolve;
    });
    await page.route(/get_vod_info/, async (route) => {
      await held;
      await route.continue();
    });
    await tile.click();
    const before = await films.button('Play').boundingBox();
    answer();
    await expect(page.getByText('2022 · Documentary · 1 h 42 min · ★ 8.3')).toBeVisible();
    expect(await films.button('Play').boundingBox()).toEqual(before);

    await films.button('Favourite').click();
    await expect(page.getByText('Where Rivers Are Made is in Favourites')).toBeVisible();
    await films.button('Play').click();
    await films.watch(754);
    await films.leavePlayer();
    await expect(films.button(/^Resume 12:3\d$/)).toBeVisible();
    await expect(page.getByLabel('12 percent watched', { exact: true })).toBeVisible();
    await expect(films.button('Start over')).toBeVisible();

    await page.goBack();
    expect(await films.button(/^Where Rivers Are Made, .*, 12 percent watched$/).boundingBox()).toEqual(
      place,
    );
    await page.goBack();
    const begun = films.button('Where Rivers Are Made, 89 min left, 12 percent watched');
    await begun.click({ delay: 1000 });
    await expect(page.getByText('Where Rivers Are Made is no longer in Continue watching')).toBeVisible();
    await expect(begun).toHaveCount(0);
    await films.button('Where Rivers Are Made').click();
    await expect(films.button('Play')).toBeVisible();
  });

  test('a show goes on with the episode where it was left, then with the next', async ({ page, aerial }) => {
    const series = new Catalogue(page);
    await series.open('phone', aerial, '/series');
    await page.getByPlaceholder('Search series').fill('quill');
    await series.button(/^Inspector Quill/).click();
    await expect(series.button('Play S1 E1')).toBeVisible();
    await series.button('Season 2').click();
    await series.button(/^Ash, S2 E1 · \d+ min$/).click();
    await series.watch(300);
    await series.leavePlayer();
    await expect(series.button('Resume S2 E1')).toBeVisible();

    // At its end the next one begins by itself.
    await series.button('Resume S2 E1').click();
    await expect.poll(series.time).toBeGreaterThan(302);
    await series.watch(-2);
    await expect.poll(series.time).toBeLessThan(60);
    await series.leavePlayer();
    await expect(series.button('Play S2 E2')).toBeVisible();
    await expect(series.button(/^Ash, S2 E1 · \d+ min, watched$/)).toBeVisible();
  });

  test('the films and series of a playlist play as well, also those that were loaded again', async ({
    page,
    aerial,
  }) => {
    const series = new Catalogue(page);
    await series.open('phone', aerial, '/series', 'm3u');
    await page.getByPlaceholder('Search series').fill('quill');
    await expect(series.button(/^Inspector Quill/)).toBeVisible();
    const again = series.button('Load the series again');
    await Promise.all([page.waitForResponse(/tv\.m3u/), again.click()]);
    await expect(again).toBeEnabled();
    await series.button(/^Inspector Quill/).click();
    await series.button('Play S1 E1').click();
    await series.watch(300);
    await series.leavePlayer();
    await expect(series.button('Resume S1 E1')).toBeVisible();

    await page.goto(startAddress('phone', '/(tabs)/(library)/live-tv/films'));
    await series.button('Films: Drama').click();
    await series.button(/^Wintering/).click();
    await series.button('Play').click();
    await series.watch(600);
    await series.leavePlayer();
    await expect(series.button(/^Resume 10:0\d$/)).toBeVisible();
  });

  test('what does not load says so, and loads when it is tried again', async ({ page, aerial }) => {
    const films = new Catalogue(page);
    await page.route(/player_api\.php.*get_(vod|series)/, (route) => route.fulfill({ status: 502 }));
    await films.open('phone', aerial, '/films');
    await expect(page.getByText('The films did not load')).toBeVisible();
    await expect(films.button('Edit provider')).toBeVisible();
    await page.unroute(/player_api\.php.*get_(vod|series)/);
    await films.button('Try again').click();
    await expect(films.button('Drama')).toBeVisible();
    await page.getByPlaceholder('Search films').fill('zzz');
    await expect(page.getByText('No titles match "zzz".')).toBeVisible();
  });
});

for (const form of ['tv', 'tv-classic'] as const)
  test.describe(form, () => {
    test.use(FORMS[form].context);

    test('a remote finds a film and a show, plays them and comes back to the same place', async ({
      page,
      aerial,
    }) => {
      const tv = new Catalogue(page);
      const press = async (...keys: string[]) => {
        for (const key of keys) await page.keyboard.press(key);
      };
      const focused = page.locator(':focus');
      await tv.open(form, aerial, '/films');
      await expect(tv.button('All films')).toBeFocused();
      await press('ArrowRight', 'Enter');
      await expect(focused).toHaveAccessibleName(/^The Ferryman’s Accounts/);
      await press('ArrowRight', 'ArrowRight', 'Enter');
      await expect(tv.button('Play')).toBeFocused();
      await press('Enter');
      await tv.watch(600);
      await tv.leavePlayer();
      await expect(tv.button(/^Resume 10:0\d$/)).toBeFocused();
      await press('ArrowRight', 'ArrowRight', 'Enter');
      await expect(page.getByText('What the Walls Heard is in Favourites')).toBeVisible();
      await press('Escape');
      await expect(focused).toHaveAccessibleName(/^What the Walls Heard, .* percent watched$/);
      await press('Escape');
      await expect(tv.button('Drama')).toBeFocused();
      await press('ArrowUp');
      await expect(focused).toHaveAccessibleName('What the Walls Heard');
      // Also once the shelf above has been scrolled away.
      await expect(page.getByText('Continue watching')).not.toBeInViewport();
      await page.waitForTimeout(500);
      await press('ArrowUp');
      await expect(focused).toHaveAccessibleName(/^What the Walls Heard, \d+ min left/);

      await page.goto(startAddress(form, '/(tabs)/(live)/live-tv/show/701'));
      await expect(tv.button('Play S1 E1')).toBeFocused();
      await press('ArrowDown');
      await expect(focused).toHaveAccessibleName('Season 1');
      await press('ArrowRight', 'Enter', 'ArrowDown');
      await expect(focused).toHaveAccessibleName(/^Dry Season, S2 E1/);
      await press('ArrowDown', 'Enter');
      await tv.watch(300);
      await tv.leavePlayer();
      await expect(focused).toHaveAccessibleName(/^The Survey, S2 E2 .* percent watched$/);
      await expect(tv.button('Resume S2 E2')).toBeVisible();
    });
  });
