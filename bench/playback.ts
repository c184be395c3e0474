import type { Page } from '@playwright/test';
import { browserApp } from '../scripts/lib/browserApp';
import { startAddress } from '../tests/browser/forms';
import { ServerAccess } from '../tests/browser/serverAccess';
import { firstPicture, watchPictures } from './firstPicture';
import { median, type Row } from './row';
import { scriptMs } from './scripts';

/** As the other benches: closer to a phone than the computer that runs this. */
const SLOWED = 4;
const RUNS = 5;
const WATCHED_S = 60;
/** Plays as it is in every browser. */
const FILM = 'A Lantern for Ivo';

/** The same file in a video element alone, under an address that the browser's cache doesn't know. */
const bareVideo = (page: Page, source: string, run: number) =>
  page.evaluate(
    async ([address]) => {
      const video = document.createElement('video');
      document.body.replaceChildren(video);
      const begun = performance.now();
      const shown = new Promise((resolve) => video.requestVideoFrameCallback(resolve));
      video.src = address ?? '';
      await Promise.all([video.play(), shown]);
      const ms = performance.now() - begun;
      video.removeAttribute('src');
      video.load();
      return ms;
    },
    [`${source}&run=${run}`],
  );

/** How soon a film shows after the press, and what it costs while it plays. */
export async function playbackBench(): Promise<Row[]> {
  const app = await browserApp({ slowed: SLOWED });
  try {
    const { page } = await app.signedIn('phone');
    page.setDefaultTimeout(120_000);
    const bare = (await app.open('phone')).page;
    await bare.goto(`${app.serverUrl}/System/Ping`);
    await watchPictures(page);
    const film = await (await ServerAccess.signIn(app.serverUrl)).findFilm(FILM);
    await page.goto(startAddress('phone', `/item/${film}`));
    // By then the player's code has been fetched, as for anybody who looked around first.
    await page.waitForTimeout(10_000);
    const pressed: number[] = [];
    const alone: number[] = [];
    for (let run = 0; run < RUNS; run++) {
      await page.getByRole('button', { name: 'Play', exact: true }).click();
      const { ms, source } = await firstPicture(page);
      pressed.push(ms);
      if (run < RUNS - 1) await page.keyboard.press('Escape');
      alone.push(await bareVideo(bare, source, run));
    }
    const script = await scriptMs(page, WATCHED_S);
    return [
      { name: 'Press to first picture', value: Math.round(median(pressed)), unit: 'ms', note: 'direct play' },
      { name: 'The same file in a bare <video>', value: Math.round(median(alone)), unit: 'ms', note: '' },
      { name: `Scripts during ${WATCHED_S} s of playback`, value: Math.round(script), unit: 'ms', note: '' },
    ];
  } finally {
    await app.close();
  }
}
