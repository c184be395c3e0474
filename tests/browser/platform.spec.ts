import { expect, type Page, test } from '@playwright/test';
import { servePlatformPage } from './platform/bundle';

test.use({ viewport: { width: 1280, height: 720 } });

async function open(page: Page, scene: string, device = 'tv') {
  const origin = await servePlatformPage(page.context());
  await page.goto(`${origin}/${scene}?device=${device}`);
  await page.getByRole('button').first().waitFor();
}

const focused = (page: Page) =>
  page.evaluate(() => document.activeElement?.textContent || document.activeElement?.tagName || '');

async function walk(page: Page, keys: string) {
  const seen: string[] = [];
  for (const key of keys.split(' ')) {
    await page.keyboard.press(key.length > 1 && !/^(Up|Down|Left|Right)$/.test(key) ? key : `Arrow${key}`);
    seen.push(await focused(page));
  }
  return seen.join(' ');
}

test('arrow keys move by what lies next, guides remember, and a trapped side holds', async ({ page }) => {
  await open(page, 'grid');
  await page.getByRole('button', { name: 'a1' }).focus();
  expect(await walk(page, 'Right Right Right Down Down Left')).toBe('a2 a3 a3 b3 c3 c2');
  expect(await walk(page, 'Left Left Down Right')).toBe('c1 menu1 menu2 c1');
  expect(await walk(page, 'Left')).toBe('menu2');
});

test('the focus passes by what is hidden or covered, and leaves a text at its ends', async ({ page }) => {
  await open(page, 'obstacles');
  expect(await focused(page)).toBe('start');
  expect(await walk(page, 'Down Left Down Up')).toBe('INPUT INPUT end INPUT');
  await page.keyboard.type('x y');
  await expect(page.getByRole('textbox')).toHaveValue(/x y/);
});

test('a view that the user can scroll follows the focus; one that the app scrolls is left to it', async ({
  page,
}) => {
  await open(page, 'scrolling');
  await page.getByRole('button', { name: 'free0' }).focus();
  await walk(page, 'Down Down Down Down Down');
  await expect(page.getByRole('button', { name: 'free5' })).toBeInViewport({ ratio: 1 });
  await page.getByRole('button', { name: 'driven0' }).focus();
  expect(await walk(page, 'Down Down Down Down Down Down')).toMatch(/driven6$/);
  expect(await page.getByTestId('driven').evaluate((view) => view.scrollTop)).toBe(0);
});

const log = (page: Page) => page.evaluate(() => scene.log.splice(0));

test('an alert takes the keys, answers, and gives the focus back', async ({ page }) => {
  await open(page, 'dialogs');
  await page.getByRole('button', { name: 'ask' }).first().focus();
  await page.keyboard.press('Enter');
  await expect(page.getByRole('alertdialog')).toBeVisible();
  expect(await focused(page)).toBe('Cancel');
  await log(page);
  expect(await walk(page, 'Right Up Enter')).toBe('Remove Remove ask');
  expect(await log(page)).toEqual(['remove']);

  await page.keyboard.press('Enter');
  await page.keyboard.press('Escape');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  expect(await log(page)).toEqual(['select 0', 'select 1', 'dismissed']);
  await page.keyboard.press('Backspace');
  expect(await log(page)).toEqual(['back']);
});

test('one press of Back closes one thing', async ({ page }) => {
  await open(page, 'dialogs');
  await page.getByRole('button', { name: 'sheet' }).focus();
  await page.keyboard.press('Enter');
  await expect(page.getByRole('button', { name: 'inside', exact: true })).toBeFocused();
  expect(await walk(page, 'Down Enter')).toBe('ask inside Cancel');
  await page.keyboard.press('Escape');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  await expect(page.getByRole('dialog')).toBeVisible();
  await page.keyboard.press('Backspace');
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await expect(page.getByRole('button', { name: 'sheet' })).toBeFocused();
  expect(await log(page)).not.toContain('back');
});

test('a long press is told once, and presses nothing when it ends', async ({ page }) => {
  await open(page, 'dialogs');
  await page.getByRole('button', { name: 'sheet' }).focus();
  await page.keyboard.down('Enter');
  await expect(page.getByRole('button', { name: 'inside', exact: true })).toBeFocused();
  await page.keyboard.down('Enter');
  await page.keyboard.up('Enter');
  expect(await log(page)).toEqual(['select 0', 'longSelect 0', 'longSelect 1']);
  await page.keyboard.press('ArrowLeft');
  expect(await log(page)).toEqual(['left 0', 'left 1']);
});

test('settings and secrets survive a reload, and no secret lies in the clear', async ({ page }) => {
  await open(page, 'grid');
  await page.evaluate(() => {
    const { store, secrets } = scene;
    store.set('theme', 'kept in the clear');
    secrets.setItem('token.1', 'hunter2 is the secret');
  });
  await page.waitForFunction(async () => (await indexedDB.databases()).length > 0);
  await page.reload();
  await page.getByRole('button').first().waitFor();
  const found = await page.evaluate(async () => {
    const { store, secrets } = scene;
    const db = await new Promise<IDBDatabase>((resolve) => {
      const request = indexedDB.open('quorvane TV');
      request.onsuccess = () => resolve(request.result);
    });
    const kept: string[] = [JSON.stringify({ ...localStorage }), JSON.stringify({ ...sessionStorage })];
    for (const name of db.objectStoreNames) {
      const request = db.transaction(name).objectStore(name).getAll();
      const values = await new Promise<unknown[]>((resolve) => {
        request.onsuccess = () => resolve(request.result);
      });
      for (const value of values) {
        const { data } = (value ?? {}) as { data?: ArrayBuffer };
        kept.push(data ? new TextDecoder().decode(data) : String(value));
      }
    }
    return { setting: store.getString('theme'), secret: secrets.getItem('token.1'), kept: kept.join('\n') };
  });
  expect(found.setting).toBe('kept in the clear');
  expect(found.secret).toBe('hunter2 is the secret');
  expect(found.kept).toContain('kept in the clear');
  expect(found.kept).not.toContain('hunter2');
});
