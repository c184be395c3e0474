import { expect, type Page } from '@playwright/test';
import { FORMS } from './forms';
import { signIn } from './signIn';
import { test } from './test';

/** Controls that show whole, but take a finger on less than 44 px: they are small, or another one lies on them. */
const hardToHit = (page: Page) =>
  page.evaluate(() => {
    const THUMB = 44;
    const controls = document.querySelectorAll<HTMLElement>(
      '[role=button], [role=tab], [role=link], [role=radio]',
    );
    const holds = (control: HTMLElement, x: number, y: number) =>
      control.contains(document.elementFromPoint(x, y));
    /** How far a finger may stray from the middle, in one direction and the opposite one. */
    const reach = (control: HTMLElement, x: number, y: number, dx: number, dy: number) => {
      let far = 1;
      for (const way of [1, -1])
        for (
          let step = way;
          Math.abs(step) <= THUMB && holds(control, x + step * dx, y + step * dy);
          step += way
        )
          far++;
      return far;
    };
    return [...controls].flatMap((control) => {
      const { left, top, right, bottom } = control.getBoundingClientRect();
      const [x, y] = [(left + right) / 2, (top + bottom) / 2];
      const isWhole =
        [left + 1, x, right - 1].every((at) => holds(control, at, y)) &&
        holds(control, x, top + 1) &&
        holds(control, x, bottom - 1);
      const name = control.ariaLabel ?? control.textContent;
      // The router draws its way back itself, smaller than Android does.
      if (!isWhole || /\bback$/i.test(name)) return [];
      const size = [reach(control, x, y, 1, 0), reach(control, x, y, 0, 1)];
      return Math.min(...size) < THUMB - 1 ? [`${name}: ${size.join(' × ')}`] : [];
    });
  });

/** Pairs of texts of which one lies on the other. */
const overlaps = (page: Page) =>
  page.evaluate(() => {
    const texts = [...document.querySelectorAll<HTMLElement>('div[dir=auto]')]
      .map((text) => ({ text, name: text.textContent, box: text.getBoundingClientRect() }))
      .filter(({ text, name, box }) => {
        const hit = document.elementFromPoint(box.x + box.width / 2, box.y + box.height / 2);
        return (
          name.trim() && !text.closest('[aria-hidden=true]') && (text.contains(hit) || !!hit?.contains(text))
        );
      });
    return texts.flatMap(({ name, box: a }, at) =>
      texts
        .slice(at + 1)
        .filter(
          ({ box: b }) =>
            Math.min(a.right, b.right) - Math.max(a.left, b.left) > 2 &&
            Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top) > 2,
        )
        .map((other) => `${name} / ${other.name}`),
    );
  });

test.use(FORMS.phone.context);

const shown = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name }).filter({ visible: true }).first();

test('a thumb hits every control, and none lies on another', async ({ page }) => {
  await signIn(page, 'phone');
  await shown(page, /^Arcadia Drowned/).waitFor();
  await expect.poll(() => hardToHit(page), 'Home').toEqual([]);
  await page.getByRole('tab', { name: 'Library' }).tap();
  await shown(page, /^Films/).tap();
  await shown(page, /^Copper Line/).waitFor();
  await expect.poll(() => hardToHit(page), 'a library').toEqual([]);
  await shown(page, /^Copper Line/).tap();
  await shown(page, 'Add to playlist').tap();
  await shown(page, 'New playlist').tap();
  await shown(page, 'Create').waitFor();
  await expect.poll(() => hardToHit(page), 'a sheet').toEqual([]);
  await page.getByRole('button', { name: 'Close' }).last().tap();
  await shown(page, /^Play$/).tap();
  await page.getByRole('button', { name: 'Picture in Picture' }).waitFor();
  await expect.poll(() => hardToHit(page), 'the player').toEqual([]);
});

test.describe('with the largest letters on a small phone', () => {
  test.use({ viewport: { width: 360, height: 640 } });

  test('no text lies on another', async ({ page }) => {
    await page.goto('/?letters=2');
    await signIn(page, 'phone');
    await shown(page, /^Arcadia Drowned/).waitFor();
    await expect.poll(() => overlaps(page), 'Home').toEqual([]);
    await page.getByRole('tab', { name: 'Library' }).tap();
    await shown(page, /^Playlists/).tap();
    await shown(page, /^Sunday Morning/).tap();
    await shown(page, 'Reorder').tap();
    await shown(page, /^Remove /).scrollIntoViewIfNeeded();
    await expect.poll(() => overlaps(page), 'rows of a known height').toEqual([]);
  });
});
