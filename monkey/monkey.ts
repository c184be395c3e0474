import { expect as expectSoon, type Page, type Request } from '@playwright/test';
import type { Chance } from '../sandbox/seed/random';
import type { Fault, LoggedRequest } from '../sandbox/workbench';
import { type Form, startAddress } from '../tests/browser/forms';
import { type Control, controlsIn, isLoading, pressAt, savedValues } from './controls';
import { Secrets } from './secrets';
import { type Kind, type Title, titlesOf, type UserData, userDataOf } from './titles';

/** What the app said it had done, and how the server shows it. */
type Promised = { text: string; isKept(): Promise<boolean>; at: number };
type Account = { server: string; serverId: string; userId: string; titles: Record<Kind, Title[]> };

/** For what a press brings about. */
const PATIENCE_MS = 4000;
/** For everything to come to rest once nothing stands in the way any more. */
const REST_MS = 45_000;

/** A page takes its time on a busy machine. */
const expect = expectSoon.configure({ timeout: REST_MS });

const SCRIPT_ERROR = /\b(Type|Range|Reference)Error\b|Minified React|out of bounds/;

/** One user in front of the app, who remembers what it said and sees what it sends. */
export class Monkey {
  luck!: Chance;
  readonly complaints: string[] = [];
  readonly #promised = new Map<string, Promised>();
  /** By their tokens. */
  readonly #accounts = new Map<string, Account>();
  readonly #secrets: Secrets;

  constructor(
    readonly page: Page,
    readonly form: Form,
    readonly tell: (line: string) => void,
  ) {
    page.on('pageerror', ({ message }) => {
      if (page.url() !== 'about:blank') this.complain(`Page error: ${message}`);
    });
    page.on('console', (message) => {
      if (message.type() === 'error' && SCRIPT_ERROR.test(message.text())) this.complain(message.text());
    });
    page.on('request', (request) => this.#note(request));
    this.#secrets = new Secrets(page, (text) => this.complain(text));
  }

  get isTv(): boolean {
    return this.form.startsWith('tv');
  }

  complain(text: string): void {
    this.complaints.push(text.slice(0, 500));
  }

  #note(request: Request): void {
    const { pathname } = new URL(request.url());
    // Whatever was said before of a title that is changed now counts no more.
    const [, kind, id = ''] = /\/User(Played|Favorite)Items\/(\w+)/.exec(pathname) ?? [];
    if (kind === 'Favorite') this.#promised.delete(`favourite ${id}`);
    if (kind === 'Played') this.#forget(id);
    if (pathname.endsWith('/Sessions/Playing')) this.#forget(request.postDataJSON().ItemId);
    // What was watched offline after the mark takes it from the film, as the start of playing does.
    const [, watched = ''] = /\/UserItems\/(\w+)\/UserData/.exec(pathname) ?? [];
    const marked = this.#promised.get(`played ${watched}`);
    if (marked && Date.parse(request.postDataJSON()?.LastPlayedDate) > marked.at)
      this.#promised.delete(`played ${watched}`);
  }

