/*
 * Drives the app in a browser against sandbox providers and measures what a viewer waits for. One
 * part opens, scrolls and searches a very long channel list on a phone and opens the player's
 * sheets; the other changes channels on a TV and compares that with a bare player on the same
 * stream. Both first add the provider through the app's own form. Times are taken inside the page,
 * so that the driver's delays stay out of them. Each part closes its own app and sandbox before
 * the next one starts.
 */
import { join } from 'node:path';
import type { ElementHandle, Page } from '@playwright/test';
import { startSandbox } from '../sandbox/start';
import { browserApp } from '../scripts/lib/browserApp';
import { startAddress } from '../tests/browser/forms';
import { firstPicture, watchPictures } from './firstPicture';
import { median, type Row } from './row';

const RUNS = 5;
/**
 * Matches the start of the label, whatever follows the name. Its presence also tells that the list
 * stands at its top.
 */
const FIRST_ROW = '[aria-label^="1 Northlight One"]';

type Watch = { pressed: number; shown: number; longest: number };
const watched = (page: Page) => page.evaluate(() => (window as unknown as { watch: Watch }).watch);

/** How long after a press something is there, and the longest time that the page stood still meanwhile. */
async function timed(page: Page, selector: string, press: () => Promise<unknown>) {
  // Installed before the press, with a new record for each call. The wanted element must not be
  // there yet, or the first frame after the press would already count as success.
  await page.evaluate((wanted) => {
    const watch: Watch = { pressed: 0, shown: 0, longest: 0 };
    Object.assign(window, { watch });
    const begin = ({ timeStamp }: Event) => {
      // Keeps the first event only: a click brings a pointerup, while filling a field brings an
      // input event without any key.
      watch.pressed ||= timeStamp;
    };
    for (const name of ['pointerup', 'keydown', 'input']) addEventListener(name, begin, true);
    let last = performance.now();
    const look = () => {
      const now = performance.now();
      // Compares neighbouring frames, from the press on. Frames 16 ms apart with one pause of 300
      // ms give about 300.
      if (watch.pressed) watch.longest = Math.max(watch.longest, now - last);
      last = now;
      if (watch.pressed && document.querySelector(wanted)) watch.shown = now;
      else requestAnimationFrame(look);
    };
    look();
  }, selector);
  await press();
  await page.waitForFunction(() => (window as unknown as { watch: Watch }).watch.shown > 0);
  const { pressed, shown, longest } = await watched(page);
  return { ms: Math.round(shown - pressed), longest: Math.round(longest) };
}

async function addProvider(page: Page, form: 'phone' | 'tv', url: string): Promise<void> {
  // The provider form is reached through a different tab on each form.
  const tab = form === 'tv' ? '(live)' : '(library)';
  await page.goto(startAddress(form, `/(tabs)/${tab}/live-tv/provider?kind=xtream`));
  await page.getByLabel('Server address').fill(url);
  await page.getByLabel('User name').fill('aerial');
  await page.getByLabel('Password').fill('aerial');
  await page.getByRole('button', { name: 'Add provider' }).click();
  // Returns only when the first channel is visible, so callers can rely on a loaded list.
  await page.locator(FIRST_ROW).waitFor();
}

/** The box that scrolls the longest list, once all of that is there. */
async function longList(page: Page) {
  // Finds the box by its size, as 200,000 rows of more than 50 pixels are higher than 10 million.
  // The second condition rules out the tall content itself, which is as high as it scrolls. While
  // nothing matches, the search is repeated.
  const box = await page.waitForFunction(() =>
    [...document.querySelectorAll('div')].find((one) => one.scrollHeight > 1e7 && one.clientHeight < 1e4),
  );
  return box.asElement() as ElementHandle<HTMLElement>;
}

