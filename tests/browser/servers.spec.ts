import { expect, type Page } from '@playwright/test';
import { FORMS } from './forms';
import { enterAccount, signIn } from './signIn';
import { test } from './test';

test.use(FORMS.phone.context);

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });

async function openServer(page: Page, name: string): Promise<void> {
  await page.goto('/settings');
  await button(page, new RegExp(`^${name}: 1 address`)).click();
  await page.getByText('Remove server').waitFor();
}

/** The question on the screen is this one; answers it. */
async function answer(page: Page, title: string, message: string, choice: string): Promise<void> {
  const question = page.getByRole('alertdialog');
  await expect(question.getByRole('heading')).toHaveText(title);
  await expect(question.getByText(message, { exact: true })).toBeVisible();
  await question.getByRole('button', { name: choice, exact: true }).click();
}

test('accounts are added, switched and signed out; a server is removed', async ({ page, servers }) => {
  await signIn(page, 'phone');
  await page.goto('/add-account');
  await enterAccount(page, 'Barn', 'admin', 'admin');
  await button(page, 'Profile menu').click();
  await button(page, /^admin on Barn, /).click();
  await page.getByRole('radio', { name: 'admin on Den' }).click();
  await page.getByText('admin on Den', { exact: true }).waitFor();

  await openServer(page, 'Barn');
  await button(page, 'Remove server').click();
  await answer(page, 'Remove Barn?', 'All users of this server will be signed out on this device.', 'Remove');
  await page.getByText('Barn was removed').waitFor();

  await openServer(page, 'Den');
  await button(page, 'Sign admin out').click();
  await answer(page, 'Sign admin out?', 'admin will be signed out of Den on this device.', 'Sign out');
  await page.getByLabel('Server address').waitFor();
  for (const address of Object.values(servers)) {
    const requests: { path: string }[] = await (await fetch(`${address}/sandbox/requests`)).json();
    expect(requests.filter(({ path }) => path === '/Sessions/Logout')).toHaveLength(1);
  }
});

test('a session that its server ended leaves the others alone', async ({ page, servers }) => {
  await signIn(page, 'phone', 'family');
  await page.goto('/add-account');
  await enterAccount(page, 'Barn', 'admin', 'admin');
  await button(page, 'Profile menu').waitFor();
  await fetch(`${servers.Barn}/sandbox/reset`, { method: 'POST' });
  await page.reload();
  await page.getByText('Your session on Barn ended. Sign in again.').waitFor();
  await button(page, 'Sign in').click();
  await page.getByText('Barn · Jellyfin').waitFor();
  await page.goBack();
  await button(page, 'Profile menu').click();
  await button(page, /^family on Den, /).click();
  await expect(page.getByRole('radio')).toHaveCount(1);
});

test('the addresses of a server are tried, added, ordered, edited and removed', async ({ page, servers }) => {
  await signIn(page, 'phone');
  await openServer(page, 'Den');
  const second = servers.Den.replace('localhost', '127.0.0.1');
  const addresses = page.getByRole('button', { name: /^\d\. http/ });
  const add = async (address: string) => {
    await page.getByLabel('Address', { exact: true }).fill(address);
    await button(page, 'Add').click();
  };

  await button(page, 'Add address').click();
  await add(servers.Barn);
  await page
    .getByText(
      'A different Jellyfin server (Barn) answers at this address. The app does not send your sign-in there.',
    )
    .waitFor();
  await add(second);
  await expect(addresses.nth(1)).toHaveAccessibleName(
    new RegExp(`^2\\. ${second}, Home network \\(internal\\)\\. Answers in \\d+ ms\\. Edit$`),
  );

  await addresses.nth(1).click();
  await button(page, 'Move up').click();
  await expect(addresses.first()).toHaveAccessibleName(new RegExp(`${second}.*In use`));
  await addresses.first().click();
  await page.getByRole('button', { name: 'External: internet' }).click();
  await button(page, 'Save').click();
  await expect(addresses.first()).toHaveAccessibleName(/Internet \(external\)/);

  await addresses.first().click();
  await button(page, 'Remove').click();
  await expect(addresses).toHaveCount(1);
  await addresses.first().click();
  await button(page, 'Remove').click();
  await page.getByText('A server needs one address. Add another address first.').waitFor();
});
