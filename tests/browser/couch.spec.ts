import { expect, type Page } from '@playwright/test';
import { FORMS, type Form } from './forms';
import { signIn } from './signIn';
import { test } from './test';

const focused = (page: Page) => page.locator(':focus');

/** No thumb is faster (ms). A key in the very moment in which the focus moves would still count for the old place. */
const THUMB_MS = 100;
/** And it holds a key down for a moment, in which the focus has moved but the app knows of no key. */
const HELD_MS = 80;

async function press(page: Page, key: string, label: string | RegExp) {
  await page.waitForTimeout(THUMB_MS);
  await page.keyboard.press(key, { delay: HELD_MS });
  await expect(focused(page)).toHaveAccessibleName(label, { timeout: 30_000 });
}

/** Leaves the focus within the first row of Home. */
async function signInToThirdTile(page: Page, look: Form) {
  await signIn(page, look);
  await expect(focused(page)).toHaveAccessibleName('Resume');
  await press(page, 'ArrowDown', /^Arcadia Drowned/);
  await press(page, 'ArrowRight', /^The Tidewardens/);
  await press(page, 'ArrowRight', /^88 Steps to the Sea/);
}

for (const look of ['tv', 'tv-classic'] as const)
  test.describe(look, () => {
    test.use(FORMS[look].context);

    test('a title opened from its tile shows the focus, and what is marked as played there leaves its place to the next', async ({
      page,
    }) => {
      await signInToThirdTile(page, look);
      await page.keyboard.press('m');
      await page.getByRole('button', { name: 'Mark as played' }).focus();
      await press(page, 'Enter', /^بستان الملح القديم/);

      await press(page, 'ArrowLeft', /^The Tidewardens/);
      await press(page, 'ArrowLeft', /^Arcadia Drowned/);
      await press(page, 'ArrowLeft', 'Home');
      await press(page, 'ArrowDown', 'Search');
      await press(page, 'ArrowDown', 'Library');
      await press(page, 'Enter', /^Films/);
      await press(page, 'Enter', /^88 Steps to the Sea/);
      await press(page, 'ArrowRight', /^The Accidental Monk/);
      await press(page, 'Enter', 'Play');
      await expect(page.locator(':focus > * > *').first()).toHaveCSS(
        'background-color',
        'rgb(255, 255, 255)',
      );
      await press(page, 'ArrowDown', /./);
      await press(page, 'ArrowUp', 'Play');
      await press(page, 'Escape', /^The Accidental Monk/);
    });

    test('what was just watched comes first in its row, and the row goes there with the focus', async ({
      page,
    }) => {
      await signInToThirdTile(page, look);
      await press(page, 'Enter', /^(Play|Pause)$/);
      await page.waitForFunction(() => (document.querySelector('video')?.currentTime ?? 0) > 0);
      await expect(async () => {
        await page.keyboard.press('Escape');
        await expect(page).toHaveURL(/\/(\?.*)?$/, { timeout: 1000 });
      }).toPass();
      await expect(focused(page)).toHaveAccessibleName(/^88 Steps to the Sea/);
      await expect(focused(page)).toBeInViewport({ ratio: 0.9 });
      // Its place in the row changes when the server's answer is there.
      await expect(async () => {
        await page.keyboard.press('ArrowLeft');
        await expect(focused(page)).toHaveAccessibleName('Home', { timeout: 1000 });
      }).toPass({ timeout: 15_000 });
    });

    test('a row that goes with its only title leaves the focus to the next row', async ({ page }) => {
      await page.route(/\/UserItems\/Resume/, async (route) => {
        const response = await route.fetch();
        const answer = await response.json();
        const Items = answer.Items.filter(({ Name }: { Name: string }) => Name === '88 Steps to the Sea');
        await route.fulfill({ response, json: { ...answer, Items, TotalRecordCount: Items.length } });
      });
      await signIn(page, look);
      await expect(focused(page)).toHaveAccessibleName('Resume');
      await press(page, 'ArrowDown', /^88 Steps to the Sea/);
      await expect(page.getByRole('button', { name: /^Black Spruce/ }).first()).toBeVisible();
      await page.keyboard.press('m');
      await page.getByRole('button', { name: 'Mark as played' }).focus();
      await press(page, 'Enter', /^Black Spruce/);
      await expect(focused(page)).toBeInViewport({ ratio: 0.9 });
    });

    test('where nothing was watched yet, Home begins at its newest titles, though their libraries come late', async ({
      page,
    }) => {
      await page.route(/\/(Resume|NextUp|Recommendations)\?|CommunityRating/, (route) =>
        route.fulfill({ json: /Recomm/.test(route.request().url()) ? [] : { Items: [] } }),
      );
      await page.route(/\/UserViews\?/, async (route) => {
        await page.getByText('Genres').waitFor();
        await route.continue();
      });
      await signIn(page, look);
      await expect(focused(page)).toHaveAccessibleName(/^Dunes of Paper/);
    });

    test('a key pressed while a title opens stays on its page, and Back leads to the tile', async ({
      page,
    }) => {
      await signIn(page, look);
      await expect(focused(page)).toHaveAccessibleName('Resume');
      await press(page, 'ArrowDown', /^Arcadia Drowned/);
      await press(page, 'ArrowDown', /^Black Spruce/);
      await press(page, 'ArrowDown', /^(?!Black Spruce|Loading)/);
      const tile = await focused(page).getAttribute('aria-label');
      for (const pause of [0, 50, 100, 200]) {
        // Nobody opens a title in the moment in which the last one closes.
        await page.waitForTimeout(300);
        await page.keyboard.press('Enter');
        await page.waitForTimeout(pause);
        await page.keyboard.press('ArrowUp');
        await expect(focused(page)).toHaveAccessibleName(/^(Play|Resume)/);
        await press(page, 'Escape', tile ?? '');
      }
    });

    for (const [what, lists] of [
      ['libraries', /\/(UserViews|Resume|NextUp|Items|Genres|Latest|Recommendations)\?/],
      ['titles', /\/(Resume|NextUp|Items|Genres|Latest|Recommendations)\?/],
    ] as const)
      test(`a server without ${what}: the focus is on Refresh, then on what to resume`, async ({ page }) => {
        let empty = true;
        await page.route(lists, (route) => {
          if (!empty) return route.continue();
          const none = { Items: [], TotalRecordCount: 0, StartIndex: 0 };
          return route.fulfill({ json: /Latest|Recomm/.test(route.request().url()) ? [] : none });
        });
        await signIn(page, look);
        await expect(page.getByText(`No ${what} yet`)).toBeVisible();
        await expect(focused(page)).toHaveAccessibleName('Refresh', { timeout: 15_000 });
        empty = false;
        await press(page, 'Enter', 'Resume');
        await expect(focused(page)).toBeInViewport({ ratio: 0.9 });
      });

    test('a page with nothing but a text field has the focus, also after Retry', async ({ page }) => {
      await signIn(page, look);
      await expect(focused(page)).toHaveAccessibleName('Resume');
      const isOn = /\/QuickConnect\/Enabled/;
      await page.route(isOn, (route) => route.fulfill({ status: 500 }));
      await press(page, 'ArrowLeft', 'Home');
      for (const entry of ['Search', 'Library', 'Music', 'Live TV', 'Settings'])
        await press(page, 'ArrowDown', entry);
      await press(page, 'Enter', 'Check again');
      await press(page, 'ArrowDown', 'Quick Connect');
      await press(page, 'Enter', 'Retry');
      await page.unroute(isOn);
      await press(page, 'Enter', 'Quick Connect code');
    });

    test('Music waits for its first row where Enter does no harm; a page of Settings stays in Settings', async ({
      page,
    }) => {
      await signIn(page, look);
      await expect(focused(page)).toHaveAccessibleName('Resume');
      let answer = () => {};
      const held = new Promise<void>((resolve) => {
        answer = resolve;
      });
      await page.route(/\/Items\?.*sortBy=DatePlayed/i, async (route) => {
        await held;
        await route.continue();
      });
      await press(page, 'ArrowLeft', 'Home');
      for (const entry of ['Search', 'Library', 'Music']) await press(page, 'ArrowDown', entry);
      await press(page, 'Enter', 'Home');
      await expect(focused(page)).toHaveRole('tab');
      const later = page.getByRole('heading', { name: 'Recently added', exact: true });
      await expect(
        later.locator('xpath=following::*[starts-with(@aria-label, "Out of Office")][1]'),
      ).toBeVisible();
      await expect(focused(page)).toHaveRole('tab');
      answer();
      await expect(focused(page)).toHaveAccessibleName(/^Undercurrent/);

      await press(page, 'ArrowLeft', 'Music');
      await press(page, 'ArrowDown', 'Live TV');
      await press(page, 'ArrowDown', 'Settings');
      await page.keyboard.press('Enter');
      await page.getByRole('button', { name: /^Den: / }).focus();
      await press(page, 'Enter', 'Check again');
      await press(page, 'ArrowLeft', 'Settings');
      await press(page, 'Enter', /^Den: /);
    });
  });
