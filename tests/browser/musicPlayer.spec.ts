import { expect, type Page } from '@playwright/test';
import { FORMS, type Form, startAddress } from './forms';
import { pressLockScreen, recordLockScreen } from './lockScreen';
import { ServerAccess } from './serverAccess';
import { signIn } from './signIn';
import { test } from './test';

test.describe.configure({ timeout: 180_000 });

/** Its fifth song has a time for each word. */
const ALBUM = 'Departures';
const SONGS = ['Harbour', 'Echo, Please', 'Lost Property', 'Wildflower Exit', 'Eleven Oranges'];

async function openAlbum(page: Page, form: Form, server: string) {
  const access = await ServerAccess.signIn(server);
  const album = await access.find('MusicAlbum', ALBUM);
  await signIn(page, form);
  await page.goto(startAddress(form, `/item/${album}`));
}

/** Names of the queue's rows, from top to bottom; none while a row is still on its way to its place. */
const upcoming = (page: Page) =>
  page.getByRole('button', { name: /, The Night Ferry$/ }).evaluateAll((rows) => {
    const tops = rows.map((row) => row.getBoundingClientRect().top);
    if (tops.some((top, at) => top < (tops[at - 1] ?? top))) return [];
    return rows.map((row) => (row.getAttribute('aria-label') ?? '').replace(', The Night Ferry', ''));
  });

const title = (page: Page, name: string) => page.getByRole('heading', { name, exact: true });

test.describe('phone', () => {
  test.use(FORMS.phone.context);

  test('a song is skipped, sought and sung along with, and plays on when the player closes', async ({
    page,
    servers,
  }) => {
    await openAlbum(page, 'phone', servers.Den);
    const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
    await page.getByRole('button', { name: new RegExp(`^${SONGS[3]}`) }).click();
    await page.getByRole('button', { name: `Now playing: ${SONGS[3]}. Opens the player` }).click();
    await expect(title(page, 'Wildflower Exit')).toBeVisible({ timeout: 30_000 });
    await button('Next').click();
    await expect(title(page, 'Eleven Oranges')).toBeVisible();

    await button('Lyrics').click();
    const line = page.getByRole('button', { name: 'Hold the line, hold the weather' }).first();
    await line.click();
    const lit = line.getByText('Hold', { exact: true }).last();
    await expect(lit).toHaveCSS('color', 'rgb(255, 255, 255)');
    // The white word slides over the dim one while it is sung.
    await expect(lit).toHaveCSS('transform', 'matrix(1, 0, 0, 1, 0, 0)', { timeout: 2000 });
    const place = () =>
      page.getByRole('slider', { name: 'Playback position' }).getAttribute('aria-valuetext');
    const sought = await place();
    expect(sought).toMatch(/^[1-9] minutes? \d+ seconds? of 4 minutes/);
    await expect.poll(place).not.toBe(sought);

    await button('Close the player. Music keeps playing').click();
    await page.getByRole('button', { name: /^Now playing: Eleven Oranges/ }).click();
    await expect(title(page, 'Eleven Oranges')).toBeVisible();
    await button('More').click();
    await page.getByRole('radio', { name: 'Stop playback' }).click();
    await expect(page).toHaveURL(/item/);
    await expect(page.getByRole('button', { name: /^Now playing/ })).toHaveCount(0);
  });

  test('the queue is put in order by dragging, swiping and by keys', async ({ page, servers }) => {
    await openAlbum(page, 'phone', servers.Den);
    await page.getByRole('button', { name: 'Play', exact: true }).first().click();
    await page.getByRole('button', { name: /^Now playing: Harbour/ }).click();
    await page.getByRole('button', { name: 'Queue, 10 up next' }).click();
    const row = (name: string | undefined) => page.getByRole('button', { name: `${name}, The Night Ferry` });
    const first = async (count: number) => (await upcoming(page)).slice(0, count);
    await expect.poll(() => first(4)).toEqual(SONGS.slice(1));

    const { x = 0, y = 0, width = 0 } = (await row(SONGS[1]).boundingBox()) ?? {};
    const drag = async (from: [number, number], to: [number, number]) => {
      await page.mouse.move(...from);
      await page.mouse.down();
      await page.mouse.move(...to, { steps: 10 });
      await page.mouse.up();
    };
    await drag([x + width - 10, y + 30], [x + width - 10, y + 150]);
    await expect.poll(() => first(4)).toEqual([SONGS[2], SONGS[3], SONGS[1], SONGS[4]]);
    await drag([x + 250, y + 30], [x + 60, y + 32]);
    await expect.poll(() => first(3)).toEqual([SONGS[3], SONGS[1], SONGS[4]]);

    await page.keyboard.press('ArrowDown');
    await page.keyboard.press('Alt+ArrowDown');
    await expect.poll(() => first(3)).toEqual([SONGS[1], SONGS[3], SONGS[4]]);
    await page.keyboard.press('Delete');
    await expect.poll(() => first(2)).toEqual([SONGS[1], SONGS[4]]);
    await page.keyboard.press('Enter');
    await expect(page.getByLabel('Eleven Oranges, The Night Ferry, now playing')).toBeVisible();
  });

  test('a book that is to sleep at the end of its part waits at the next one', async ({ page, servers }) => {
    const access = await ServerAccess.signIn(servers.Den);
    await page.addInitScript(recordLockScreen);
    await signIn(page, 'phone');
    await page.goto(startAddress('phone', `/item/${await access.find('AudioBook', 'Part 6')}`));
    const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
    await button(/^Part 6, /).click();
    await button(/^Now playing: Part 6/).click();
    await button('Sleep timer').click();
    await page.getByRole('radio', { name: 'At the end of this track' }).click();
    await pressLockScreen(page, 'seekto', 4438);
    await expect(title(page, 'Part 7')).toBeVisible();
    // A pause may not last.
    await page.waitForTimeout(1000);
    await expect(button('Play')).toBeVisible();
  });
});

