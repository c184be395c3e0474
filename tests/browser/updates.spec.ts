import { expect, type Page } from '@playwright/test';
import { FORMS, startAddress } from './forms';
import { ServerAccess } from './serverAccess';
import { signIn } from './signIn';
import { test } from './test';

const say = (slipway: string, path: string, body: object) =>
  fetch(`${slipway}/sandbox/${path}`, { method: 'POST', body: JSON.stringify(body) });
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });

for (const form of ['tv', 'tv-classic'] as const)
  test.describe(form, () => {
    test.use(FORMS[form].context);
    test('a new version is read about, loaded and put in by remote', async ({ page, slipway }) => {
      await fetch(`${slipway}/sandbox/reset`, { method: 'POST' });
      await signIn(page, form);
      await page.goto(`${startAddress(form, '/settings')}&releases=${slipway}&build=100`);
      await button(page, 'Check for Updates…').press('Enter');
      const card = page.getByRole('dialog', { name: 'Quorvane 1.1.0 (110) is available' });
      await expect(card.getByText('You have version 1.0.0 (100).')).toBeVisible();
      await expect(button(page, 'Install')).toBeFocused();
      await page.keyboard.press('ArrowUp');
      await expect(button(page, 'Show all (6)')).toBeFocused();
      await page.keyboard.press('Enter');
      await expect(card.getByText('Smaller things')).toBeVisible();
      await page.keyboard.press('ArrowDown');
      await expect(button(page, 'Install')).toBeFocused();

      await say(slipway, 'faults', { path: 'apk$', bytes: 1000, times: 1 });
      await page.keyboard.press('Enter');
      await expect(page.getByText('The update arrived damaged.')).toBeVisible();
      await expect(button(page, 'Try again')).toBeFocused();
      await page.keyboard.press('Enter');
      await expect(page.getByText('The system installer opens. Confirm the update there.')).toBeVisible();
      // It can't be left now: Android has the word.
      await page.keyboard.press('Escape');
      await expect(page.getByRole('dialog', { name: 'Installing Quorvane 1.1.0 (110)' })).toBeVisible();
    });
  });

test.describe('tv', () => {
  test.use(FORMS.tv.context);
  test('a film from a phone hides the card of an update, which is there again after it', async ({
    page,
    slipway,
    servers,
  }) => {
    await fetch(`${slipway}/sandbox/reset`, { method: 'POST' });
    await signIn(page, 'tv');
    await page.goto(`${startAddress('tv', '/settings')}&releases=${slipway}&build=100`);
    await button(page, 'Check for Updates…').press('Enter');
    await expect(button(page, 'Install')).toBeFocused();
    const server = await ServerAccess.signIn(servers.Den);
    const tell = async (order: string) => {
      const sessions = await server.ask<{ Id: string; SupportsRemoteControl: boolean }[]>('/Sessions');
      const tv = sessions.find(({ SupportsRemoteControl }) => SupportsRemoteControl);
      await server.ask(`/Sessions/${tv?.Id}/Playing${order}`, { method: 'POST' });
    };
    await tell(`?playCommand=PlayNow&itemIds=${await server.findFilm('Thaw')}`);
    await expect(page).toHaveURL(/player/);
    await expect(button(page, 'Install')).toHaveCount(0);
    await tell('/Stop');
    await expect(button(page, 'Install')).toBeFocused();
  });
});

test.describe('phone', () => {
  test.use(FORMS.phone.context);
  test('a script over the air comes by itself and waits for a restart', async ({ page, slipway }) => {
    await fetch(`${slipway}/sandbox/reset`, { method: 'POST' });
    await say(slipway, 'script', { id: 'b2', metadata: { message: 'Better subtitles' } });
    await signIn(page, 'phone');
    await page.goto(`${startAddress('phone')}&scripts=${slipway}`);
    const card = page.getByRole('dialog', { name: 'An update is ready' });
    await expect(card.getByText('Better subtitles')).toBeVisible();
    await button(page, 'Later').click();
    await expect(card).toHaveCount(0);
    await page.goto(startAddress('phone', '/settings'));
    await expect(button(page, 'Update ready: Restart')).toBeVisible();
  });
});
