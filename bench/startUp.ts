import { mkdtempSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import type { Page } from '@playwright/test';
import { build } from 'esbuild';
import { browserApp } from '../scripts/lib/browserApp';
import { run } from '../scripts/lib/processes.mjs';
import { serveApp } from '../scripts/lib/serve.mjs';
import { bin, buildApp } from '../scripts/lib/setup.mjs';
import { startAddress } from '../tests/browser/forms';
import { startApp } from '../tests/device/madeUpDevice.mjs';
import { median, type Row } from './row';

/** As the other benches: closer to a phone than the computer that runs this. */
const SLOWED = 4;
const STARTS = 9;

const round = (ratio: number) => Math.round(100 * ratio) / 100;
const kB = (bytes: number) => Math.round(bytes / 1000);

/** What a browser fetches before the first screen: the scripts that the page itself names. */
function firstDownload(folder: string): number {
  const page = readFileSync(join(folder, 'index.html'), 'utf8');
  const scripts = [...page.matchAll(/<script src="([^"]+)"/g)].map(([, path = '']) => join(folder, path));
  return scripts.reduce((sum, file) => sum + gzipSync(readFileSync(file)).length, 0);
}

function fileOf(folder: string, ending: string): string {
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' });
  const found = files.find((file) => file.endsWith(ending));
  if (!found) throw new Error(`${folder} holds no ${ending} file.`);
  return join(folder, found);
}

/** How many of its modules the app runs on a device before a text is there. */
async function modulesBeforeText(): Promise<number> {
  const { folder } = await buildApp('android', { readable: true });
  const app = startApp('phone', fileOf(join(folder, '_expo'), '.js'));
  while (!app.modulesBeforeText()) await new Promise((resolve) => setTimeout(resolve, 1));
  return app.modulesBeforeText();
}

/** A page that starts React, shows one text and does nothing else. */
async function serveBareReact() {
  const folder = mkdtempSync(join(tmpdir(), 'bare-react-'));
  const contents = `
    import { createRoot } from 'react-dom/client';
    createRoot(document.getElementById('root')).render('Bare React');`;
  await build({
    stdin: { contents, resolveDir: __dirname },
    outfile: join(folder, 'page.js'),
    bundle: true,
    minify: true,
    define: { 'process.env.NODE_ENV': '"production"' },
  });
  writeFileSync(
    join(folder, 'index.html'),
    '<!doctype html><div id="root"></div><script src="/page.js" defer></script>',
  );
  return serveApp(folder, 0);
}

/** A page of the app's router with one text: what the app takes beyond it is its own. */
async function serveEmptyPage() {
  const folder = mkdtempSync(join(tmpdir(), 'empty-page-'));
  const { ok, output } = await run(bin('expo'), ['export', '--platform', 'web', '--output-dir', folder], {
    cwd: join(__dirname, 'emptyPage'),
    stdio: ['ignore', 'pipe', 'pipe'],
    env: { EXPO_OFFLINE: '1', EXPO_NO_TELEMETRY: '1', CI: '1' },
  });
  if (!ok) throw new Error(output);
  return serveApp(folder, 0);
}

/**
 * Notes when a text is first on the screen, and every task that held the page up, from the start of each page. The page
 * tells of it: whoever asks it meanwhile loads a script of Playwright's own into it.
 */
async function watch(page: Page, text: string) {
  const SHOWN = 'The text is on the screen.';
  const shown = page.waitForEvent('console', { predicate: (message) => message.text() === SHOWN });
  await page.addInitScript(
    ([wanted, told]) => {
      const seen = { at: 0, longTasks: [] as number[] };
      Object.assign(window, { seen });
      new PerformanceObserver((list) => {
        for (const task of list.getEntries()) if (!seen.at) seen.longTasks.push(task.duration);
      }).observe({ type: 'longtask', buffered: true });
      const look = () => {
        if (document.body?.textContent.includes(wanted)) {
          seen.at = performance.now();
          console.debug(told);
        } else requestAnimationFrame(look);
      };
      requestAnimationFrame(look);
    },
    [text, SHOWN] as const,
  );
  return async () => {
    await shown;
    return page.evaluate(() => {
      const { at, longTasks } = (window as unknown as { seen: { at: number; longTasks: number[] } }).seen;
      return { at: Math.round(at), count: longTasks.length, longest: Math.round(Math.max(0, ...longTasks)) };
    });
  };
}

/** How soon something stands on the screen, in a browser slowed down to a phone's or TV's pace. */
export async function startUpBench(): Promise<Row[]> {
  const rows: Row[] = [
    {
      name: 'Modules run, Android',
      value: await modulesBeforeText(),
      unit: '',
      note: 'before the first text',
    },
  ];
  const android = await buildApp('android');
  const bare = await serveBareReact();
  const empty = await serveEmptyPage();
  const app = await browserApp({ slowed: SLOWED });
  const firstScreen = async (form: 'phone' | 'tv', address: string, text: string) => {
    const { page, context } = await app.open(form);
    const shown = await watch(page, text);
    await page.goto(address);
    const { at } = await shown();
    await context.close();
    return at;
  };
  try {
    rows.push(
      {
        name: 'First download',
        value: kB(firstDownload(app.folder)),
        unit: 'kB',
        note: 'compressed scripts',
      },
      {
        name: 'Android bytecode',
        value: kB(statSync(fileOf(android.folder, '.hbc')).size),
        unit: 'kB',
        note: '',
      },
    );
    for (const form of ['phone', 'tv'] as const) {
      const own: number[] = [];
      const bares: number[] = [];
      const empties: number[] = [];
      // In turns, so that whatever else the computer does slows both.
      for (let start = 0; start < STARTS; start += 1) {
        bares.push(await firstScreen(form, bare.url, 'Bare React'));
        empties.push(await firstScreen(form, empty.url, 'Empty page'));
        own.push(await firstScreen(form, startAddress(form), 'Enter your server address'));
      }
      rows.push({
        name: `First screen, ${form}`,
        value: round(median(own) / median(empties)),
        unit: 'times',
        note: `as long as an empty page of its router, ${round(median(own) / median(bares))} as bare React; ${median(own)} ms`,
      });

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
    bare.close();
    empty.close();
    await app.close();
  }
}
