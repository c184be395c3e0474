import type { Page } from '@playwright/test';
import { browserApp } from '../scripts/lib/browserApp';
import { startAddress } from '../tests/browser/forms';
import { ServerAccess } from '../tests/browser/serverAccess';
import { measured } from './data';
import { median, type Row, timed } from './row';

/** As the other benches: closer to a phone than the computer that runs this. */
const SLOWED = 4;
const SCROLLED_S = 10;
/** Of a fast swipe, in px a second. */
const PACE = 6000;
const TIMES = 5;

async function bare(server: ServerAccess, ...paths: string[]): Promise<number> {
  const times: number[] = [];
  for (let at = 0; at < TIMES; at++)
    times.push(await timed(() => Promise.all(paths.map((path) => server.ask(path)))));
  return Math.round(median(times));
}

/** Home draws its last rows long after the first are there, and would take the time that a tab needs. */
const untilAtRest = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<void>((rested) => {
        let timer = setTimeout(rested, 2000);
        new PerformanceObserver(() => {
          clearTimeout(timer);
          timer = setTimeout(rested, 2000);
        }).observe({ type: 'longtask' });
      }),
  );

async function firstRow(page: Page, server: ServerAccess): Promise<Row> {
  const { Items } = await server.ask<{ Items: { Id: string; CollectionType: string }[] }>('/UserViews');
  const library = Items.find(({ CollectionType }) => CollectionType === 'music')?.Id;
  const played = `/Items?parentId=${library}&includeItemTypes=Audio&recursive=true&filters=IsPlayed&limit=20`;
  const request = await bare(server, `${played}&sortBy=DatePlayed&sortOrder=Descending`);
  await untilAtRest(page);
  const row = page.getByRole('tab', { name: 'Music' }).evaluate(async (tab) => {
    const begin = performance.now();
    (tab as HTMLElement).click();
    const isThere = () =>
      [...document.querySelectorAll('h1,h2,h3,[role=heading]')]
        .find(({ textContent }) => textContent === 'Recently played')
        ?.parentElement?.parentElement?.querySelector('[role=button]');
    while (!isThere()) await new Promise(requestAnimationFrame);
    return performance.now() - begin;
  });
  return {
    name: 'Press to the first row of Music',
    value: Math.round(await row),
    unit: 'ms',
    note: `its bare request ${request} ms`,
  };
}

/** From the last letter to the frame that shows what was found. */
async function letterToAnswer(page: Page, server: ServerAccess): Promise<Row> {
  await page.getByRole('tab', { name: 'Search' }).click();
  const field = page.getByRole('textbox', { name: 'Search' });
  const times: number[] = [];
  for (const text of ['silv', 'harb', 'cart', 'velv', 'lett']) {
    await field.fill('');
    await page.getByText('Top result').waitFor({ state: 'detached' });
    // In the page itself: a locator's looking would take a slowed browser much of its time.
    const answer = page.evaluate(async () => {
      await new Promise((typed) => document.addEventListener('input', typed, { once: true }));
      const begin = performance.now();
      const isThere = () =>
        [...document.querySelectorAll('h1,h2,h3,[role=heading]')].some(
          ({ textContent }) => textContent === 'Top result',
        );
      while (!isThere()) await new Promise(requestAnimationFrame);
      return performance.now() - begin;
    });
    await field.fill(text);
    times.push(await answer);
  }
  const types = 'Movie,Series,Episode,BoxSet,MusicAlbum,Audio,AudioBook,Playlist,Video,MusicVideo';
  const request = await bare(
    server,
    `/Items?searchTerm=silv&recursive=true&limit=60&includeItemTypes=${types}`,
    '/Artists?searchTerm=silv&limit=12',
    '/Persons?searchTerm=silv&limit=12',
  );
  return {
    name: 'Last letter to answer',
    value: Math.round(median(times)),
    unit: 'ms',
    note: `the bare requests ${request} ms, and 250 ms of waiting for further letters`,
  };
}

async function scrollSongs(page: Page): Promise<Row[]> {
  await page.goto(startAddress('phone', '/dev/gallery?group=Songs'));
  const songs = page.getByRole('button', { name: /^Song / });
  await songs.first().waitFor();
  const { tasks, rows } = await songs.first().evaluate(
    async (song, [pace, seconds]) => {
      let list = song.parentElement;
      while (list && getComputedStyle(list).overflowY !== 'auto') list = list.parentElement;
      if (!list) throw new Error('The songs have no list.');
      const tasks: number[] = [];
      new PerformanceObserver((found) => {
        for (const task of found.getEntries()) tasks.push(task.duration);
      }).observe({ type: 'longtask' });
      // From the middle: half the songs lie above, half below.
      list.scrollTop = list.scrollHeight / 2;
      const begin = performance.now();
      for (let last = begin; last < begin + seconds * 1000; ) {
        const now = await new Promise<number>(requestAnimationFrame);
        list.scrollTop += Math.max(1, ((now - last) * pace) / 1000);
        last = now;
      }
      return { tasks, rows: list.querySelectorAll('[aria-label^="Song "]').length };
    },
    [PACE, SCROLLED_S] as const,
  );
  return [
    {
      name: `Long tasks in ${SCROLLED_S} s through 100,000 songs`,
      value: tasks.length,
      unit: '',
      note: `the longest ${Math.round(Math.max(0, ...tasks))} ms`,
    },
    { name: 'Songs mounted then', value: rows, unit: '', note: '' },
  ];
}

/** The Music tab and Search, against a server with 100,000 songs. */
export async function musicAndSearchBench(): Promise<Row[]> {
  const app = await browserApp({ slowed: SLOWED, size: 'large', gallery: true });
  try {
    const { page } = await app.signedIn('phone');
    page.setDefaultTimeout(120_000);
    const server = await ServerAccess.signIn(app.serverUrl);
    return [
      await firstRow(page, server),
      await letterToAnswer(page, server),
      ...(await measured('searchWork.ts')),
      ...(await scrollSongs(page)),
    ];
  } finally {
    await app.close();
  }
}
