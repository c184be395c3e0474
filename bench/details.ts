import type { Locator } from '@playwright/test';
import { browserApp } from '../scripts/lib/browserApp';
import type { Row } from './row';

/** As the other benches: closer to a phone than the computer that runs this. */
const SLOWED = 4;
const FILMS = 7;

/** From the press on a tile to the frame that shows the page's title and play button. */
const pressToPage = (tile: Locator) =>
  tile.evaluate(async (view) => {
    const name = view.getAttribute('aria-label')?.split(',')[0];
    const shows = (selector: string, wanted: (view: Element) => boolean) =>
      [...document.querySelectorAll(selector)].some((found) => wanted(found) && found.checkVisibility());
    const begin = performance.now();
    (view as HTMLElement).click();
    while (
      !shows('h1', ({ textContent, ariaLabel }) => (ariaLabel ?? textContent) === name) ||
      !shows('[aria-label^="Play"],[aria-label^="Resume"]', () => true)
    )
      await new Promise(requestAnimationFrame);
    await new Promise(requestAnimationFrame);
    return performance.now() - begin;
  });

/** Films opened from their tiles, each for the first time. */
export async function detailsBench(): Promise<Row[]> {
  const app = await browserApp({ slowed: SLOWED });
  try {
    const { page } = await app.signedIn('phone');
    page.setDefaultTimeout(120_000);
    await page.getByRole('tab', { name: 'Library' }).click();
    await page.getByRole('button', { name: 'Films' }).click();
    const tiles = page.getByRole('button', { name: /, (19|20)\d\d/ }).locator('visible=true');
    const times: number[] = [];
    for (let at = 0; at < FILMS; at++) {
      await tiles.nth(at).waitFor();
      times.push(await pressToPage(tiles.nth(at)));
      await page.getByText('Cast & crew').locator('visible=true').waitFor();
      await page.goBack();
    }
    times.sort((a, b) => a - b);
    return [
      {
        name: 'Press to page, film',
        value: Math.round(times[FILMS >> 1] ?? 0),
        unit: 'ms',
        note: `the slowest ${Math.round(times.at(-1) ?? 0)} ms`,
      },
    ];
  } finally {
    await app.close();
  }
}
