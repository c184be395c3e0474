import { expect, type Page } from '@playwright/test';
import { FORMS, startAddress } from './forms';
import { signIn } from './signIn';
import { placeNear, test } from './test';

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const field = (page: Page, name: string) => page.getByLabel(name, { exact: true });

test.describe('phone', () => {
  test.use(FORMS.phone.context);

  test('a typed address leads to the account, which is still there after a restart', async ({
    page,
    servers,
  }) => {
    await page.goto(startAddress('phone'));
    await field(page, 'Server address').fill('localhost:1');
    await button(page, 'Continue').click();
    await expect(page.getByRole('alert')).toHaveText(/^Cannot reach the server\. /);
    await field(page, 'Server address').fill(` ${servers.Den.replace('http://', '').toUpperCase()}/web/ `);
    await page.keyboard.press('Enter');

    await field(page, 'Username').fill('admin');
    await field(page, 'Password').fill('wrong');
    await button(page, 'Sign in').click();
    await expect(page.getByRole('alert')).toHaveText('Wrong username or password.');
    await field(page, 'Password').fill('admin');
    await page.keyboard.press('Enter');
    await expect(page).not.toHaveURL(/sign-in/);

    await page.reload();
    await button(page, 'Profile menu').click();
    await page.getByRole('button', { name: /^admin on Den, / }).waitFor();
  });
});

for (const form of ['tv', 'tv-classic'] as const) {
  test.describe(form, () => {
    test.use(FORMS[form].context);

    test('by remote, with a code that a phone approves', async ({ page, servers, browser }) => {
      const phone = await browser.newPage(FORMS.phone.context);
      await placeNear(phone, servers);
      await signIn(phone, 'phone', 'family');

      await page.goto(startAddress(form));
      const den = page.getByRole('button', { name: 'Den' });
      await den.waitFor();
      await press(page, 'ArrowDown', den);
      await page.keyboard.press('Enter');
      await expect(field(page, 'Username')).toBeFocused();
      for (const text of ['family', 'wrong']) {
        await page.keyboard.type(text);
        await page.keyboard.press('Enter');
      }
      // Whoever mistyped is where it is mended.
      await expect(field(page, 'Password')).toBeFocused();
      await press(page, 'ArrowDown', button(page, 'Use Quick Connect'));
      await page.keyboard.press('Enter');
      const code = (await page.getByLabel(/^Code \d/).textContent()) ?? '';

      await phone.goto(`/quick-connect?code=${code}`);
      await button(phone, 'Approve').click();
      await phone.getByText(`Code ${code} is approved. The other device now signs in as family.`).waitFor();
      await page.getByRole('menu', { name: 'Menu' }).waitFor();
      await phone.close();
    });

    test('by remote, with a password', async ({ page }) => {
      await page.goto(startAddress(form));
      const den = page.getByRole('button', { name: 'Den' });
      await den.waitFor();
      await press(page, 'ArrowDown', den);
      await page.keyboard.press('Enter');
      await expect(field(page, 'Username')).toBeFocused();
      await page.keyboard.type('guest');
      await page.keyboard.press('Enter');
      await expect(field(page, 'Password')).toBeFocused();
      // Guests have none.
      await page.keyboard.press('Enter');
      await page.getByRole('menu', { name: 'Menu' }).waitFor();
    });
  });
}

/** Presses a key of the remote until the focus has arrived. */
async function press(page: Page, key: string, target: ReturnType<Page['locator']>) {
  for (let steps = 0; steps < 10; steps++) {
    if (await target.evaluate((element) => element === document.activeElement)) return;
    await page.keyboard.press(key);
    await page.waitForTimeout(100);
  }
  await expect(target).toBeFocused();
}
