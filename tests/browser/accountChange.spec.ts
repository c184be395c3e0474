import { expect } from '@playwright/test';
import { FORMS } from './forms';
import { enterAccount, signIn } from './signIn';
import { test } from './test';

test.use(FORMS.phone.context);

test('an account leaves no page behind, neither in the tabs nor in the history', async ({ page }) => {
  await signIn(page, 'phone', 'admin');
  await page.goto('/libraries');
  await page.goto('/item/1?name=Secret');
  await page.goto('/add-account');
  await enterAccount(page, 'Den', 'family', 'family');

  const home = () => expect(page).toHaveURL(/\/$/);
  await home();
  await page.getByRole('tab', { name: 'Library' }).click();
  await expect(page).toHaveURL(/\/libraries$/);
  for (let step = 0; step < 2; step++) {
    await page.goBack();
    await home();
  }
  await page.goForward();
  await page.goForward();
  await expect(page).toHaveURL(/\/libraries$/);
});
