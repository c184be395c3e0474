import { expect, type Page } from '@playwright/test';
import type { LoggedRequest } from '../../sandbox/workbench';
import { FORMS, type Form, startAddress } from './forms';
import { signIn } from './signIn';
import { test } from './test';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });

const requestsOf = async (timber: string, path: RegExp): Promise<LoggedRequest[]> => {
  const log: LoggedRequest[] = await (await fetch(`${timber}/sandbox/requests`)).json();
  return log.filter((request) => path.test(request.path));
};

async function addDriftwood(page: Page, form: Form, timber: string): Promise<void> {
  await signIn(page, form);
  await page.goto(startAddress(form, '/extensions'));
  await page.getByLabel('Address').fill(timber);
  await page.keyboard.press('Enter');
  await page.getByText('Buttons on items').waitFor();
  await button(page, 'Add').last().click();
  await button(page, /^Driftwood: localhost/).waitFor();
}

test.beforeEach(async ({ timber }) => {
  await fetch(`${timber}/sandbox/reset`, { method: 'POST' });
});

test.describe('phone', () => {
  test.use(FORMS.phone.context);

  test('a page has tabs, a search and a list without end', async ({ page, timber }) => {
    await addDriftwood(page, 'phone', timber);
    await page.goto(startAddress('phone', '/ext/driftwood/watch'));
    await expect(button(page, /^The Tide Clock/).first()).toBeVisible();

    await page.getByLabel('Search short films').fill('evening 12');
    await expect(button(page, /^Evening 1299/)).toBeVisible();
    expect((await requestsOf(timber, /search/)).map(({ query }) => query)).toEqual([
      expect.objectContaining({ query: 'evening 12' }),
    ]);
    await button(page, 'Clear search').click();
    await expect(page.getByText('New this week')).toBeVisible();

    await page.getByRole('tab', { name: 'Talks' }).click();
    await expect(button(page, /^The Ice Well/).last()).toBeVisible();
    await page.goto(startAddress('phone', '/ext/driftwood/watch?section=archive'));
    await expect(button(page, /^Evening 2000/)).toBeVisible();
    await page.mouse.move(200, 500);
    await expect(async () => {
      await page.mouse.wheel(0, 6000);
      await expect(button(page, /^Evening 1920/)).toBeVisible({ timeout: 300 });
    }).toPass();
  });

  test('a switch of a detail page shows at once what was pressed, and goes back when that fails', async ({
    page,
    timber,
  }) => {
    await addDriftwood(page, 'phone', timber);
    await page.goto(startAddress('phone', '/ext/driftwood/entry/kelp?detail=videos/kelp'));
    await fetch(`${timber}/sandbox/faults`, {
      method: 'POST',
      body: JSON.stringify({ path: 'saved', status: 502, delayMs: 1500, times: 1 }),
    });
    await button(page, 'Save').click();
    await expect(button(page, 'Saved')).toBeVisible({ timeout: 1000 });
    await expect(button(page, 'Save')).toBeVisible();
    const answered = page.waitForResponse(/saved/);
    await button(page, 'Save').click();
    await (await answered).finished();
    await expect(button(page, 'Saved')).toBeVisible();
    const { actions } = await (await fetch(`${timber}/driftwood/videos/kelp`)).json();
    expect(actions[0].state.on).toBe(true);
  });
});

test.describe('tv', () => {
  test.use(FORMS.tv.context);

  test('the remote goes down through the rows of a page into its endless grid, and back', async ({
    page,
    timber,
  }) => {
    const focused = page.locator(':focus');
    const press = async (key: string, label: string | RegExp) => {
      await page.waitForTimeout(350);
      await page.keyboard.press(key, { delay: 60 });
      await expect(focused).toHaveAccessibleName(label);
      await expect(focused).toBeInViewport();
    };
    await addDriftwood(page, 'tv', timber);
    await page.goto(startAddress('tv', '/ext/driftwood/watch'));
    await expect(focused).toHaveAccessibleName(/^The Tide Clock/);
    await press('ArrowDown', /^Night in the Net Loft/);
    await press('ArrowDown', /^The Tide Clock/);
    await press('ArrowDown', /^Evening 2000/);
    await press('ArrowDown', /^Evening 1996/);
    for (const label of [/^Evening 2000/, /^The Tide Clock/, /^Night in the/, /^The Tide Clock/, /^Search/])
      await press('ArrowUp', label);
    await press('ArrowUp', 'Films');

    // Below a title's page as well.
    await page.goto(startAddress('tv', '/ext/driftwood/entry/kelp?detail=videos/kelp'));
    await expect(focused).toHaveAccessibleName('Play');
    await press('ArrowDown', /^The Tide Clock/);
    for (const number of [2000, 1996, 1992]) await press('ArrowDown', new RegExp(`^Evening ${number}`));
  });
});