  #forget(id: string): void {
    this.#promised.delete(`played ${id}`);
    this.#promised.delete(`place ${id}`);
  }

  /** What the server must show in the end, unless the user changes it again. */
  expect(key: string, text: string, isKept: () => Promise<boolean>): void {
    this.tell(`     ${text}`);
    this.#promised.set(key, { text, isKept, at: Date.now() });
  }

  expectOf(title: Title, what: string, text: string, holds: (data: UserData) => boolean): void {
    const isKept = async () => holds(await userDataOf(title));
    this.expect(`${what} ${title.id}`, `${title.name}: ${text}`, isKept);
  }

  // In front of the screen

  open = async (path: string): Promise<void> => {
    await this.page.goto(startAddress(this.form, path));
  };

  controls = (): Promise<Control[]> => controlsIn(this.page);
  saved = (): Promise<Record<string, string>> => savedValues(this.page);

  pressAny = (control: Control): Promise<void> => pressAt(this.page, this.form, control);

  /** False when nothing of that name comes up in time. */
  async press(label: string | RegExp): Promise<boolean> {
    const isMeant = (it: Control) => (typeof label === 'string' ? it.label === label : label.test(it.label));
    for (const until = Date.now() + PATIENCE_MS; Date.now() < until; await this.page.waitForTimeout(100)) {
      const control = (await this.controls()).find(isMeant);
      if (!control) continue;
      await this.pressAny(control);
      return true;
    }
    return false;
  }

  /** What the app says of an action, if it does so in time. */
  hears = (text: RegExp): Promise<string | null> =>
    this.page
      .getByText(text)
      .last()
      .textContent({ timeout: PATIENCE_MS })
      .catch(() => null);

  async signIn(server: string, user: string): Promise<void> {
    const { page } = this;
    await page.getByRole('button', { name: server }).first().click();
    await page.getByLabel('Username').fill(user);
    await page.getByLabel('Password').fill(user);
    const newToken = (request: Request) => {
      const token = /Token="(\w+)"/.exec(request.headers().authorization ?? '')?.[1];
      return token && !this.#accounts.has(token) ? token : null;
    };
    // The first ones may be about the device, and name no user.
    const userOf = (request: Request) => new URL(request.url()).searchParams.get('userId');
    const asked = page.waitForRequest((request) => newToken(request) !== null && !!userOf(request));
    await page.getByRole('button', { name: 'Sign in', exact: true }).click();
    const request = await asked;
    const { origin } = new URL(request.url());
    const { Id } = await (await fetch(`${origin}/System/Info/Public`)).json();
    const userId = userOf(request) ?? '';
    const account = { server: origin, serverId: Id, userId, titles: await titlesOf(origin, user) };
    const token = newToken(request) ?? '';
    this.#accounts.set(token, account);
    this.#secrets.add(token, origin);
    await expect(page).toHaveURL(/\/(\?.*)?$/);
  }

  async #account(): Promise<Account | undefined> {
    const text = (await this.saved())['session.active'];
    const active = text && JSON.parse(text).userId;
    return [...this.#accounts.values()].find(({ userId }) => userId === active);
  }

  /** Adds an IPTV provider to the account that is signed in. */
  async addProvider(server: string): Promise<void> {
    const { page } = this;
    await this.openLiveTv('/provider?kind=xtream');
    await page.getByLabel('Server address').fill(server);
    await page.getByLabel('User name').fill('aerial');
    await page.getByLabel('Password').fill('aerial');
    for (const login of ['/aerial/aerial/', 'password=aerial']) this.#secrets.add(login, server);
    await this.press('Add provider');
    await expect(page).toHaveURL(/live-tv(\?.*)?$/);
  }

  #pins = '';

  /** Adds one that asks for no token: none may ever go there. */
  async addExtension(server: string): Promise<void> {
    this.#pins = `${server}/sandbox/requests`;
    await this.open('/extensions');
    await this.page.getByLabel('Address').fill(`${server}/noticeboard`);
    await this.page.keyboard.press('Enter');
    await this.page.getByText('Buttons on items').waitFor();
    await this.page.getByRole('button', { name: 'Add', exact: true }).last().click();
    await expect(this.page).toHaveURL(/\/extensions/);
  }

  /** What the extension was told of titles. */
  async pinned(): Promise<string[]> {
    const requests: LoggedRequest[] = await (await fetch(this.#pins)).json();
    return requests.flatMap(({ path, body }) =>
      path.endsWith('/pins') ? JSON.parse(body ?? '{}').name : [],
    );
  }

  openLiveTv = (path = ''): Promise<void> =>
    this.open(`/(tabs)/${this.isTv ? '(live)' : '(library)'}/live-tv${path}`);

  /** Opens the page of one of the saved servers. */
  openServer = (): Promise<void> =>
    this.open(`/server/${this.luck.pick([...this.#accounts.values()]).serverId}`);

  /** Starts the app in a home where somebody else's server has the address of this account's server. */
  async visitStranger(): Promise<void> {
    const { server } = (await this.#account()) ?? {};
    if (!server) return;
    await this.page.goto('about:blank');
    await fetch(`${server}/sandbox/requests`, { method: 'DELETE' });
    const info = {
      Id: 'f'.repeat(32),
      ServerName: 'Attic',
      Version: '10.11.0',
      ProductName: 'Jellyfin Server',
    };
    await addFault(server, { path: '/System/Info/Public', json: info });
    await addFault(server, { path: '.', status: 401 });
    await this.open('/');
    await this.page.waitForTimeout(PATIENCE_MS);
    const requests: LoggedRequest[] = await (await fetch(`${server}/sandbox/requests`)).json();
    const told = requests.find(({ token }) => token);
    if (told) this.complain(`A stranger's server was told a token: ${told.path}`);
    await fetch(`${server}/sandbox/faults`, { method: 'DELETE' });
  }

  /** Opens the page of a film, or of an album. */
  async openTitle(kind: Kind = 'Movie'): Promise<Title | null> {
    const titles = (await this.#account())?.titles[kind];
    if (!titles?.length) return null;
    const title = this.luck.pick(titles);
    await this.open(`/item/${title.id}`);
    return title;
  }

  // At the end of troubles

  /** Nothing may go on loading, or stay blank, with servers that answer. */
  async rest(): Promise<void> {
    const { page } = this;
    if (page.url().includes('/sign-in')) this.complain('No account is left');
    const hasText = async () => (await page.locator('body').innerText()).trim() !== '';
    // With its controls hidden it stands alone on the screen.
    const playsFilm = () =>
      page.locator('video').evaluateAll((all: HTMLVideoElement[]) => all.some(({ paused }) => !paused));
    const isAtRest = async () => !(await isLoading(page)) && ((await hasText()) || (await playsFilm()));
    for (const until = Date.now() + REST_MS; Date.now() < until; await page.waitForTimeout(500))
      if (await isAtRest()) return;
    const picture = `shots/monkey-${Date.now()}.png`;
    await page.screenshot({ path: picture });
    this.complain(`Still loading, or blank, at ${page.url()}: see ${picture}`);
  }

  async checkPromises(): Promise<void> {
    this.tell(`To be found on the servers: ${this.#promised.size} changes`);
    const broken = new Map(this.#promised);
    for (
      const until = Date.now() + REST_MS;
      broken.size && Date.now() < until;
      await this.page.waitForTimeout(500)
    )
      for (const [key, { isKept }] of broken) if (await isKept()) broken.delete(key);
    for (const { text } of broken.values()) this.complain(`Lost: ${text}`);
    await this.#secrets.checkSaved();
  }
}

export async function addFault(server: string, fault: Fault): Promise<void> {
  const headers = { 'Content-Type': 'application/json' };
  await fetch(`${server}/sandbox/faults`, { method: 'POST', headers, body: JSON.stringify(fault) });
}
