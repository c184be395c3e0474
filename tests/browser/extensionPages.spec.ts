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

const plays = (page: Page, from: number) =>
  page.waitForFunction((at) => (document.querySelector('video')?.currentTime ?? 0) > at, from);

test.describe('a film of an extension', () => {
  test.use(FORMS.phone.context);

  test('goes on where it was left, and plays from the device when its server is gone', async ({
    page,
    timber,
  }) => {
    const told = async () =>
      (await requestsOf(timber, /reports/)).map(({ body }) => JSON.parse(body ?? '{}')).at(-1);
    const close = button(page, 'Stop playback');
    await addDriftwood(page, 'phone', timber);
    const film = startAddress('phone', '/ext/driftwood/entry/kelp?detail=videos/kelp');
    await page.goto(film);
    await button(page, 'Download').click();
    await page.getByRole('radio', { name: 'Small' }).click();
    await expect(page.getByText('Downloading Kelp')).toBeVisible();
    await page.goto(startAddress('phone', '/ext/driftwood/entry/ice-well?detail=videos/ice-well'));
    await button(page, 'Play').click();
    await plays(page, 4);
    await page.goBack();
    await close.click();
    await button(page, 'Resume').click();
    await plays(page, 5);
    await page.goBack();
    await close.click();
    await expect.poll(told).toMatchObject({ event: 'stop', mediaId: 'ice-well', offline: false });

    await page.goto(startAddress('phone', '/downloads'));
    await button(page, /^Kelp.*Downloaded/).waitFor();
    await page.goto(film);
    await button(page, 'Download').click();
    await expect(page.getByText('Kelp is already on this device')).toBeVisible();
    await button(page, 'Play').click();
    await plays(page, 2);
    await page.goBack();
    await close.click();
    await expect(button(page, 'Resume')).toBeVisible();
    await page.goto(startAddress('phone', '/downloads'));
    await fetch(`${timber}/sandbox/faults`, {
      method: 'POST',
      body: JSON.stringify({ path: 'driftwood', drop: true, times: 1000 }),
    });
    await button(page, /^Kelp.*Downloaded/).click();
    await plays(page, 6);
    await page.goBack();
    await close.click();
    await page.waitForTimeout(500);
    await fetch(`${timber}/sandbox/faults`, { method: 'DELETE' });
    await fetch(`${timber}/sandbox/requests`, { method: 'DELETE' });
    await page.reload();
    await expect
      .poll(told)
      .toMatchObject({ event: 'stop', mediaId: 'kelp', offline: true, quality: 'Small' });
    await button(page, /^Kelp.*Downloaded/).click();
    await plays(page, 5);
  });
});

test.describe('the panel of an extension', () => {
  test.use(FORMS.phone.context);

  test('asks the app for little things, and a stranger who comes in its place gets nothing', async ({
    page,
    servers,
    timber,
  }) => {
    await addDriftwood(page, 'phone', timber);
    const panel = page.frameLocator('iframe');
    const press = (name: string) => panel.getByRole('button', { name, exact: true }).click();
    const heard = panel.locator('#heard');
    const action = { title: 'Open the desk', panel: 'desk' };
    await page.route(/feeds\/begun/, (route) =>
      route.fulfill({
        json: { items: [], message: 'You have seen it all.', action },
        headers: { 'Access-Control-Allow-Origin': '*' },
      }),
    );
    await page.goto(startAddress('phone'));
    await button(page, 'New this week').click();
    await button(page, 'Open the desk').click();
    await press('getContext');
    await expect(heard).toContainText('"userName": "admin"');
    // It was allowed to act as the user: all the more must it be the only one to know.
    await expect(heard).toContainText('"token"');
    await press('toast');
    await expect(page.getByText('Hello from the desk')).toBeVisible();
    // When it has a film play and then closes itself, the film stays.
    await press('playMedia');
    await plays(page, 0);
    await panel.getByText('close').dispatchEvent('click');
    await expect(page.locator('iframe')).toHaveCount(0);
    await plays(page, 2);
    await page.keyboard.press('Escape');
    await button(page, 'Open the desk').click();
    await press('openPage');
    await expect(page.getByRole('tab', { name: 'Talks', selected: true })).toBeVisible();
    await expect(page.locator('iframe')).toHaveCount(0);
    // It's the page from which the panel was opened, not one more of it.
    await page.getByRole('link', { name: /back$/ }).last().click();
    await expect(page.getByText('Continue watching')).toBeVisible();

    await page.goto(startAddress('phone', '/extension-panel?ext=driftwood&panel=desk'));
    await fetch(`${servers.Den}/sandbox/faults`, {
      method: 'POST',
      body: JSON.stringify({ path: 'Items/none', delayMs: 1500, times: 1 }),
    });
    await press('Ask and leave');
    await expect(panel.getByText('Somewhere else')).toBeVisible();
    await page.waitForTimeout(2500);
    await expect(heard).toHaveText('Nothing heard yet.');
    await expect(page.getByText('Hello from a stranger')).toHaveCount(0);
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
    await press('m', 'Play');
    await press('Escape', /^The Tide Clock/);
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

  test('the remote finds the way below the first entries of a list, and stays with a row that is asked for again', async ({
    page,
    timber,
  }) => {
    const pages = [
      {
        id: 'mixed',
        title: 'Mixed',
        search: { feed: 'search' },
        sections: [
          { id: 'talks', title: 'Talks', layout: 'list', feed: 'feeds/talks' },
          { id: 'new', title: 'New', feed: 'feeds/new' },
          { id: 'begun', title: 'Begun', feed: 'feeds/begun' },
        ],
      },
    ];
    const itemActions = [{ id: 'any', title: 'Any', request: { path: 'pins' } }];
    await fetch(`${timber}/sandbox/manifest/driftwood`, {
      method: 'POST',
      body: JSON.stringify({ contributes: { itemActions, pages } }),
    });
    await addDriftwood(page, 'tv', timber);
    for (const fault of [
      { path: 'feeds/talks', delayMs: 1500, times: 1 },
      { path: 'feeds/begun', status: 500 },
    ])
      await fetch(`${timber}/sandbox/faults`, { method: 'POST', body: JSON.stringify(fault) });
    await page.goto(startAddress('tv', '/ext/driftwood/mixed'));
    const focused = page.locator(':focus');
    await expect(focused).toHaveAccessibleName('Loading');
    await expect(focused).toHaveAccessibleName(/^Bell Buoy No. 7/);
    for (const label of [
      /^Along/,
      /^How to/,
      /^A Parliament/,
      /^The Ice Well/,
      'See all',
      /^The Tide Clock/,
      'Try again',
    ]) {
      await page.waitForTimeout(350);
      await page.keyboard.press('ArrowDown', { delay: 60 });
      await expect(focused).toHaveAccessibleName(label);
    }
    await fetch(`${timber}/sandbox/faults`, { method: 'DELETE' });
    await page.keyboard.press('Enter', { delay: 60 });
    await expect(focused).toHaveAccessibleName(/^Night in the Net Loft/);
  });
});
