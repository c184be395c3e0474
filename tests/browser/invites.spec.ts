import { createCanvas, loadImage } from '@napi-rs/canvas';
import { expect, type Locator, type Page } from '@playwright/test';
import { encode } from 'uqr';
import { FORMS, startAddress } from './forms';
import { signIn } from './signIn';
import { placeNear, test } from './test';

test.use(FORMS.phone.context);

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });

/** What the page hands to the system's share sheet. */
async function hearShared(page: Page): Promise<() => Promise<string>> {
  await page.addInitScript(() => {
    navigator.share = async ({ text = '' } = {}) => void sessionStorage.setItem('shared', text);
  });
  return async () => {
    await page.waitForFunction(() => sessionStorage.getItem('shared'));
    return page.evaluate(() => {
      const text = sessionStorage.getItem('shared') ?? '';
      sessionStorage.removeItem('shared');
      return text;
    });
  };
}

/** The dots of a code as a camera would see them: in the middle of each. */
async function seenDots(code: Locator, count: number): Promise<boolean[][]> {
  const picture = await loadImage(await code.screenshot());
  const canvas = createCanvas(picture.width, picture.height).getContext('2d');
  canvas.drawImage(picture, 0, 0);
  const dot = picture.width / (count + 8);
  const isDark = (x: number, y: number) =>
    (canvas.getImageData((x + 4.5) * dot, (y + 4.5) * dot, 1, 1).data[0] ?? 0) < 128;
  return Array.from({ length: count }, (_, y) => Array.from({ length: count }, (_, x) => isDark(x, y)));
}

test('somebody is invited by a link and a code, joins, and has a password of their own', async ({
  page,
  browser,
  servers,
}) => {
  const shared = await hearShared(page);
  await signIn(page, 'phone');
  await button(page, 'Profile menu').click();
  await button(page, 'Invite someone').click();
  await page.getByLabel('Name of the person').fill('Nora');
  await button(page, 'Send invite').click();
  // At home only: nobody would get in from elsewhere, unless that is what the inviter wants.
  await expect(page.getByText('Choose at least one address.').last()).toBeInViewport();
  await expect(page.getByRole('checkbox', { name: /Home network$/ })).toBeInViewport();
  await page.getByRole('checkbox', { name: 'Music' }).click();
  await page.getByRole('switch', { name: 'Allow access away from home' }).first().click();
  await button(page, 'Options').click();
  await expect(button(page, 'Options: 6 libraries')).toBeVisible();
  await button(page, 'Send invite').click();
  const sentLink = async () => /https:\S+/.exec(await shared())?.[0] ?? '';
  await sentLink();
  // The page has forgotten what was chosen, and the invite still knows it.
  await page.reload();
  await button(page, 'Send the invite for Nora again').click();
  const link = await sentLink();

  const { data, size } = encode(link, { ecc: 'M', border: 0 });
  const code = page.getByRole('img', { name: 'QR code of the invite to Den' });
  expect(await seenDots(code, size)).toEqual(data.map((row) => row.map(Boolean)));
  await expect(page.getByText('Pending invites · 1')).toBeVisible();

  const context = await browser.newContext(FORMS.phone.context);
  const guest = await context.newPage();
  await placeNear(guest, servers);
  await guest.goto(`${startAddress('phone')}&link=${encodeURIComponent(link)}`);
  await expect(guest.getByText('admin invited you. You join as Nora.')).toBeVisible();
  await button(guest, 'Join').click();
  await guest.getByLabel('New password', { exact: true }).fill('northern lights');
  await guest.keyboard.press('Enter');
  await guest.keyboard.type('northern light');
  await button(guest, 'Save password').click();
  await expect(guest.getByText('The two passwords are not the same.')).toBeVisible();
  await guest.getByLabel('New password again').fill('northern lights');
  await button(guest, 'Save password').click();
  await expect(guest.getByText('Recently added in Films')).toBeVisible();
  await guest.goto(startAddress('phone', '/libraries'));
  await expect(button(guest, 'Films').first()).toBeVisible();
  await expect(button(guest, 'Music')).toHaveCount(0);

  // Used once, the link is worth nothing, and nobody who is in needs another.
  await guest.goto(`${startAddress('phone')}&link=${encodeURIComponent(link)}`);
  await button(guest, 'Join').click();
  await expect(guest.getByText('Nora is signed in to Den on this device.')).toBeVisible();
  await context.close();
});

for (const form of ['tv', 'tv-classic'] as const)
  test.describe(form, () => {
    test.use(FORMS[form].context);
    test('an invite sent by remote: the focus goes on to its card', async ({ page, servers }) => {
      await signIn(page, form);
      const { Id } = await (await fetch(`${servers.Den}/System/Info/Public`)).json();
      await page.goto(startAddress(form, `/invite/${Id}`));
      await page.getByLabel('Name of the person').fill('Nora');
      await button(page, 'Send invite').press('Enter');
      const address = page.getByRole('checkbox', { name: /Home network$/ });
      await expect(address).toBeFocused();
      await expect(page.getByRole('checkbox', { name: 'Music' })).toBeAttached();
      await expect(address).toBeInViewport({ ratio: 1 });
      await page.keyboard.press('Enter');
      await button(page, 'Send invite').press('Enter');
      await expect(button(page, 'Done')).toBeFocused();
      await page.keyboard.press('ArrowDown');
      await expect(page.getByLabel('Name of the person')).toBeFocused();
    });
  });
