import { mkdirSync } from 'node:fs';
import type { Page } from '@playwright/test';
import { startSandbox } from '../sandbox/start';
import { FORMS, type Form, startAddress } from '../tests/browser/forms';
import { browserApp } from './lib/browserApp';

// npm run shots takes all; `npm run shots -- film player` the named ones. The pictures land in shots/.
type Visit = {
  page: Page;
  open: (path: string) => Promise<unknown>;
  find: (name: string, type: string) => Promise<string>;
};

const openItem =
  (name: string, type: string) =>
  async ({ open, find }: Visit) =>
    open(`/item/${await find(name, type)}`);

let provider: ReturnType<typeof startSandbox> | undefined;

/** The channels of the sandbox's provider. */
async function openLiveTv({ page, open }: Visit): Promise<void> {
  provider ??= startSandbox({ name: 'Aerial' });
  await open('/live-tv/provider?kind=xtream');
  await page.getByLabel('Server address').fill((await provider).url);
  await page.getByLabel('User name').fill('aerial');
  await page.getByLabel('Password').fill('aerial');
  await page.getByRole('button', { name: 'Add provider' }).click();
  await page.getByRole('button', { name: /^1 Northlight One\. Now/ }).waitFor();
}

const SCREENS: Record<string, (visit: Visit) => Promise<unknown>> = {
  home: async () => {},
  libraries: ({ open }) => open('/libraries'),
  films: async ({ open, find }) => open(`/library/${await find('Films', 'CollectionFolder')}`),
  film: openItem('Arcadia Drowned', 'Movie'),
  series: openItem('The Tidewardens', 'Series'),
  music: ({ open }) => open('/music'),
  songs: async ({ page, open }) => {
    await open('/music');
    await page.getByRole('tab', { name: 'Liked Songs' }).click();
  },
  books: async ({ open, find }) =>
    open(`/music/${await find('Audiobooks', 'CollectionFolder')}?kind=books&name=Audiobooks`),
  search: async ({ page, open }) => {
    await open('/search');
    await page.getByRole('textbox', { name: 'Search' }).fill('harbour');
    await page.getByText('Top result').waitFor();
  },
  settings: ({ open }) => open('/settings'),
  report: ({ open }) => open('/report'),
  liveTv: async (visit) => {
    await openLiveTv(visit);
    await visit.page.getByRole('button', { name: /^1 Northlight One/ }).focus();
  },
  channel: async (visit) => {
    await openLiveTv(visit);
    await visit.page.getByRole('button', { name: /^3 Kestrel/ }).click();
    await visit.page.waitForFunction(() => (document.querySelector('video')?.currentTime ?? 0) > 0);
  },
  downloads: async ({ page, open, find }) => {
    await open(`/item/${await find('Blue Kitchen', 'MusicAlbum')}`);
    const button = page.getByRole('button', { name: 'Download', exact: true });
    if (await button.isVisible()) await button.click();
    await open('/downloads');
  },
  player: async ({ page, open, find }) => {
    await open(`/item/${await find('Arcadia Drowned', 'Movie')}`);
    await page
      .getByRole('button', { name: /^(Play|Resume)/ })
      .first()
      .click();
    await page.waitForFunction(() => (document.querySelector('video')?.currentTime ?? 0) > 0);
  },
  song: openSong,
  lyrics: (visit) => openSong(visit, 'Lyrics'),
  queue: (visit) => openSong(visit, /^(Queue|Up next)/),
};

/** The music player with one of its panels. */
async function openSong({ page, open, find }: Visit, panel?: string | RegExp) {
  await open(`/item/${await find('Departures', 'MusicAlbum')}`);
  await page.getByRole('button', { name: /^Eleven Oranges/ }).click();
  // On a TV the row of the song that plays leads to the player, also from the time before.
  const opener = page.getByRole('button', { name: /^Now playing: |^Eleven Oranges.*, playing$/ }).last();
  await page.waitForURL(/now-playing/, { timeout: 2000 }).catch(() => opener.click());
  await page
    .getByRole('button', { name: /^(Pause|Play)$/ })
    .last()
    .waitFor();
  if (panel) await page.getByRole('button', { name: panel }).last().click();
}

/** Asks the server for the id of a title. */
async function finder(server: string) {
  const client = 'MediaBrowser Client="Shots", Device="Shots", DeviceId="shots", Version="1"';
  const ask = async (path: string, token = '', body?: object) => {
    const response = await fetch(server + path, {
      method: body ? 'POST' : 'GET',
      headers: { 'content-type': 'application/json', authorization: `${client}, Token="${token}"` },
      body: body && JSON.stringify(body),
    });
    return response.json();
  };
  const { AccessToken } = await ask('/Users/AuthenticateByName', '', { Username: 'admin', Pw: 'admin' });
  return async (name: string, type: string): Promise<string> => {
    const path =
      type === 'CollectionFolder'
        ? '/UserViews'
        : `/Items?recursive=true&includeItemTypes=${type}&searchTerm=${encodeURIComponent(name)}`;
    const { Items } = await ask(path, AccessToken);
    const found = Items.find((item: { Name: string }) => item.Name === name);
    if (!found) throw new Error(`${server} has no ${type} named ${name}.`);
    return found.Id;
  };
}

const named = process.argv.slice(2);
const unknown = named.filter((name) => !(name in SCREENS));
if (unknown.length) throw new Error(`No such screen: ${unknown}. There are: ${Object.keys(SCREENS)}.`);

async function takeAll() {
  mkdirSync('shots', { recursive: true });
  const app = await browserApp();
  const find = await finder(app.serverUrl);
  for (const form of Object.keys(FORMS) as Form[]) {
    const { page, context } = await app.signedIn(form);
    const open = async (path: string) => {
      await page.goto(startAddress(form, path));
      await page.waitForLoadState('networkidle');
    };
    for (const name of named.length ? named : Object.keys(SCREENS)) {
      await open('/');
      await SCREENS[name]?.({ page, open, find });
      await page.waitForTimeout(1500);
      const file = `shots/${name}-${form}.png`;
      await page.screenshot({ path: file });
      console.log(file);
    }
    await context.close();
  }
  await app.close();
}

takeAll().then(
  () => process.exit(),
  (error: unknown) => {
    console.error(error);
    process.exit(1);
  },
);
