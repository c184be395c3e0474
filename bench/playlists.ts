import type { Page } from '@playwright/test';
import { browserApp } from '../scripts/lib/browserApp';
import type { Row } from './row';

/** As the other benches: closer to a phone than the computer that runs this. */
const SLOWED = 4;

/** Bytes a second, as away from home. */
const LINE = 1_250_000;
/** Of the playlist. */
const FIRST_SONG = 'Fever Dream Radio';

/** Presses a button, waits for the text that it brings to the screen, and watches what comes after. */
export async function press(page: Page, name: string | RegExp, text: string) {
  const button = page.getByRole('button', { name }).locator('visible=true').first();
  return button.evaluate(async (view, wanted) => {
    const longTasks = [0];
    const observer = new PerformanceObserver((list) => {
      for (const task of list.getEntries()) longTasks.push(task.duration);
    });
    observer.observe({ type: 'longtask' });
    const begin = performance.now();
    (view as HTMLElement).click();
    // Facts are written with spaces at which no line breaks.
    while (!document.body.textContent.replaceAll('\u00a0', ' ').includes(wanted)) {
      await new Promise(requestAnimationFrame);
      if (performance.now() - begin > 60_000) throw new Error(`"${wanted}" doesn't come.`);
    }
    const ms = Math.round(performance.now() - begin);
    await new Promise((resolve) => setTimeout(resolve, 3000));
    observer.disconnect();
    return { ms, longest: Math.round(Math.max(...longTasks)) };
  }, text);
}

/** The long playlist of the large library. */
export async function playlistsBench(): Promise<Row[]> {
  const app = await browserApp({ slowed: SLOWED, size: 'large' });
  try {
    const { page } = await app.signedIn('phone');
    page.setDefaultTimeout(120_000);
    await fetch(`${app.serverUrl}/sandbox/faults`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ path: '^/Playlists/.*/Items', speed: LINE }),
    });
    await page.getByRole('tab', { name: 'Library' }).click();
    await page.getByRole('button', { name: 'Playlists' }).click();
    const open = await press(page, 'Two Thousand Songs', FIRST_SONG);
    const edit = await press(page, 'Reorder', 'Drag the handles');
    const row = (name: string, { ms, longest }: typeof open): Row => ({
      name,
      value: ms,
      unit: 'ms',
      note: `the longest task ${longest} ms`,
    });
    return [row('Press to songs, playlist of 2,000', open), row('Press to its editor', edit)];
  } finally {
    await app.close();
  }
}
