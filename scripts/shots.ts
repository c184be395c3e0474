/*
 * Photographs the app's screens in a browser on each form of device and saves the pictures as PNG
 * files. SCREENS maps a name to a function that leads a signed-in page to that screen; `takeAll`
 * starts the app once, signs in once per form and, for each name, goes Home, calls the function
 * and takes the picture. Additional sandboxes and the guests are started by the first screen that
 * needs them and shared through module variables by those that follow. Screens of one form share a
 * browser context, so what one of them stores there meets the next.
 */
import { mkdirSync } from 'node:fs';
import type { Page } from '@playwright/test';
import { inviteGuests } from '../sandbox/guests';
import { startSandbox } from '../sandbox/start';
import { FORMS, type Form, startAddress } from '../tests/browser/forms';
import { ServerAccess } from '../tests/browser/serverAccess';
import { openDevice } from '../tests/unit/device';
import { browserApp } from './lib/browserApp';

// npm run shots takes all; `npm run shots -- film player` the named ones. The pictures land in shots/.
type Visit = {
  page: Page;
  /**
   * Loads the app anew at that path, in the form's own way, and resolves once the network is idle.
   */
  open: (path: string) => Promise<unknown>;
  server: ServerAccess;
};

const idOf = async (server: ServerAccess) => (await server.ask<{ Id: string }>('/System/Info/Public')).Id;

/**
 * Called in two steps: name and type are fixed as SCREENS is built, but the item's id is looked up
 * on the visit, when there is a server to ask.
 */
const openItem =
  (name: string, type: string) =>
  async ({ open, server }: Visit) =>
    open(`/item/${await server.find(type, name)}`);

/**
 * Holds the promise, not its result, so the first visit starts the sandbox and later ones, on
 * other forms too, wait for the same one. It stays undefined when no Live TV screen is named.
 */
let provider: ReturnType<typeof startSandbox> | undefined;

/** The channels of the sandbox's provider. */
async function openLiveTv({ page, open }: Visit): Promise<void> {
  provider ??= startSandbox({ name: 'Aerial' });
  await open('/live-tv/provider?kind=xtream');
  await page.getByLabel('Server address').fill((await provider).url);
  await page.getByLabel('User name').fill('aerial');
  await page.getByLabel('Password').fill('aerial');
  await page.getByRole('button', { name: 'Add provider' }).click();
  // The first channel's row shows that the provider's list has arrived; callers go on to click or
  // focus rows of it.
  await page.getByRole('button', { name: /^1 Northlight One\. Now/ }).waitFor();
}

let extensions: ReturnType<typeof startSandbox> | undefined;

/** Asks for the sandbox's extension, and adds it unless the question is to be seen. */
async function openExtension({ page, open }: Visit, isAdded = true): Promise<void> {
  extensions ??= startSandbox({ name: 'Timber' });
  await open('/extensions');
  await page.getByLabel('Address').fill((await extensions).url);
  await page.keyboard.press('Enter');
  await page.getByText('Buttons on items').waitFor();
  if (!isAdded) return;
  // Either label will do, since an earlier screen of the same form may have added the extension
  // already.
  await page
    .getByRole('button', { name: /^(Add|Update)$/ })
    .last()
    .click();
  await page.getByRole('button', { name: /^Driftwood: / }).click();
  await page.getByText('Check for an update').waitFor();
}

/**
 * Adds the extension first, as its pages need it, then waits for an entry whose name matches: idle
 * network alone doesn't tell that the extension's content is drawn.
 */
async function openExtensionPage(visit: Visit, path: string, entry: RegExp): Promise<void> {
  await openExtension(visit);
  await visit.open(path);
  await visit.page.getByRole('button', { name: entry }).first().waitFor();
}

/**
 * The id goes in twice: `kelp` opens /ext/driftwood/entry/kelp?detail=videos/kelp.
 */
const openEntry = async (visit: Visit, id: string) =>
  openExtensionPage(visit, `/ext/driftwood/entry/${id}?detail=videos/${id}`, /^(Play|Resume)/);

/**
 * The keys are the names accepted on the command line and the beginnings of the file names; their
 * order is the order of a full run. Each function starts from Home and must resolve only when its
 * screen is worth a picture.
 */
