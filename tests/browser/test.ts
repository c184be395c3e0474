import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { test as base, type Page } from '@playwright/test';

/** Starts one server of the sandbox on a free port, in a process of its own. */
async function startServer(name: string) {
  const child = spawn(
    process.execPath,
    ['--import', 'tsx', 'sandbox/main.ts', '--port', '0', '--name', name],
    {
      stdio: ['ignore', 'pipe', 'inherit'],
    },
  );
  const [line] = await once(child.stdout, 'data');
  const url = /http:\S+/.exec(String(line))?.[0];
  if (!url) throw new Error(`The server ${name} didn't start: ${line}`);
  return { url, close: () => child.kill() };
}

/** Tells a page which servers are nearby, before it is opened. */
export async function placeNear(page: Page, servers: Record<string, string>): Promise<void> {
  const nearby = Object.values(servers).join();
  await page.addInitScript((addresses) => sessionStorage.setItem('servers', addresses), nearby);
  await page.routeWebSocket(/\/(hot|message)/, () => {});
  // Notes of the development server lie over the page's buttons.
  await page.addInitScript(() => {
    const sheet = new CSSStyleSheet();
    sheet.replaceSync('#error-toast { display: none }');
    document.adoptedStyleSheets.push(sheet);
  });
}

/** The app in a page of its own, with two servers nearby that are as fresh as at their start. */
export const test = base.extend<
  object,
  { servers: Record<'Den' | 'Barn', string>; aerial: string; timber: string; meadow: string }
>({
  servers: [
    // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the fixtures asked for from this pattern
    async ({}, use) => {
      const [den, barn] = await Promise.all([startServer('Den'), startServer('Barn')]);
      await use({ Den: den.url, Barn: barn.url });
      den.close();
      barn.close();
    },
    { scope: 'worker' },
  ],
  /** The address of an IPTV provider; it starts for tests that ask for it. */
  aerial: [
    // biome-ignore lint/correctness/noEmptyPattern: as above
    async ({}, use) => {
      const aerial = await startServer('Aerial');
      await use(aerial.url);
      aerial.close();
    },
    { scope: 'worker' },
  ],
  /** The address of a server of extensions. */
  timber: [
    // biome-ignore lint/correctness/noEmptyPattern: as above
    async ({}, use) => {
      const timber = await startServer('Timber');
      await use(timber.url);
      timber.close();
    },
    { scope: 'worker' },
  ],
  /** The address of the place where browsers are devices near each other. */
  meadow: [
    // biome-ignore lint/correctness/noEmptyPattern: as above
    async ({}, use) => {
      const meadow = await startServer('Meadow');
      await use(meadow.url);
      meadow.close();
    },
    { scope: 'worker' },
  ],
  page: async ({ page, servers }, use) => {
    for (const address of Object.values(servers)) await fetch(`${address}/sandbox/reset`, { method: 'POST' });
    await placeNear(page, servers);
    await use(page);
    // An answer that a test was still changing is no failure.
    await page.unrouteAll({ behavior: 'ignoreErrors' });
  },
});
