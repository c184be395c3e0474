import { expect, type Page, test } from '@playwright/test';
import { FORMS, type Form, startAddress } from './forms';

const dialogs = (page: Page) => page.locator('[aria-modal="true"]');
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

async function open(page: Page, form: Form, group: string) {
  await page.routeWebSocket(/\/(hot|message)/, () => {});
  await page.goto(startAddress(form, `/dev/gallery?group=${group}`));
}

test.describe('by touch', () => {
  test.use(FORMS.phone.context);

  test('a pick closes its sheet before the next one comes', async ({ page }) => {
    await open(page, 'phone', 'Sheets');
    await button(page, 'Actions').tap();
    await page.evaluate(() => {
      const count = () => document.querySelectorAll('[aria-modal="true"]').length;
      const watch = { most: 0 };
      new MutationObserver(() => {
        watch.most = Math.max(watch.most, count());
      }).observe(document.body, { childList: true, subtree: true });
      Object.assign(window, { watch });
    });
    await button(page, 'Add to playlist').tap();
    await page.getByRole('radio', { name: 'Rating' }).tap();
    await expect(dialogs(page)).toHaveCount(0);
    expect(await page.evaluate(() => (window as unknown as { watch: { most: number } }).watch.most)).toBe(1);
  });

  test('a sheet follows the finger, and closes when dragged far enough', async ({ page }) => {
    await open(page, 'phone', 'Sheets');
    await button(page, 'One choice').tap();
    const title = page.getByRole('heading', { name: 'Sort by' });
    const top = async () => (await title.boundingBox())?.y ?? 0;
    await expect(title).toBeVisible();
    await page.waitForTimeout(700);
    const rest = await top();
    const drag = async (distance: number) => {
      await page.mouse.move(120, rest + 5);
      await page.mouse.down();
      await page.mouse.move(120, rest + 5 + distance, { steps: 12 });
      await page.waitForTimeout(200);
      const dragged = (await top()) - rest;
      await page.mouse.up();
      return dragged;
    };
    expect(await drag(60)).toBeGreaterThan(40);
    await expect.poll(top).toBeCloseTo(rest, 0);
    await drag(160);
    await expect(dialogs(page)).toHaveCount(0);
  });

  test('pages keep their state, and a list of tabs may get shorter', async ({ page }) => {
    await open(page, 'phone', 'Pager');
    const selected = page.getByRole('tab', { selected: true });
    await button(page, 'Pressed 0').tap();
    await page.getByRole('tab', { name: 'Artists' }).tap();
    await expect(selected).toHaveText('Artists');
    await page.getByRole('tab', { name: 'Albums' }).tap();
    await expect(selected).toHaveText('Albums');
    await expect(button(page, 'Pressed 1')).toBeInViewport();
    await button(page, 'Jump to Genres').tap();
    await expect(selected).toHaveText('Genres');
    await button(page, 'Fewer tabs').tap();
    await expect(selected).toHaveText('Artists');
  });
});