/** Flings the list from end to end, and tells how long the page stood still at most. */
const fling = async (page: Page) =>
  (await longList(page)).evaluate(async (list) => {
    const frame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve));
    let longest = 0;
    let last = await frame();
    // 60 steps of 120 pixels cover 7,200; the other 60 add the whole height once more. The browser
    // stops at the end of the list by itself.
    for (let step = 0; step < 120; step++) {
      // A second of it as a finger does it, then in leaps to the end.
      list.scrollTop += step < 60 ? 120 : list.scrollHeight / 60;
      const now = await frame();
      longest = Math.max(longest, now - last);
      last = now;
    }
    return Math.round(longest);
  });

/** Opens a sheet of the player, and closes it again. */
async function openSheet(page: Page, name: string): Promise<number> {
  const button = page.getByRole('button', { name });
  const rows = page.getByRole('radio');
  // When the controls are hidden, a tap on the picture has to bring the button back first.
  if (!(await button.isVisible())) await page.touchscreen.tap(200, 300);
  const { ms } = await timed(page, '[role="radio"]', () => button.click());
  await page.getByRole('button', { name: 'Close' }).last().click();
  // A row left over from this sheet would be taken for the next sheet's first row, and end that
  // timing at once.
  await rows.first().waitFor({ state: 'detached' });
  return ms;
}

async function longLists(): Promise<Row[]> {
  const provider = await startSandbox({ name: 'Aerial', size: 'large' });
  const app = await browserApp();
  try {
    const { page, context } = await app.signedIn('phone');
    page.setDefaultTimeout(240_000);
    await addProvider(page, 'phone', provider.url);
    // Walks through the browser's private file system, folder by folder, until it has every file
    // name.
    const isSaved = () =>
      page.evaluate(async () => {
        const names: string[] = [];
        const list = async (folder: FileSystemDirectoryHandle) => {
          for await (const [name, entry] of folder.entries())
            if (entry.kind === 'file') names.push(name);
            else await list(entry as FileSystemDirectoryHandle);
        };
        await list(await navigator.storage.getDirectory());
        return names.includes('channels.json');
      });
    // The page is loaded anew below, so the list must be stored by then to be shown from the
    // device.
    while (!(await isSaved())) await page.waitForTimeout(500);
    const processor = await context.newCDPSession(page);
    const openAt = async (rate: number) => {
      await page.goto(startAddress('phone', '/libraries'));
      // By then Live TV itself has been fetched.
      await page.waitForTimeout(8000);
      // Set after the waiting, right before the press. The rate stays in force, so the last call
      // has to be the one with 1.
      await processor.send('Emulation.setCPUThrottlingRate', { rate });
      return timed(page, FIRST_ROW, () => page.getByRole('button', { name: /^Live TV,/ }).click());
    };
    const slow = await openAt(4);
    const open = await openAt(1);
    const longest = await fling(page);
    const search = page.getByLabel('Search channels by name or number');
    // Clears the rows away first. Otherwise a channel with HD in its label could already be there,
    // and the typing would seem to take no time.
    await search.fill('nothing like it');
    await page.waitForTimeout(3000);
    const typed = await timed(page, '[aria-label*=" HD"]', () => search.fill('hd'));
    await search.fill('');
    await page.locator(FIRST_ROW).waitFor();
    // So that the sheet lists as many channels as it ever does.
    await (await longList(page)).evaluate((list) => {
      list.scrollTop = 7000;
    });
    // The list drops rows that are far out of view, so this shows that the scrolling has taken
    // effect before a row is picked.
    await page.locator(FIRST_ROW).waitFor({ state: 'detached' });
    // The eleventh of the rows there now, each of which begins with its channel number.
    await page.getByRole('button', { name: /^\d+ / }).nth(10).click();
    await page.getByRole('button', { name: 'Channels' }).waitFor();
    const sheet: number[] = [];
    const bare: number[] = [];
    // Both sheets take turns, so that a slow moment of the machine touches both medians alike.
    for (let run = 0; run < RUNS; run++) {
      sheet.push(await openSheet(page, 'Channels'));
      bare.push(await openSheet(page, 'Screen size'));
    }
    return [
      {
        name: '200,000 saved channels: first rows',
        value: open.ms,
        unit: 'ms',
        note: `after the press; wished: at most 2000; longest hold-up ${open.longest} ms`,
      },
      {
        name: 'The same on a processor a quarter as fast',
        value: slow.ms,
        unit: 'ms',
        note: `longest hold-up ${slow.longest} ms`,
      },
      {
        name: '200,000 channels: scrolling',
        value: longest,
        unit: 'ms',
        note: 'the longest frame, to the end',
      },
      { name: '200,000 channels: typing "hd"', value: typed.ms, unit: 'ms', note: 'wished: at most 320' },
      {
        name: "The player's channel sheet",
        value: median(sheet),
        unit: 'ms',
        note: `of 200,000; wished: at most 100; a sheet of three rows: ${median(bare)} ms`,
      },
    ];
  } finally {
    await app.close();
    await provider.close();
  }
}

