import type { Page } from '@playwright/test';
import { browserApp } from '../scripts/lib/browserApp';
import { startAddress } from '../tests/browser/forms';
import { ServerAccess } from '../tests/browser/serverAccess';
import { measured } from './data';
import type { Row } from './row';

const RUNS = 3;
const FILM = 'Umbra';

/** The same bytes into the same store, with nothing around: in ms. */
const bareFetch = (page: Page, url: string) =>
  page.evaluate(async (address) => {
    const code = `onmessage = async ({ data }) => {
      const begun = performance.now();
      const folder = await navigator.storage.getDirectory();
      const file = await (await folder.getFileHandle('bare', { create: true })).createSyncAccessHandle();
      const reader = (await fetch(data, { cache: 'no-store' })).body.getReader();
      let at = 0;
      for (let read = await reader.read(); !read.done; read = await reader.read())
        at += file.write(read.value, { at });
      file.flush();
      file.close();
      await folder.removeEntry('bare');
      postMessage(performance.now() - begun);
    }`;
    const worker = new Worker(URL.createObjectURL(new Blob([code])));
    const took = new Promise<number>((resolve) => {
      worker.onmessage = ({ data }) => resolve(data);
    });
    worker.postMessage(address);
    return took;
  }, url);

/** From the press of the button until the film is finished, its pictures and subtitles included. */
async function download(page: Page): Promise<number> {
  const facts = page.getByTestId('facts');
  const begun = Date.now();
  await page.getByRole('button', { name: `Download ${FILM}` }).click();
  await facts.getByText('"state":"completed"').waitFor({ timeout: 120_000 });
  const took = Date.now() - begun;
  await page.getByRole('button', { name: `Remove ${FILM}` }).click();
  await facts.getByText('[]', { exact: true }).waitFor();
  return took;
}

async function speed(): Promise<Row> {
  const app = await browserApp({ gallery: true });
  try {
    const { page } = await app.signedIn('phone');
    const id = await (await ServerAccess.signIn(app.serverUrl)).find('Movie', FILM);
    await page.goto(startAddress('phone', `/dev/downloads?ids=${id}`));
    const url = `${app.serverUrl}/Videos/${id}/stream.mp4?static=true`;
    await bareFetch(page, url);
    const [bare, own] = [[0], [0]];
    for (let run = 0; run < RUNS; run++) {
      bare[run] = await bareFetch(page, url);
      own[run] = await download(page);
    }
    const [least, took] = [Math.min(...bare), Math.min(...own)];
    const note = `${took} ms, a bare fetch into the same store ${Math.round(least)} ms`;
    return { name: 'a film of 167 MB', value: Math.round((100 * took) / least) / 100, unit: '×', note };
  } finally {
    await app.close();
  }
}

export const downloadsBench = async (): Promise<Row[]> => [
  await speed(),
  ...(await measured('downloadsWork.tsx')),
];
