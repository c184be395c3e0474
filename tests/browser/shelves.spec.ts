import { expect, test } from '@playwright/test';
import { FORMS, startAddress } from './forms';
import { countRedraws } from './redraws';

for (const form of ['tv', 'tv-classic'] as const) {
  test.describe(form, () => {
    test.use(FORMS[form].context);

    test('a shelf of 100 posters keeps up with a held key', async ({ page }) => {
      await page.routeWebSocket(/\/(hot|message)/, () => {});
      const redraws = await countRedraws(page);
      await page.goto(startAddress(form, '/dev/gallery?group=Shelves'));
      const tile = (shelf: number, number: number) =>
        page.getByLabel(`Shelf ${shelf}, tile ${number}`, { exact: true });
      await expect(tile(20, 1)).toBeAttached();
      await tile(1, 1).focus();
      await page.keyboard.press('ArrowRight');

      // Among the tiles that are there now, a move draws the two controls' own views and nothing else.
      await page.waitForTimeout(500);
      await redraws();
      await page.keyboard.press('ArrowRight');
      await expect(tile(1, 3)).toBeFocused();
      await page.waitForTimeout(300);
      const { redrawn, mounted } = await redraws();
      expect(mounted).toBe(0);
      expect(redrawn).toBeLessThan(10);

      // In every frame the row's tiles reach from edge to edge.
      await page.evaluate(() => {
        const watch = { frames: 0, blank: 0 };
        Object.assign(window, { watch });
        const look = () => {
          const row = document.activeElement?.parentElement?.parentElement;
          const first = row?.firstElementChild;
          const last = row?.lastElementChild;
          const isEnd = (view: Element | null | undefined, number: number) =>
            view?.querySelector(`[aria-label$="tile ${number}"]`);
          if (first && last) {
            watch.frames++;
            const isOpen =
              (first.getBoundingClientRect().left > 100 && !isEnd(first, 1)) ||
              (last.getBoundingClientRect().right < innerWidth && !isEnd(last, 100));
            if (isOpen) watch.blank++;
          }
          requestAnimationFrame(look);
        };
        look();
      });
      for (let number = 4; number <= 100; number++) {
        await page.keyboard.press('ArrowRight');
        await page.waitForTimeout(50);
      }
      await expect(tile(1, 100)).toBeFocused();
      await expect(tile(1, 100)).toBeInViewport({ ratio: 1 });
      const watch = await page.evaluate(
        () => (window as unknown as { watch: { frames: number; blank: number } }).watch,
      );
      expect(watch.frames).toBeGreaterThan(50);
      expect(watch.blank).toBe(0);

      // Down and up again: each shelf keeps its place, and the page follows.
      await page.keyboard.press('ArrowDown');
      await expect(page.locator(':focus')).toHaveAttribute('aria-label', /^Shelf 2, tile/);
      // A shelf at rest keeps what is in sight.
      await expect(tile(1, 50)).not.toBeAttached();
      await expect(tile(1, 95)).toBeAttached();
      await page.keyboard.press('ArrowUp');
      await expect(tile(1, 100)).toBeFocused();
    });
  });
}
