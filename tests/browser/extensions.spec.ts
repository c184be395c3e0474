import { expect, type Page } from '@playwright/test';
import type { LoggedRequest } from '../../sandbox/workbench';
import { FORMS, startAddress } from './forms';
import { ServerAccess } from './serverAccess';
import { signIn } from './signIn';
import { test } from './test';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });

const requestsOf = async (timber: string, path: RegExp): Promise<LoggedRequest[]> => {
  const log: LoggedRequest[] = await (await fetch(`${timber}/sandbox/requests`)).json();
  return log.filter((request) => path.test(request.path));
};

test.beforeEach(async ({ timber }) => {
  await fetch(`${timber}/sandbox/reset`, { method: 'POST' });
});

test.describe('phone', () => {
  test.use(FORMS.phone.context);

  test('an extension is added by its address, and gets no more than it was allowed', async ({
    page,
    servers,
    timber,
  }) => {
    await signIn(page, 'phone');
    await page.goto(startAddress('phone', '/extensions'));
    await page.getByLabel('Address').fill(timber);
    await button(page, 'Add').click();
    await page
      .getByRole('switch', { name: /can act as you/ })
      .first()
      .click();
    await button(page, 'Add').last().click();
    await button(page, /^Driftwood: localhost/).click();
    await button(page, 'Shelf: Films').click();
    await page.getByRole('radio', { name: 'Series' }).click();
    await expect(button(page, 'Shelf: Series')).toBeVisible();

    const server = await ServerAccess.signIn(servers.Den);
    await page.goto(startAddress('phone', `/item/${await server.findFilm('Arcadia Drowned')}`));
    await button(page, /^More/).first().click();
    await button(page, 'Ask for a better copy').click();
    await page.getByRole('radio', { name: '4K' }).click();
    await expect(page.getByLabel('Why?')).toHaveValue('admin would like Arcadia Drowned in 4K.');
    await button(page, 'Continue').click();
    await button(page, 'Ask').click();
    await expect(page.getByText('Arcadia Drowned is on the list.')).toBeVisible();
    const [wish] = await requestsOf(timber, /wishes/);
    expect(wish).toMatchObject({ token: null });
    expect(JSON.parse(wish?.body ?? '')).toMatchObject({ quality: '4K', tell: true });

    // Its task shows on Home, also after the app has started again.
    await button(page, /^More/).first().click();
    const started = page.waitForResponse(/\/tasks/);
    await button(page, 'Find subtitles').click();
    await (await started).finished();
    await page.goto(startAddress('phone'));
    await expect(page.getByLabel(/^Subtitles for Arcadia Drowned, /)).toBeVisible();
    await expect(page.getByText('Subtitles for Arcadia Drowned: found')).toBeVisible({ timeout: 30_000 });
  });
});

test.describe('tv', () => {
  test.use(FORMS.tv.context);

  test('a remote is enough to add one and to answer its questions', async ({ page, servers, timber }) => {
    const focused = page.locator(':focus');
    const press = async (key: string, label: string | RegExp) => {
      await page.waitForTimeout(100);
      await page.keyboard.press(key, { delay: 80 });
      await expect(focused).toHaveAccessibleName(label);
    };
    await signIn(page, 'tv');
    await page.goto(startAddress('tv', '/extensions'));
    await expect(focused).toHaveAccessibleName('Address');
    await page.keyboard.type(timber);
    await press('Enter', 'Cancel');
    await expect(page.getByText('5 settings, filled in for you')).toBeAttached();
    await press('ArrowDown', /can act as you/);
    await press('ArrowDown', /^Play media/);
    await press('ArrowDown', /^Save files/);
    await press('ArrowDown', 'Add');
    await page.keyboard.press('Enter');
    await expect(page.getByText('Driftwood is on')).toBeVisible();

    const server = await ServerAccess.signIn(servers.Den);
    await page.goto(startAddress('tv', `/item/${await server.findFilm('Arcadia Drowned')}`));
    await expect(focused).toHaveAccessibleName(/^Resume/);
    await press('m', 'Play');
    await button(page, 'Ask for a better copy').focus();
    await press('Enter', '720p');
    await press('ArrowDown', '1080p');
    await press('Enter', 'Why?');
    await press('Enter', 'Ask');
    // Back answers a question, too, and leaves the page where it is.
    await press('Escape', /^Resume/);
    expect(await requestsOf(timber, /wishes/)).toEqual([]);
  });

  test('of several extensions from another device the remote comes past each one', async ({
    page,
    servers,
    timber,
  }) => {
    const server = await ServerAccess.signIn(servers.Den);
    const extensions = Object.fromEntries(
      ['driftwood', 'noticeboard'].map((id) => [id, { at: 1, val: { manifestUrl: `${timber}/${id}` } }]),
    );
    await server.ask('/DisplayPreferences/quorvane-extensions?client=quorvane', {
      method: 'POST',
      body: { CustomPrefs: { 'ext.parts': '1', 'ext.0': JSON.stringify({ schemaVersion: 1, extensions }) } },
    });
    await signIn(page, 'tv');
    await expect(page.getByText('What is going on in the house.')).toBeAttached();
    const seen: string[] = [];
    await expect(async () => {
      await page.keyboard.press('ArrowDown', { delay: 80 });
      seen.push(await page.locator(':focus').innerText());
      expect(seen.at(-1)).toBe('Add 2 extensions');
    }).toPass();
    expect(seen.join()).toContain('What is going on in the house.');
  });
});
