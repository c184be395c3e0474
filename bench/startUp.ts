import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import type { Page } from '@playwright/test';
import { browserApp } from '../scripts/lib/browserApp';
import { buildApp } from '../scripts/lib/setup.mjs';
import { startAddress } from '../tests/browser/forms';
import type { Row } from './row';

/** As the other benches: closer to a phone than the computer that runs this. */
const SLOWED = 4;

const kB = (bytes: number) => Math.round(bytes / 1000);

/** What a browser fetches before the first screen: the scripts that the page itself names. */
function firstDownload(folder: string): number {
  const page = readFileSync(join(folder, 'index.html'), 'utf8');
  const scripts = [...page.matchAll(/<script src="([^"]+)"/g)].map(([, path = '']) => join(folder, path));
  return scripts.reduce((sum, file) => sum + gzipSync(readFileSync(file)).length, 0);
}

function androidBytecode(folder: string): number {
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' });
  const bytecode = files.find((file) => file.endsWith('.hbc'));
  return bytecode ? statSync(join(folder, bytecode)).size : 0;
}

/** Notes when a text is first on the screen, and every task that held the page up, from the start of each page. */
async function watch(page: Page, text: string) {
  await page.addInitScript((wanted) => {
    const seen = { at: 0, longTasks: [] as number[] };
    Object.assign(window, { seen });
    new PerformanceObserver((list) => {
      for (const task of list.getEntries()) if (!seen.at) seen.longTasks.push(task.duration);
    }).observe({ type: 'longtask', buffered: true });
    const look = () => {
      if (document.body?.textContent.includes(wanted)) seen.at = performance.now();
      else requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  }, text);
  return async () => {
    await page.waitForFunction(() => (window as unknown as { seen: { at: number } }).seen.at > 0);
    return page.evaluate(() => {
      const { at, longTasks } = (window as unknown as { seen: { at: number; longTasks: number[] } }).seen;
      return { at: Math.round(at), count: longTasks.length, longest: Math.round(Math.max(0, ...longTasks)) };
    });
  };
}

/** How soon something stands on the screen, in a browser slowed down to a phone's or TV's pace. */
export async function startUpBench(): Promise<Row[]> {
  const rows: Row[] = [];
  const android = await buildApp('android');
  const app = await browserApp({ slowed: SLOWED });
  try {
    rows.push(
      {
        name: 'First download',
        value: kB(firstDownload(app.folder)),
        unit: 'kB',
        note: 'compressed scripts',
      },
      { name: 'Android bytecode', value: kB(androidBytecode(android.folder)), unit: 'kB', note: '' },
    );
    for (const form of ['phone', 'tv'] as const) {
      const fresh = await app.open(form);
      const signIn = await watch(fresh.page, 'Den');
      await fresh.page.goto(startAddress(form));
      const first = await signIn();
      rows.push({ name: `First screen, ${form}`, value: first.at, unit: 'ms', note: 'nobody signed in' });
      await fresh.context.close();

      const { page, context } = await app.signedIn(form);
      const home = await watch(page, 'Continue watching');
      await page.goto(startAddress(form));
      const cached = await home();
      rows.push({
        name: `First row of Home, ${form}`,
        value: cached.at,
        unit: 'ms',
        note: `saved cache; ${cached.count} long tasks, the longest ${cached.longest} ms`,
      });
      await context.close();
    }
    return rows;
  } finally {
    await app.close();
  }
}
