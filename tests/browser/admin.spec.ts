import type { UserDto, UserPolicy } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, type Locator, type Page } from '@playwright/test';
import { openDevice } from '../unit/device';
import { FORMS, startAddress } from './forms';
import { ServerAccess } from './serverAccess';
import { signIn } from './signIn';
import { test } from './test';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });

/** Answers the question on the screen. */
async function answer(page: Page, title: string, choice: string) {
  const question = page.getByRole('alertdialog', { name: title });
  await question.getByRole('button', { name: choice, exact: true }).click();
}

async function openAdmin(page: Page, section: string) {
  await button(page, 'Profile menu').click();
  await button(page, 'Admin panel').click();
  await button(page, section).click();
}

const userNamed = async (den: ServerAccess, name: string) => {
  const user = (await den.ask<UserDto[]>('/Users')).find(({ Name }) => Name === name);
  return { id: user?.Id ?? '', policy: user?.Policy as UserPolicy };
};

test.describe('on a phone', () => {
  test.use(FORMS.phone.context);

  test('who plays is seen at once, reads a message and is stopped', async ({ page, servers }) => {
    const den = await ServerAccess.signIn(servers.Den);
    const sofa = await openDevice(servers.Den, 'family');
    await sofa.post('/Sessions/Capabilities/Full', { SupportsMediaControl: true });
    await signIn(page, 'phone');
    await openAdmin(page, 'Now playing');
    await page.getByText('Nothing plays now').waitFor();

    await sofa.post('/Sessions/Playing', { ItemId: await den.findFilm('Arcadia Drowned') });
    await button(page, 'Stop playback of family').waitFor();
    await sofa.heard();
    await button(page, 'Send a message to family on Sofa').click();
    await page.getByRole('textbox', { name: 'Message' }).fill('  Dinner is ready ');
    await button(page, 'Send').click();
    await page.getByText('Message sent to family on Sofa').first().waitFor();
    const [message] = await sofa.heard();
    expect(message?.Data).toMatchObject({ Arguments: { Text: 'Dinner is ready', TimeoutMs: '15000' } });

    await button(page, 'Stop playback of family').click();
    await answer(page, 'Stop playback?', 'Cancel');
    expect(await sofa.told()).toBe('');
    await button(page, 'Stop playback of family').click();
    await answer(page, 'Stop playback?', 'Stop');
    await page.getByText('Stopped playback for family on Sofa').waitFor();
    expect(await sofa.told()).toBe('Stop');
  });

  test("a child's limits are set: nothing else of the record changes, and the child feels each", async ({
    page,
    servers,
  }) => {
    const den = await ServerAccess.signIn(servers.Den);
    const child = await openDevice(servers.Den, 'family');
    const libraries = async () =>
      (await child.get('/UserViews')).json.Items.map(({ Name }: { Name: string }) => Name);
    const { policy: before } = await userNamed(den, 'family');
    await signIn(page, 'phone');
    await openAdmin(page, 'Users');
    await button(page, /^family\./).click();

    // The switch stands in a row that switches as well.
    await page.getByRole('switch', { name: 'Downloads' }).last().click();
    await button(page, 'Max parental rating: No limit').click();
    await page.getByRole('radio', { name: /^R, / }).click();
    await page.getByText('Not saved: downloads and parental rating').waitFor();
    await button(page, 'Save changes').click();
    await page.getByText('Saved downloads and parental rating for family').waitFor();
    await expect(page.getByText('Not saved')).toHaveCount(0);
    const limited = {
      ...before,
      EnableContentDownloading: false,
      MaxParentalRating: 17,
      MaxParentalSubRating: 1,
    };
    expect((await userNamed(den, 'family')).policy).toEqual(limited);

    expect(await libraries()).toContain('Films');
    await page.getByRole('switch', { name: 'Films' }).first().click();
    await button(page, 'Save changes').click();
    await page.getByText('Saved library access for family').waitFor();
    expect(await libraries()).not.toContain('Films');

    await page.getByRole('switch', { name: 'Account enabled' }).first().click();
    await answer(page, 'Disable family?', 'Disable');
    await page.getByText('family is disabled').waitFor();
    expect((await child.get('/Users/Me')).status).toBe(401);
  });

  test('the button beside one that waits for the server doesn’t come under the finger', async ({
    page,
    servers,
  }) => {
    await signIn(page, 'phone');
    await openAdmin(page, 'Libraries');
    const next = button(page, 'Refresh metadata of Films');
    const place = await next.boundingBox();
    const body = JSON.stringify({ path: '/Refresh$', delayMs: 5000 });
    await fetch(`${servers.Den}/sandbox/faults`, { method: 'POST', body });
    await button(page, 'Scan Films').click();
    await expect(button(page, 'Scan Films')).toBeDisabled();
    expect(await next.boundingBox()).toEqual(place);
  });

  test('whoever was invited is among the users when their page is back', async ({ page, servers }) => {
    const den = await ServerAccess.signIn(servers.Den);
    await signIn(page, 'phone');
    await openAdmin(page, 'Users');
    await button(page, 'Invite someone').click();
    await page.getByLabel('Name of the person').waitFor();
    await den.ask('/Users/New', { method: 'POST', body: { Name: 'Mara' } });
    await page.goBack();
    await button(page, /^Mara\./).waitFor();
  });

  test('a server restarts only under its own name, and says when it is back', async ({ page, servers }) => {
    await signIn(page, 'phone');
    await page.goto(startAddress('phone', '/settings'));
    await button(page, 'Admin of Den').click();
    await button(page, 'Restart server').click();
    const name = page.getByLabel('Type Den to confirm');
    await name.fill('den');
    await expect(button(page, 'Restart')).toBeDisabled();
    await button(page, 'Cancel').click();
    await expect(name).toHaveCount(0);
    await button(page, 'Restart server').click();
    await expect(name).toHaveValue('');
    await name.fill(' Den ');
    await button(page, 'Restart').click();
    await page.getByText('Den restarts. This can take a minute.').first().waitFor();
    const isBack = () =>
      fetch(`${servers.Den}/System/Info/Public`)
        .then(async (it) => (await it.text()).includes('"Id"'))
        // It may go in the middle of its answer.
        .catch(() => false);
    await expect.poll(isBack).toBe(false);
    await expect.poll(isBack, { timeout: 20_000 }).toBe(true);
  });
});