const SCREENS: Record<string, (visit: Visit) => Promise<unknown>> = {
  // Nothing to do, as `takeAll` has just opened Home.
  home: async () => {},
  libraries: ({ open }) => open('/libraries'),
  films: async ({ open, server }) => open(`/library/${await server.findLibrary('Films')}`),
  film: openItem('Arcadia Drowned', 'Movie'),
  series: openItem('The Tidewardens', 'Series'),
  music: ({ open }) => open('/music'),
  songs: async ({ page, open }) => {
    await open('/music');
    await page.getByRole('tab', { name: 'Liked Songs' }).click();
  },
  books: async ({ open, server }) =>
    open(`/music/${await server.findLibrary('Audiobooks')}?kind=books&name=Audiobooks`),
  search: async ({ page, open }) => {
    await open('/search');
    await page.getByRole('textbox', { name: 'Search' }).fill('harbour');
    await page.getByText('Top result').waitFor();
  },
  settings: ({ open }) => open('/settings'),
  report: ({ open }) => open('/report'),
  server: async ({ open, server }) => open(`/server/${await idOf(server)}`),
  invite: async ({ page, open, server }) => {
    await open(`/invite/${await idOf(server)}`);
    await page.getByLabel('Name of the person').fill('Nora');
    // It opens the options, where an address is then wanted.
    await page.getByRole('button', { name: 'Send invite' }).press('Enter');
  },
  join: ({ open }) => open('/accept-invite'),
  admin: (visit) => openAdmin(visit, ''),
  sessions: (visit) => openAdmin(visit, '/sessions'),
  user: async (visit) => {
    await openAdmin(visit, '/users');
    await visit.page.getByRole('button', { name: /^family/ }).click();
  },
  serverLog: (visit) => openAdmin(visit, '/logs'),
  liveTv: async (visit) => {
    await openLiveTv(visit);
    // Focus alone, without a click: this picture is of the list, while `channel` opens a channel.
    await visit.page.getByRole('button', { name: /^1 Northlight One/ }).focus();
  },
  channel: async (visit) => {
    await openLiveTv(visit);
    await visit.page.getByRole('button', { name: /^3 Kestrel/ }).click();
    // A time above 0 means the video really plays; while there is no video element yet, it counts
    // as 0 and the wait goes on.
    await visit.page.waitForFunction(() => (document.querySelector('video')?.currentTime ?? 0) > 0);
  },
  providerFilms: async (visit) => {
    await openLiveTv(visit);
    await visit.open('/live-tv/films/*');
    await visit.page.getByRole('button', { name: /^Wintering/ }).waitFor();
  },
  providerSeries: async (visit) => {
    await openLiveTv(visit);
    await visit.open('/live-tv/show/701');
    await visit.page.getByRole('button', { name: /^First Gate/ }).waitFor();
  },
  // With false the visit stops at the question, before anything is added.
  consent: (visit) => openExtension(visit, false),
  extension: (visit) => openExtension(visit),
  extensionPage: (visit) => openExtensionPage(visit, '/ext/driftwood/watch', /^The Tide Clock/),
  extensionFilm: (visit) => openEntry(visit, 'net-loft'),
  extensionSeries: (visit) => openEntry(visit, 'kelp'),
  extensionSection: (visit) =>
    openExtensionPage(visit, '/ext/driftwood/watch?section=archive', /^Evening 2000/),
  extensionList: (visit) =>
    openExtensionPage(visit, '/ext/driftwood/watch?section=talks', /^Bell Buoy No. 7/),
  downloads: async ({ page, open, server }) => {
    await open(`/item/${await server.find('MusicAlbum', 'Blue Kitchen')}`);
    const button = page.getByRole('button', { name: 'Download', exact: true });
    // `isVisible` answers at once instead of waiting, so where the button isn't shown the visit
    // goes straight on to the downloads.
    if (await button.isVisible()) await button.click();
    await open('/downloads');
  },
  player: async ({ page, open, server }) => {
    await open(`/item/${await server.find('Movie', 'Arcadia Drowned')}`);
    await page
      .getByRole('button', { name: /^(Play|Resume)/ })
      .first()
      .click();
    await page.waitForFunction(() => (document.querySelector('video')?.currentTime ?? 0) > 0);
  },
  playOn: async (visit) => {
    // The other device has to play before the page asks the server for devices.
    await startPlayer(visit);
    await openItem('Thaw', 'Movie')(visit);
    await visit.page.getByRole('button', { name: /^More/ }).first().click();
    // A TV controls no other devices.
    await visit.page
      .getByRole('button', { name: 'Play on…' })
      .click({ timeout: 2000 })
      .catch(() => {});
  },
  remote: async (visit) => {
    await startPlayer(visit);
    await visit.open('/remote');
    await visit.page.getByRole('button', { name: 'Pause' }).waitFor();
  },
  // A TV shows none of it.
  together: ({ page }) =>
    page
      .getByRole('button', { name: 'Together', exact: true })
      .click({ timeout: 2000 })
      .catch(() => {}),
  session: ({ open }) => open('/together-preview?s=group'),
  room: ({ open }) => open('/together-preview?s=host-android'),
  song: openSong,
  lyrics: (visit) => openSong(visit, 'Lyrics'),
  queue: (visit) => openSong(visit, /^(Queue|Up next)/),
};

