import { expect, type Page } from '@playwright/test';
import { FORMS } from './forms';
import { signIn } from './signIn';
import { test } from './test';

const focused = (page: Page) => page.locator(':focus');

async function press(page: Page, key: string, label: string | RegExp) {
  await page.keyboard.press(key);
  await expect(focused(page)).toHaveAccessibleName(label, { timeout: 15_000 });
}

for (const look of ['tv', 'tv-classic'] as const)
  test.describe(look, () => {
    test.use(FORMS[look].context);

    test('a title opened from its tile shows the focus, and what is marked as played there leaves its place to the next', async ({
      page,
    }) => {
      await signIn(page, look);
      await expect(focused(page)).toHaveAccessibleName('Resume');
      await press(page, 'ArrowDown', /^Arcadia Drowned/);
      await press(page, 'ArrowRight', /^The Tidewardens/);
      await press(page, 'ArrowRight', /^88 Steps to the Sea/);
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
      await signIn(page, look);
      await expect(focused(page)).toHaveAccessibleName('Resume');
      await press(page, 'ArrowDown', /^Arcadia Drowned/);
      await press(page, 'ArrowRight', /^The Tidewardens/);
      await press(page, 'ArrowRight', /^88 Steps to the Sea/);
      await press(page, 'Enter', /^(Play|Pause)$/);
      await page.waitForFunction(() => (document.querySelector('video')?.currentTime ?? 0) > 0);
      await expect(async () => {
        await page.keyboard.press('Escape');
        await expect(page).toHaveURL(/\/(\?.*)?$/, { timeout: 1000 });
      }).toPass();
      await expect(focused(page)).toHaveAccessibleName(/^88 Steps to the Sea/);
      await expect(focused(page)).toBeInViewport({ ratio: 0.9 });
      await press(page, 'ArrowLeft', 'Home');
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
      await page.keyboard.press('m');
      await page.getByRole('button', { name: 'Mark as played' }).focus();
      await press(page, 'Enter', /^Black Spruce/);
      await expect(focused(page)).toBeInViewport({ ratio: 0.9 });
    });
  });