for (const form of ['tv', 'tv-classic'] as const) {
  test.describe(form, () => {
    test.use(FORMS[form].context);

    test('the remote goes through the sections, and down to the last of what is only read', async ({
      page,
      servers,
    }) => {
      const { Id } = await (await fetch(`${servers.Den}/System/Info/Public`)).json();
      await signIn(page, form);
      await page.goto(startAddress(form, `/admin/${Id}`));
      const section = (name: string) => page.getByRole('tab', { name });
      await expect(section('Dashboard')).toBeFocused();
      await page.getByText('/cache/transcodes').waitFor();
      await page.keyboard.press('ArrowRight');
      await expect(page.getByRole('button', { name: /^Sessions: / })).toBeFocused();
      const last = page.locator(':focus', { hasText: '/cache/transcodes' });
      for (let steps = 0; steps < 12 && !(await last.count()); steps++)
        await page.keyboard.press('ArrowDown');
      await expect(last).toBeInViewport({ ratio: 1 });

      await page.keyboard.press('ArrowLeft');
      await expect(section('Dashboard')).toBeFocused();
      await page.keyboard.press('ArrowDown');
      await page.keyboard.press('Enter');
      await expect(page.getByRole('heading', { name: 'Now playing' })).toBeVisible();
      await expect(section('Now playing')).toBeFocused();
    });

    test('reading goes on where it stopped once more of the activity is loaded', async ({
      page,
      servers,
    }) => {
      const { Id } = await (await fetch(`${servers.Den}/System/Info/Public`)).json();
      await signIn(page, form);
      await page.goto(startAddress(form, `/admin/${Id}/activity`));
      const entries = page.getByLabel(/\. .*\d\d:\d\d/);
      await expect(entries).toHaveCount(50);
      await entries.last().focus();
      await page.keyboard.press('ArrowDown');
      await expect(button(page, 'Load more')).toBeFocused();
      await page.keyboard.press('Enter');
      await expect(entries).not.toHaveCount(50);
      await expect(entries.nth(49)).toBeFocused();
    });

    test('the next device has the focus when one is removed', async ({ page, servers }) => {
      const { Id } = await (await fetch(`${servers.Den}/System/Info/Public`)).json();
      await signIn(page, form);
      await page.goto(startAddress(form, `/admin/${Id}/devices`));
      await button(page, 'Remove Kitchen tablet').focus();
      await page.keyboard.press('Enter');
      await answer(page, 'Remove Kitchen tablet?', 'Remove');
      await expect(button(page, 'Remove Old laptop')).toBeFocused();
    });

    test('the focus waits at a button that can’t be pressed for now, and comes back from the bar below', async ({
      page,
      servers,
    }) => {
      const { Id } = await (await fetch(`${servers.Den}/System/Info/Public`)).json();
      await signIn(page, form);
      const tasks = page.waitForResponse(/ScheduledTasks/);
      await page.goto(startAddress(form, `/admin/${Id}/libraries`));
      await tasks;
      await expect(button(page, 'Scan all libraries')).toBeFocused();
      // A scan of the server's own may be over before a busy machine asks about it.
      const body = JSON.stringify({
        path: '/ScheduledTasks$',
        json: [{ Key: 'RefreshLibrary', State: 'Running' }],
      });
      await fetch(`${servers.Den}/sandbox/faults`, { method: 'POST', body });
      await page.keyboard.press('Enter');
      await expect(button(page, 'Scanning')).toBeFocused();

      await page.goto(startAddress(form, `/admin/${Id}/users`));
      await button(page, /^family\./).focus();
      await page.keyboard.press('Enter');
      // Else the browser jumps there, and the key comes before the page has moved by itself.
      const lead = (control: Locator) =>
        control.evaluate((it: HTMLElement) => it.focus({ preventScroll: true }));
      const rating = button(page, /^Max parental rating/);
      await lead(page.getByRole('switch', { name: 'Downloads' }).first());
      await page.keyboard.press('Enter');
      await lead(rating);
      await expect(rating).toBeInViewport({ ratio: 1 });
      await page.keyboard.press('ArrowDown');
      await expect(button(page, 'Save changes')).toBeFocused();
      await page.keyboard.press('Enter');
      await expect(rating).toBeFocused();
    });
  });
}