/** Another device of the account, on which a film plays. */
async function startPlayer({ server }: Visit): Promise<void> {
  // No film is really played: this device only reports to the server that it can be controlled and
  // what it is playing.
  const player = await openDevice(server.url, 'admin');
  await player.post('/Sessions/Capabilities/Full', {
    SupportsMediaControl: true,
    SupportedCommands: ['SetVolume', 'ToggleMute', 'SetSubtitleStreamIndex'],
  });
  const ItemId = await server.find('Movie', 'Arcadia Drowned');
  // Ticks are tenths of a microsecond, so 31e9 puts the film at 3100 seconds, or 51 min 40 s.
  await player.post('/Sessions/Playing', { ItemId, CanSeek: true, PositionTicks: 31e9, VolumeLevel: 45 });
}

let guests: Promise<unknown> | undefined;

/** A page of the server's administration, with people who use the server. */
async function openAdmin({ open, server }: Visit, section: string): Promise<void> {
  // Invites the guests once per run; later visits wait for the same promise.
  guests ??= inviteGuests(server.url);
  await guests;
  await open(`/admin/${await idOf(server)}${section}`);
}

/** The music player with one of its panels. */
async function openSong({ page, open, server }: Visit, panel?: string | RegExp) {
  await open(`/item/${await server.find('MusicAlbum', 'Departures')}`);
  await page.getByRole('button', { name: /^Eleven Oranges/ }).click();
  // On a TV the row of the song that plays leads to the player, also from the time before.
  const opener = page.getByRole('button', { name: /^Now playing: |^Eleven Oranges.*, playing$/ }).last();
  // The app may go to the player by itself; if it hasn't within two seconds, the opener is
  // clicked. The opener is a locator, looked up only at that click, so it may be defined before
  // its row exists.
  await page.waitForURL(/now-playing/, { timeout: 2000 }).catch(() => opener.click());
  await page
    .getByRole('button', { name: /^(Pause|Play)$/ })
    .last()
    .waitFor();
  // Without a panel, as for `song`, the picture shows the plain player.
  if (panel) await page.getByRole('button', { name: panel }).last().click();
}

const named = process.argv.slice(2);
/**
 * Checked before the app is built, so a mistyped name fails at once and the message lists the
 * valid ones.
 */
const unknown = named.filter((name) => !(name in SCREENS));
if (unknown.length) throw new Error(`No such screen: ${unknown}. There are: ${Object.keys(SCREENS)}.`);

async function takeAll() {
  mkdirSync('shots', { recursive: true });
  const app = await browserApp();
  const server = await ServerAccess.signIn(app.serverUrl);
  for (const form of Object.keys(FORMS) as Form[]) {
    // A new context for each form, so its sign-in and stored data don't carry over to the next.
    const { page, context } = await app.signedIn(form);
    const open = async (path: string) => {
      await page.goto(startAddress(form, path));
      await page.waitForLoadState('networkidle');
    };
    for (const name of named.length ? named : Object.keys(SCREENS)) {
      // Loads the app anew, which also ends what the screen before left open or playing in the
      // page.
      await open('/');
      await SCREENS[name]?.({ page, open, server });
      // Leaves time for pictures and transitions that the functions don't wait for.
      await page.waitForTimeout(1500);
      const file = `shots/${name}-${form}.png`;
      await page.screenshot({ path: file });
      console.log(file);
    }
    await context.close();
  }
  await app.close();
}

// Exits explicitly, because `takeAll` doesn't close the provider's and the extension's sandboxes,
// and after an error it doesn't reach `app.close` either.
takeAll().then(
  () => process.exit(),
  (error: unknown) => {
    console.error(error);
    process.exit(1);
  },
);