/**
 * The small part of mpegts.js that is used here. The library is loaded by a script tag and found
 * on the window.
 */
type Mpegts = {
  createPlayer(
    source: object,
    settings: object,
  ): { attachMediaElement(video: HTMLVideoElement): void; load(): void; destroy(): void };
};

/** The same stream with the browser's player for such streams alone. */
const bareStream = (page: Page, url: string) =>
  page.evaluate(async (address) => {
    const { mpegts } = window as unknown as { mpegts: Mpegts };
    const video = document.createElement('video');
    document.body.replaceChildren(video);
    const begun = performance.now();
    // Asked for before the stream is loaded, so that the very first picture can't be missed.
    const shown = new Promise((resolve) => video.requestVideoFrameCallback(resolve));
    const player = mpegts.createPlayer({ type: 'mpegts', isLive: true, url: address }, {});
    player.attachMediaElement(video);
    player.load();
    // Playing may begin before a picture is there, so both have to be done.
    await Promise.all([video.play(), shown]);
    const ms = performance.now() - begun;
    // Ends the stream, so that it doesn't run on beside the next zap.
    player.destroy();
    return ms;
  }, url);

async function zaps(): Promise<Row[]> {
  const provider = await startSandbox({ name: 'Aerial' });
  const app = await browserApp();
  try {
    const { page } = await app.signedIn('tv');
    page.setDefaultTimeout(120_000);
    const bare = (await app.open('phone')).page;
    // Opens a page of the provider itself, so that the bare player fetches the stream from its own
    // origin.
    await bare.goto(`${provider.url}/sandbox/requests`);
    await bare.addScriptTag({ path: join(import.meta.dirname, '../node_modules/mpegts.js/dist/mpegts.js') });
    // Works from the next page load on, so it must come before the provider's form is opened.
    await watchPictures(page);
    await addProvider(page, 'tv', provider.url);
    let stream = '';
    // Remembers the latest stream that the app asked for, so that the bare player gets the same
    // channel right after it.
    page.on('request', (request) => {
      if (/\/live\/.*\.ts/.test(request.url())) stream = request.url();
    });
    await page.locator(FIRST_ROW).focus();
    const own: number[] = [];
    const alone: number[] = [];
    // Six passes: the first opens the player from the list and is left out of the medians, the
    // other five change the channel.
    for (let run = 0; run <= RUNS; run++) {
      // The second press tunes at once.
      for (const key of run ? ['PageUp', 'Enter'] : ['Enter']) await page.keyboard.press(key);
      const { ms } = await firstPicture(page);
      // Which began with fetching the player.
      if (run) own.push(ms);
      if (run) alone.push(await bareStream(bare, stream));
      // Until the controls are gone, and the keys change the channel.
      await page.waitForTimeout(4000);
    }
    // A ratio depends less on the machine than the milliseconds do: 900 ms beside 600 ms gives
    // 1.5.
    const share = median(own) / median(alone);
    return [
      {
        name: 'Zap: key to picture',
        value: Math.round(share * 10) / 10,
        unit: 'times',
        note: `as long as the bare stream; ${Math.round(median(own))} ms`,
      },
    ];
  } finally {
    await app.close();
    await provider.close();
  }
}

/** Live TV with the longest list of the sandbox, and how fast it zaps. */
export const liveTvScreensBench = async (): Promise<Row[]> => [...(await longLists()), ...(await zaps())];
