import { expect, type Page } from '@playwright/test';
import { FORMS } from './forms';
import { signIn } from './signIn';
import { test } from './test';

const menu = (page: Page) => page.getByRole('menu', { name: 'Menu' });
const entry = (page: Page, name: string) => menu(page).getByRole('menuitem', { name, exact: true });
/** Labels are drawn only while the menu is open. */
const label = (page: Page) => menu(page).getByText('Home', { exact: true });

async function enterMenu(page: Page) {
  const inMenu = menu(page).locator(':focus');
  for (let steps = 0; steps < 10 && !(await inMenu.count()); steps++) await page.keyboard.press('ArrowLeft');
  await expect(label(page)).toBeVisible();
}

for (const form of ['tv', 'tv-classic'] as const) {
  test.describe(form, () => {
    test.use(FORMS[form].context);

    test('the menu opens with the focus, changes the page and gives the focus back', async ({ page }) => {
      await signIn(page, form);
      await page.locator(':focus', { hasText: 'Resume' }).waitFor();
      await enterMenu(page);
      await expect(entry(page, 'Home')).toBeFocused();
      await page.keyboard.press('ArrowDown');
      await expect(entry(page, 'Search')).toBeFocused();
      await page.keyboard.press('ArrowDown');
      await expect(entry(page, 'Library')).toBeFocused();
      await page.keyboard.press('Enter');
      await expect(page).toHaveURL(/\/libraries$/);
      await expect(label(page)).toHaveCount(0);
      await expect(menu(page).locator(':focus')).toHaveCount(0);

      await enterMenu(page);
      await expect(entry(page, 'Library')).toBeFocused();
      await page.keyboard.press('Escape');
      await expect(label(page)).toHaveCount(0);
      await expect(page).toHaveURL(/\/libraries$/);
      await expect(menu(page).locator(':focus')).toHaveCount(0);
    });
  });
}
