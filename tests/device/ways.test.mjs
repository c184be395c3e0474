import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startSandbox } from '../../sandbox/start';
import { ServerAccess } from '../browser/serverAccess';
import { startApp } from './madeUpDevice.mjs';

// What lies in the stacks after ways that lead to a page which is there already.

const servers = [];
const startServer = async (options) => servers[servers.push(await startSandbox(options)) - 1];
let den;
beforeEach(async () => {
  den = await startServer();
});
afterEach(() => servers.splice(0).map((server) => server.close()));

const until = (done) => vi.waitFor(done, { timeout: 15_000, interval: 100 });

async function signIn(app, { url }) {
  await until(() => app.fill('Server address', url));
  await until(() => app.press('Continue'));
  await until(() => app.fill('Username', 'admin'));
  app.fill('Password', 'admin');
  await until(() => app.press('Sign in'));
}
async function startSignedIn(form) {
  const app = startApp(form, process.env.ANDROID_SCRIPT);
  await signIn(app, den);
  await until(() => expect(app.text()).toContain('Continue watching'));
  return app;
}
const inFront = (app, page) => until(() => expect(app.pages().at(-1)).toBe(page));

test.each(['phone', 'tv'])('%s: Home is there after the server in use was removed', async (form) => {
  const barn = await startServer({ name: 'Barn' });
  const app = await startSignedIn(form);
  app.open('/add-account');
  await signIn(app, barn);
  await until(() => expect(app.pages()).toEqual(['(tabs)', 'index']));
  app.open('/settings');
  await until(() => app.press(/^Barn: /));
  await until(() => app.press('Remove server'));
  await until(() => app.answer('Remove'));
  await until(() => expect(app.pages()).toEqual(['(tabs)', 'index']));
  await until(() => expect(app.text()).toContain('Continue watching'));
});

test('"Cancel" leads back to where the adding began', async () => {
  const app = await startSignedIn('phone');
  app.press('Profile menu');
  await until(() => app.press('Settings'));
  await until(() => app.press('Add server'));
  await until(() => app.press('Cancel'));
  await until(() => expect(app.pages()).toEqual(['(tabs)', 'index', 'settings']));
});

test('a second Quick Connect link brings its own code', async () => {
  const app = await startSignedIn('phone');
  for (const code of ['111111', '222222']) {
    app.open(`/quick-connect?code=${code}`);
    await until(() => expect(app.value('Quick Connect code')).toBe(code));
  }
  expect(app.pages()).toEqual(['(tabs)', 'index', 'quick-connect']);
});

test('on a TV the menu goes back to Settings, and from there to Home', async () => {
  const app = await startSignedIn('tv');
  app.press('Settings');
  await inFront(app, 'settings');
  const before = app.pages();
  app.press(/^Den: /);
  await inFront(app, 'server/[id]');
  app.press('Search');
  await inFront(app, 'search');
  app.press('Settings');
  await until(() => expect(app.pages()).not.toContain('server/[id]'));
  expect(app.pages().filter((page) => page !== 'search')).toEqual(before);
  app.press('Home');
  await until(() => expect(app.pages()).not.toContain('settings'));
});

test('a link to Live TV starts the app there', async () => {
  const { memory } = await startSignedIn('phone');
  const app = startApp('phone', process.env.ANDROID_SCRIPT, { memory, link: 'quorvane://live-tv' });
  await until(() => expect(app.pages()).toEqual(['(tabs)', 'index', 'live-tv/index']));
});

test('signed out, "Go to Home" leads back to the sign-in page', async () => {
  const app = startApp('phone', process.env.ANDROID_SCRIPT);
  await inFront(app, 'index');
  app.open('nowhere');
  await inFront(app, '+not-found');
  app.press('Go to Home');
  await until(() => expect(app.pages()).toEqual(['sign-in', 'index']));
});

test('a remote finds the way into the episodes of a show that is half watched', async () => {
  const app = await startSignedIn('tv');
  const access = await ServerAccess.signIn(den.url);
  app.open(`/item/${await access.find('Series', 'The Tidewardens')}`);
  await until(() => expect(app.text()).toContain('4. The Bell at Skerry Point'));
  await new Promise((done) => setTimeout(done, 200));
  expect(app.crashes).toEqual([]);
});
