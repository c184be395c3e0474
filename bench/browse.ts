import type { Page } from '@playwright/test';
import { browserApp } from '../scripts/lib/browserApp';
import { startAddress } from '../tests/browser/forms';
import { countRedraws } from '../tests/browser/redraws';
import { ServerAccess } from '../tests/browser/serverAccess';
import type { Row } from './row';

/** As the other benches: closer to a phone than the computer that runs this. */
const SLOWED = 4;
const POSTERS = 5000;
const COLUMNS = 3;
const WATCHED_S = 10;
/** Plays as it is in every browser. */
const FILM = 'A Lantern for Ivo';

/** Of a fast swipe, in px a second. */
const PACE = 6000;

/** Scrolls a library down at a thumb's pace; further pages come in on the way. */
async function scrollLibrary(page: Page): Promise<{ longTasks: number[]; tiles: number }> {
  await page.getByRole('tab', { name: 'Library' }).click();
  await page.getByRole('button', { name: 'Films' }).click();
  const tiles = page.getByRole('button', { name: /, (19|20)\d\d/ }).locator('visible=true');
  await tiles.first().waitFor();
  const longTasks = await tiles.first().evaluate(
    async (tile, [rows, pace]) => {
      let list = tile.parentElement;
      while (list && getComputedStyle(list).overflowY !== 'auto') list = list.parentElement;
      if (!list) throw new Error('The library has no list.');
      const tasks: number[] = [];
      new PerformanceObserver((found) => {
        for (const task of found.getEntries()) tasks.push(task.duration);
      }).observe({ type: 'longtask' });
      const end = rows * tile.getBoundingClientRect().height;
      let last = performance.now();
      while (list.scrollTop < end) {
        const now = await new Promise(requestAnimationFrame);
        list.scrollTop += Math.max(1, ((now - last) * pace) / 1000);
        last = now;
      }
      return tasks;
    },
    [POSTERS / COLUMNS, PACE] as const,
  );
  return { longTasks, tiles: await tiles.count() };
}

/** What is drawn again on Home while a film plays on in the small player. */
async function redrawsWhilePlaying(page: Page, serverUrl: string): Promise<number> {
  const tally = await countRedraws(page);
  const film = await (await ServerAccess.signIn(serverUrl)).findFilm(FILM);
  await page.goto(startAddress('phone', `/item/${film}`));
  await page
    .getByRole('button', { name: /^(Play|Resume)/ })
    .first()
    .click();
  await page.waitForURL('**/player*');
  await page.locator('video').waitFor();
  await page.goBack();
  await page.getByRole('tab', { name: 'Home' }).click();
  await page.getByText('Continue watching').first().waitFor();
  await page.waitForTimeout(5000);
  await tally();
  await page.waitForTimeout(WATCHED_S * 1000);
  return (await tally()).redrawn;
}

/** Lists under a thumb, and Home at rest. */
export async function browseBench(): Promise<Row[]> {
  const app = await browserApp({ slowed: SLOWED, size: 'large' });
  try {
    const { page } = await app.signedIn('phone');
    page.setDefaultTimeout(120_000);
    const { longTasks, tiles } = await scrollLibrary(page);
    const longest = Math.round(Math.max(0, ...longTasks));
    const redrawn = await redrawsWhilePlaying(page, app.serverUrl);
    return [
      {
        name: `Long tasks over ${POSTERS} posters`,
        value: longTasks.length,
        unit: '',
        note: `the longest ${longest} ms`,
      },
      { name: 'Tiles mounted then', value: tiles, unit: '', note: '' },
      {
        name: `Redraws on Home in ${WATCHED_S} s of playback`,
        value: redrawn,
        unit: '',
        note: 'the small player included',
      },
    ];
  } finally {
    await app.close();
  }
}
