import { expect } from '@playwright/test';
import { FORMS } from './forms';
import { signIn } from './signIn';
import { test } from './test';

test.use(FORMS.phone.context);

test('an item opens in the tab in which the user is, and Back leads to that tab', async ({ page }) => {
  await signIn(page, 'phone');
  const tab = (name: string) => page.getByRole('tab', { name });
  const isShown = (name: string) => expect(tab(name)).toHaveAttribute('aria-selected', 'true');

  await tab('Library').click();
  await page.getByRole('button', { name: 'Films' }).click();
  await expect(page).toHaveURL(/\/library\//);
  await page
    .getByRole('button', { name: /^Arcadia Drowned/ })
    .first()
    .click();
  await expect(page).toHaveURL(/\/item\//);
  await isShown('Library');
  const address = page.url();
  await tab('Home').click();
  await expect(page).toHaveURL(/\/$/);
  await tab('Library').click();
  await expect(page).toHaveURL(/\/item\//);
  await tab('Library').click();
  await expect(page).toHaveURL(/\/libraries$/);

  // Opened from outside, it has the tab's first page beneath it.
  await page.goto(address);
  await isShown('Home');
  await page.getByRole('link', { name: 'Go back' }).click();
  await page.getByRole('button', { name: 'Profile menu' }).waitFor();
});