test.describe('tv', () => {
  test.use(FORMS.tv.context);

  test('by remote the queue is shaped without losing the focus', async ({ page, servers }) => {
    await openAlbum(page, 'tv', servers.Den);
    const focused = page.locator(':focus');
    const press = async (key: string, label: string | RegExp) => {
      await page.keyboard.press(key);
      await expect(focused).toHaveAccessibleName(label);
    };
    await expect(focused).toHaveAccessibleName('Play', { timeout: 30_000 });
    await page.keyboard.press('Enter');
    await expect(page.getByRole('button', { name: /^Harbour.*playing/ })).toBeVisible({ timeout: 30_000 });
    await press('ArrowDown', /^Harbour/);
    const song = page.locator('[aria-label^="Harbour, "]').first();
    const place = await song.boundingBox();
    await press('Enter', 'Pause');
    // The page behind stays as it is, or would scroll when the focus comes back.
    expect(await song.boundingBox()).toEqual(place);
    await press('ArrowDown', 'Up next · 10');
    await press('Enter', 'Up next · 10');
    await press('ArrowLeft', /, The Night Ferry$/);
    const [second = ''] = await upcoming(page);
    while (!(await focused.getAttribute('aria-label'))?.startsWith(second))
      await page.keyboard.press('ArrowUp');

    await press('ArrowRight', `More for ${second}`);
    await press('Enter', 'Move down');
    await press('ArrowDown', 'Move to the bottom');
    await press('Enter', `More for ${second}`);
    await expect(focused).toBeInViewport({ ratio: 1 });
    await expect.poll(async () => (await upcoming(page)).at(-1)).toBe(second);
    // The list still brings the focus along.
    await page.waitForTimeout(500);
    await expect(() => press('ArrowLeft', `${second}, The Night Ferry`)).toPass();
    // It plays at once. As the last one it leaves no row for the focus.
    await press('Enter', 'Up next');
    await expect(title(page, second)).toBeVisible();
    await page.keyboard.press('Escape');
    await expect(page.getByText('Now playing', { exact: true })).toBeHidden();
    await press('Escape', /^Harbour/);
  });

  test('lyrics without times are read to their end by remote', async ({ page, servers }) => {
    await openAlbum(page, 'tv', servers.Den);
    const song = page.getByRole('button', { name: /^Last Bus Home/ });
    await song.click();
    await expect(song).toHaveAccessibleName(/playing$/, { timeout: 30_000 });
    const lyrics = page.getByRole('button', { name: 'Lyrics' });
    await expect(async () => {
      await song.click();
      await expect(lyrics).toBeVisible({ timeout: 3000 });
    }).toPass();
    await lyrics.click();
    const first = page.getByText('I left the light on in the hall');
    const last = page.getByText('Falling slowly through the air').last();
    await expect(first).toBeInViewport();
    await expect(last).not.toBeInViewport();
    const focused = page.locator(':focus');
    await page.keyboard.press('ArrowLeft');
    await expect(focused).toHaveAccessibleName(/^Up next/);
    await page.keyboard.press('ArrowLeft');
    await expect(focused).not.toHaveAccessibleName(/^Up next/);
    await expect(async () => {
      await page.keyboard.press('ArrowDown');
      await expect(last).toBeInViewport({ timeout: 100 });
    }).toPass();
    await expect(first).not.toBeInViewport();
  });
});
