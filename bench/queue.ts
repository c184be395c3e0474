import type { Page } from '@playwright/test';
import { browserApp } from '../scripts/lib/browserApp';
import { startAddress } from '../tests/browser/forms';
import { ServerAccess } from '../tests/browser/serverAccess';
import { press } from './playlists';
import type { Row } from './row';

/** As the other benches: closer to a phone than the computer that runs this. */
const SLOWED = 4;
const FRAMES = 120;

/** Scrolls quickly through the queue; gives how long a frame takes, and how often no song was there to see. */
const scrollThrough = (page: Page) =>
  page.evaluate(async (frames) => {
    const headings = [...document.querySelectorAll('[role="heading"],h1,h2')];
    let list = headings.find(({ textContent }) => textContent === 'Now playing')?.parentElement;
    while (list && list.scrollHeight < 10 * list.clientHeight) list = list.parentElement;
    if (!list) throw new Error('There is no queue to scroll.');
    const took: number[] = [];
    let [empty, last] = [0, performance.now()];
    for (let frame = 0; frame < frames; frame++) {
      list.scrollTop += list.clientHeight / 4;
      const now = await new Promise(requestAnimationFrame);
      took.push(now - last);
      last = now;
      const { left, top, width, height } = list.getBoundingClientRect();
      const middle = document.elementFromPoint(left + width / 3, top + height / 2);
      if (!middle?.closest('[role="button"]')) empty++;
    }
    return { median: Math.round(took.sort((a, b) => a - b)[frames >> 1] ?? 0), empty };
  }, FRAMES);

/** The queue's panel with 2,000 songs that the user put there, after another 2,000 of the list that plays. */
export async function queueBench(): Promise<Row[]> {
  const app = await browserApp({ slowed: SLOWED, size: 'large' });
  try {
    const { page } = await app.signedIn('phone');
    page.setDefaultTimeout(120_000);
    const server = await ServerAccess.signIn(app.serverUrl);
    const playlist = await server.find('Playlist', 'Two Thousand Songs');
    await page.goto(startAddress('phone', `/item/${playlist}`));
    await page.getByRole('button', { name: 'Play', exact: true }).first().click();
    const bar = page.getByRole('button', { name: /^Now playing/ });
    await bar.waitFor();
    await page.getByRole('button', { name: 'More', exact: true }).first().click();
    await page.getByRole('button', { name: 'Play next' }).click();
    await page.getByText('2000 items play next').waitFor();
    await bar.click();
    await page.getByRole('button', { name: /^Queue, 3999/ }).waitFor();
    await page.waitForTimeout(3000);
    const open = await press(page, /^Queue, 3999/, 'Playing from Two Thousand Songs');
    const scrolled = await scrollThrough(page);
    return [
      {
        name: 'Press to queue of 4,000 songs',
        value: open.ms,
        unit: 'ms',
        note: `the longest task ${open.longest} ms`,
      },
      {
        name: 'A frame while it is scrolled',
        value: scrolled.median,
        unit: 'ms',
        note: `${scrolled.empty} of ${FRAMES} frames without a song in the middle`,
      },
    ];
  } finally {
    await app.close();
  }
}
