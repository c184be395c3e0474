import { type BrowserContext, chromium, type Page } from '@playwright/test';
import { type SandboxOptions, startSandbox } from '../../sandbox/start';
import { FORMS, type Form, startAddress } from '../../tests/browser/forms';
import { serveApp } from './serve.mjs';
import { buildApp, findChromium } from './setup.mjs';

type Opened = { page: Page; context: BrowserContext };

/** Builds and serves the app, unless APP_URL names one that runs: `npm start`, say. */
async function runningApp(gallery: boolean) {
  const url = process.env.APP_URL;
  if (url) return { folder: '', url, close() {} };
  const { ok, folder } = await buildApp('web', { gallery });
  if (!ok) throw new Error("The app can't be built.");
  return { folder, ...(await serveApp(folder, 0)) };
}

/** The app, a server for it and a browser; `slowed` brings the browser down to a phone's or TV's pace. */
export async function browserApp({
  slowed = 1,
  gallery = false,
  ...server
}: SandboxOptions & { slowed?: number; gallery?: boolean } = {}) {
  const app = await runningApp(gallery);
  const name = server.name ?? 'Den';
  const { url: serverUrl, close: closeServer } = await startSandbox({ ...server, name });
  const browser = await chromium.launch({
    executablePath: await findChromium(),
    args: ['--disable-background-networking', '--autoplay-policy=no-user-gesture-required'],
  });

  /** A page on that form of device, not yet opened. */
  const open = async (form: Form): Promise<Opened> => {
    const context = await browser.newContext({ ...FORMS[form].context, baseURL: app.url });
    // What runs these scripts wraps each named function in a call of this, also those that go into the page.
    await context.addInitScript('globalThis.__name = (it) => it');
    const page = await context.newPage();
    await page.addInitScript((address) => sessionStorage.setItem('servers', address), serverUrl);
    // Whoever edits meanwhile must not have the page loaded anew.
    await page.routeWebSocket(/\/(hot|message)/, () => {});
    const client = await context.newCDPSession(page);
    await client.send('Emulation.setCPUThrottlingRate', { rate: slowed });
    return { page, context };
  };

  /** The same, signed in and at rest on Home. */
  const signedIn = async (form: Form): Promise<Opened> => {
    const opened = await open(form);
    const { page } = opened;
    await page.goto(startAddress(form));
    await page.getByRole('button', { name }).first().click();
    await page.getByLabel('Username').fill('admin');
    await page.getByLabel('Password').fill('admin');
    await page.getByRole('button', { name: 'Sign in', exact: true }).click();
    await page.getByText('Continue watching').first().waitFor();
    await page.waitForLoadState('networkidle');
    return opened;
  };

  const close = async () => {
    await browser.close();
    await closeServer();
    app.close();
  };
  return { folder: app.folder, serverUrl, open, signedIn, close };
}
