import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { test as base, type Page, type WorkerFixture } from '@playwright/test';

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

/** A server that starts for the tests which ask for it. */
const single = (name: string): [WorkerFixture<string, object>, { scope: 'worker' }] => [
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the fixtures asked for from this pattern
  async ({}, use) => {
    const server = await startServer(name);
    await use(server.url);
    server.close();
  },
  { scope: 'worker' },
];

type Servers = Record<'Den' | 'Barn', string>;
type Others = {
  /** The address of an IPTV provider. */
  aerial: string;
  /** Of a server of extensions. */
  timber: string;
  /** Of one with new versions of the app. */
  slipway: string;
  /** Where browsers are devices near each other. */
  meadow: string;
};

/** The app in a page of its own, with two servers nearby that are as fresh as at their start. */
export const test = base.extend<object, { servers: Servers } & Others>({
  servers: [
    // biome-ignore lint/correctness/noEmptyPattern: as above
    async ({}, use) => {
      const [den, barn] = await Promise.all([startServer('Den'), startServer('Barn')]);
      await use({ Den: den.url, Barn: barn.url });
      den.close();
      barn.close();
    },
    { scope: 'worker' },
  ],
  aerial: single('Aerial'),
  timber: single('Timber'),
  slipway: single('Slipway'),
  meadow: single('Meadow'),
  page: async ({ page, servers }, use) => {
    for (const address of Object.values(servers)) await fetch(`${address}/sandbox/reset`, { method: 'POST' });
    await placeNear(page, servers);
    await use(page);
    // An answer that a test was still changing is no failure.
    await page.unrouteAll({ behavior: 'ignoreErrors' });
  },
});
