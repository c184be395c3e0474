import { expect, type Locator, type Page } from '@playwright/test';
import { type Form, startAddress } from './forms';

const appears = (button: Locator) =>
  button.waitFor({ timeout: 10_000 }).then(
    () => true,
    () => false,
  );

/** Picks a server in the list of those nearby and signs in there. */
export async function enterAccount(page: Page, server: 'Den' | 'Barn', user: string, password: string) {
  // On a busy machine a server may answer too late to be found at the first look.
  await expect(async () => {
    const found = page.getByRole('button', { name: server }).first();
    if (!(await appears(found)))
      await page.getByRole('button', { name: 'Search again' }).click({ timeout: 1000 });
    await found.click({ timeout: 10_000 });
  }).toPass();
  await page.getByLabel('Username').fill(user);
  await page.getByLabel('Password').fill(password);
  await page.getByRole('button', { name: 'Sign in', exact: true }).click();
}

/** Opens the app on a form of device and signs in. */
export async function signIn(page: Page, form: Form, user = 'admin', password = user) {
  await page.goto(startAddress(form));
  await enterAccount(page, 'Den', user, password);
  await expect(page).not.toHaveURL(/sign-in/);
}
