import { expect, type Page } from '@playwright/test';
import { type Form, startAddress } from './forms';

/** Picks a server in the list of those nearby and signs in there. */
export async function enterAccount(page: Page, server: 'Den' | 'Barn', user: string, password: string) {
  await page.getByRole('button', { name: server }).first().click();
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
