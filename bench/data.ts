import { join } from 'node:path';
import { chromium } from '@playwright/test';
import { build } from 'esbuild';
import { findChromium } from '../scripts/lib/setup.mjs';
import type { Row } from './row';

const root = join(import.meta.dirname, '..');
/** Any address will do: the browser never gets past `route`. */
const PAGE = 'http://localhost/';
/** Closer to a phone than the computer that runs this. */
const SLOWED = 4;

export const dataBench = (): Promise<Row[]> => measured('dataWork.ts');

/** The app's own code at work on large data, in a slowed browser. */
export async function measured(work: string): Promise<Row[]> {
  const { outputFiles } = await build({
    entryPoints: [join(root, 'bench', work)],
    write: false,
    bundle: true,
    format: 'iife',
    jsx: 'automatic',
    globalName: 'work',
    tsconfig: join(root, 'tsconfig.json'),
    resolveExtensions: ['.web.tsx', '.web.ts', '.web.js', '.tsx', '.ts', '.mjs', '.js', '.json'],
    alias: { 'react-native': 'react-native-web' },
    define: { 'process.env.NODE_ENV': '"production"', 'process.env.EXPO_OS': '"web"', __DEV__: 'false' },
    logLevel: 'error',
  });
  const browser = await chromium.launch({ executablePath: await findChromium() });
  try {
    const page = await browser.newPage();
    await page.route(PAGE, (route) => route.fulfill({ contentType: 'text/html', body: '<!doctype html>' }));
    await page.goto(PAGE);
    await page.addScriptTag({ content: outputFiles[0]?.text });
    const client = await page.context().newCDPSession(page);
    await client.send('Emulation.setCPUThrottlingRate', { rate: SLOWED });
    return await page.evaluate<Row[]>('work.measure()');
  } finally {
    await browser.close();
  }
}
