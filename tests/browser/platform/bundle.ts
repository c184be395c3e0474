/*
 * Bundles `page.tsx` in memory and answers a browser context's requests to one local origin from
 * the result, so no server has to run. The bundle is built on first use and shared by later calls,
 * while the routes are set for each context anew.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { BrowserContext } from '@playwright/test';
import { build } from 'esbuild';

const here = (path: string) => join(__dirname, path);
const ORIGIN = 'http://platform.localhost';

async function bundle(): Promise<Map<string, string>> {
  const { outputFiles } = await build({
    entryPoints: { page: here('page.tsx') },
    bundle: true,
    format: 'esm',
    splitting: true,
    write: false,
    outdir: '/',
    jsx: 'automatic',
    resolveExtensions: ['.web.tsx', '.web.ts', '.web.js', '.tsx', '.ts', '.mjs', '.js'],
    alias: {
      'react-native': 'react-native-web',
      'expo-router': here('router.ts'),
      '@': here('../../../src'),
    },
    define: { __DEV__: 'true', 'process.env.NODE_ENV': '"development"', 'process.env.EXPO_OS': '"web"' },
    logLevel: 'error',
  });
  // With `outdir` at the root, the output paths can be looked up as URL paths.
  return new Map(outputFiles.map((file) => [file.path, file.text]));
}

let built: Promise<Map<string, string>> | undefined;

/** Serves a page of platform parts alone, without the app. Gives its address. */
export async function servePlatformPage(context: BrowserContext): Promise<string> {
  // Keeps the promise and not its result, so calls that overlap share one build.
  built ??= bundle();
  const files = await built;
  await context.route(`${ORIGIN}/**`, (route) => {
    const path = new URL(route.request().url()).pathname;
    const script = files.get(path);
    if (script) return route.fulfill({ contentType: 'text/javascript', body: script });
    // Other paths, such as `/grid`, get the HTML, whose script picks the scene by address.
    return route.fulfill({ contentType: 'text/html; charset=utf-8', body: readFileSync(here('page.html')) });
  });
  return ORIGIN;
}
