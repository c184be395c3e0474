import { expect, type Page } from '@playwright/test';
import { FORMS } from './forms';
import { signIn } from './signIn';
import { test } from './test';

/** The entries on the screen, from top to bottom. */
const entries = (page: Page) =>
  page.locator('[aria-label^="Remove "]').evaluateAll((bins) =>
    bins
      .map((bin) => ({ top: bin.getBoundingClientRect().top, name: bin.getAttribute('aria-label') ?? '' }))
      .sort((a, b) => a.top - b.top)
      .map(({ name }) => name.slice('Remove '.length)),
  );

/** Holds a tile until its menu is there. */
async function addFromTile(page: Page, name: RegExp) {
  const add = page.getByRole('button', { name: 'Add to playlist…' });
  await page.getByRole('button', { name }).first().hover();
  await page.mouse.down();
  await expect(add).toBeVisible();
  await page.mouse.up();
  await add.click();
}

test.describe('phone', () => {
  test.use(FORMS.phone.context);

  test('a title goes from its tile into a new playlist, which is renamed and deleted', async ({ page }) => {
    await signIn(page, 'phone');
    await addFromTile(page, /^Arcadia Drowned/);
    await page.getByRole('button', { name: 'New playlist' }).click();
    await page.getByLabel('Playlist name').fill('Harbour nights');
    await page.getByLabel('Playlist name').press('Enter');
    await page.getByText('Open', { exact: true }).click();
    await expect(page.getByText('Video playlist · 1 item ·')).toBeVisible();

    await page.getByRole('button', { name: 'Rename' }).click();
    await page.getByLabel('Playlist name').fill('Harbour');
    await page.getByRole('button', { name: 'Save' }).click();
    await expect(page.getByText('Renamed to Harbour')).toBeVisible();

    await page.getByRole('button', { name: 'More', exact: true }).click();
    await page.getByRole('button', { name: 'Delete playlist' }).click();
    await page
      .getByRole('alertdialog', { name: 'Delete Harbour?' })
      .getByText('Delete', { exact: true })
      .click();
    await expect(page.getByText('Deleted Harbour')).toBeVisible();
    await expect(page).not.toHaveURL(/item/);
  });

  test('entries are dragged and removed; what the server refuses goes back', async ({ page, servers }) => {
    await signIn(page, 'phone');
    await page.goto('/libraries');
    await page.getByRole('button', { name: /^Playlists/ }).click();
    await page.getByRole('button', { name: /^Rainy Night Films/ }).click();
    await page.getByRole('button', { name: 'Reorder' }).click();
    await expect.poll(() => entries(page)).not.toEqual([]);
    const before = await entries(page);
    const [first = '', second = '', ...others] = before;

    const dragDown = async () => {
      const handle = page.getByRole('button', { name: `Move ${first}`, exact: true });
      await handle.hover();
      const { x = 0, y = 0 } = (await handle.boundingBox()) ?? {};
      await page.mouse.down();
      await page.mouse.move(x + 20, y + 90, { steps: 8 });
      await page.mouse.up();
    };
    await fetch(`${servers.Den}/sandbox/faults`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ path: '/Move/', status: 500, times: 1 }),
    });
    await dragDown();
    await expect(page.getByText('Server error')).toBeVisible();
    await expect.poll(() => entries(page)).toEqual(before);
    await dragDown();
    await expect.poll(() => entries(page)).toEqual([second, first, ...others]);
    await page.getByRole('button', { name: `Remove ${second}`, exact: true }).click();
    await expect(page.getByText(`Removed ${second}`)).toBeVisible();
    await expect.poll(() => entries(page)).toEqual([first, ...others]);
  });
});

test.describe('tv', () => {
  test.use(FORMS.tv.context);

  test('the remote opens, sorts and empties a playlist without losing its place', async ({ page }) => {
    await signIn(page, 'tv');
    const focused = page.locator(':focus');
    const press = async (key: string, label: string | RegExp) => {
      await page.keyboard.press(key);
      await expect(focused).toHaveAccessibleName(label);
    };
    await page.goto('/libraries');
    // A page that is still coming up takes the focus to its first tile, until a key was pressed on it.
    await expect(focused).toHaveAccessibleName(/^Films/);
    await press('ArrowDown', /^Collections/);
    await press('ArrowRight', /^Playlists/);
    await press('Enter', /^Empty for Now/);
    await press('ArrowRight', /^Film Night/);
    await press('ArrowRight', /^Long Drive/);
    await press('ArrowRight', /^Rainy Night Films/);
    await press('Enter', 'Play');
    await press('ArrowRight', 'Shuffle');
    await press('ArrowRight', 'Favourite');
    await press('ArrowRight', 'Reorder');
    await press('Enter', /^Move /);
    const [first = '', second = ''] = await entries(page);
    await expect(focused).toHaveAccessibleName(`Move ${first}`);
    await press('Enter', 'Move down');
    await press('ArrowDown', 'Move to the bottom');
    await press('Enter', `Move ${first}`);
    await expect(focused).toBeInViewport({ ratio: 1 });
    const moved = await entries(page);
    expect([moved[0], moved.at(-1)]).toEqual([second, first]);
    await press('ArrowLeft', `Remove ${first}`);
    await press('Enter', `Remove ${moved.at(-2)}`);
    await expect(page.getByText(`Removed ${first}`)).toBeVisible();
    expect(await entries(page)).toEqual(moved.slice(0, -1));
    await page.keyboard.press('Escape');
    await expect(page.getByRole('button', { name: 'Reorder' })).toBeVisible();
  });
});