for (const form of ['tv', 'tv-classic'] as const) {
  test.describe(`by remote, ${form}`, () => {
    test.use(FORMS[form].context);

    const press = async (page: Page, ...keys: string[]) => {
      for (const key of keys) await page.keyboard.press(key);
    };

    test('a sheet takes the focus to the current choice and gives it back', async ({ page }) => {
      await open(page, form, 'Sheets');
      await button(page, 'One choice').focus();
      await press(page, 'Enter');
      await expect(page.getByRole('radio', { name: 'Name' })).toBeFocused();
      await press(page, 'ArrowDown');
      await expect(page.getByRole('radio', { name: 'Name' })).not.toBeFocused();
      await press(page, 'ArrowDown');
      await expect(page.getByRole('radio', { name: 'Release date' })).toBeFocused();
      await press(page, 'Enter');
      await expect(dialogs(page)).toHaveCount(0);
      await expect(button(page, 'One choice')).toBeFocused();

      await press(page, 'Enter');
      await expect(page.getByRole('radio', { name: 'Release date' })).toBeFocused();
      await press(page, 'Escape');
      await expect(dialogs(page)).toHaveCount(0);
      await expect(button(page, 'One choice')).toBeFocused();
    });

    test('the page behind has no keys from the press on that opens a sheet, nor between two sheets', async ({
      page,
    }) => {
      await open(page, form, 'Sheets');
      await button(page, 'Actions').focus();
      // A device moves the focus without waiting for what a press does: so do these keys.
      await page.evaluate(() => {
        const key = (type: string, name: string) =>
          document.activeElement?.dispatchEvent(new KeyboardEvent(type, { key: name, bubbles: true }));
        for (const name of ['Enter', 'ArrowRight', 'ArrowDown'])
          for (const type of ['keydown', 'keyup']) key(type, name);
        const strays: (string | null)[] = [];
        addEventListener('focusin', ({ target }) => {
          const control = target as HTMLElement;
          if (!control.closest('[aria-modal]')) strays.push(control.textContent);
        });
        const keys = setInterval(() => key('keydown', 'ArrowRight'), 10);
        Object.assign(window, { strays, keys });
      });
      await button(page, 'Add to playlist').focus();
      await press(page, 'Enter');
      await expect(page.getByRole('radio', { name: 'Name' })).toBeVisible();
      const strays = await page.evaluate(() => {
        const { strays, keys } = window as unknown as { strays: string[]; keys: number };
        clearInterval(keys);
        return strays;
      });
      expect(strays.filter((name) => name !== 'Actions')).toEqual([]);

      // Nothing comes after this one: the page has its keys back.
      await press(page, 'Escape');
      await expect(dialogs(page)).toHaveCount(0);
      await expect(button(page, 'Actions')).toBeFocused();
      await press(page, 'Enter');
      await expect(button(page, 'Play')).toBeFocused();
      await press(page, 'Enter');
      await expect(dialogs(page)).toHaveCount(0);
      await expect(button(page, 'Actions')).toBeFocused();
      const next = button(page, 'One choice');
      const goOn = async () => {
        await press(page, 'ArrowRight');
        return next.evaluate((it) => it === document.activeElement);
      };
      await expect.poll(goOn).toBe(true);
    });

    test('Back closes a sheet that is only just opening', async ({ page }) => {
      await open(page, form, 'Sheets');
      await button(page, 'One choice').focus();
      await page.evaluate(() => {
        new MutationObserver((_, observer) => {
          if (!document.querySelector('[aria-modal="true"]')) return;
          observer.disconnect();
          for (const type of ['keydown', 'keyup'])
            document.body.dispatchEvent(new KeyboardEvent(type, { key: 'Escape', bubbles: true }));
          document.body.dataset.pressed = 'Back';
        }).observe(document.body, { childList: true, subtree: true });
      });
      await press(page, 'Enter');
      await expect(page.locator('body')).toHaveAttribute('data-pressed', 'Back');
      await expect(dialogs(page)).toHaveCount(0);
      await expect(button(page, 'One choice')).toBeFocused();
    });

    test("a toast's action takes the focus, and Back gives it back to the page", async ({ page }) => {
      await open(page, form, 'Toasts');
      await button(page, 'With an action').focus();
      await press(page, 'Enter');
      await expect(button(page, 'Undo')).toBeFocused();
      await press(page, 'Escape');
      await expect(button(page, 'Undo')).toHaveCount(0);
      await expect(button(page, 'With an action')).toBeFocused();
    });

    test('a toast that a player covered takes the focus no second time', async ({ page }) => {
      await open(page, form, 'Toasts');
      await button(page, 'With an action').focus();
      await press(page, 'Enter');
      await expect(button(page, 'Undo')).toBeFocused();
      await press(page, 'ArrowDown');
      await button(page, 'With a player open').focus();
      await press(page, 'Enter', 'Enter');
      await page.waitForTimeout(300);
      await expect(button(page, 'Undo')).toBeVisible();
      await expect(button(page, 'With a player open')).toBeFocused();
    });

    test('tabs change by their titles', async ({ page }) => {
      await open(page, form, 'Pager');
      await page.getByRole('tab', { name: 'Albums' }).focus();
      await press(page, 'ArrowRight', 'Enter');
      await expect(page.getByRole('tab', { name: 'Artists' })).toHaveAttribute('aria-selected', 'true');
      await press(page, 'ArrowDown');
      await expect(button(page, 'Pressed 0')).toBeFocused();
    });
  });
}
