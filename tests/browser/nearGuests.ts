import { type Browser, type Page, expect as quickExpect } from '@playwright/test';
import { FORMS, startAddress } from './forms';
import { look, showTheSame } from './pictures';
import { signIn } from './signIn';
import { test as base, placeNear } from './test';

/** A room waits for whoever loads, and the machine may be busy. */
export const expect = quickExpect.configure({ timeout: 30_000 });

/** Somebody with a phone, near the others. */
export class Guest {
  constructor(readonly page: Page) {}

  button = (name: string | RegExp) => this.page.getByRole('button', { name }).filter({ visible: true });
  press = (name: string | RegExp) => this.button(name).last().tap();
  sees = (text: string | RegExp) =>
    expect(this.page.getByText(text).filter({ visible: true }).first()).toBeVisible();

  /** In the meadow. */
  address = () => this.page.evaluate(() => sessionStorage.getItem('meadow-address') ?? '');

  look = () => look(this);

  /** Starts a session with the title whose page is open. */
  async host(findable = 'Anyone nearby') {
    await this.press('Watch together');
    await this.press(/Start a session with/);
    await this.page.getByRole('radio', { name: /People near you/ }).tap();
    await this.page.getByRole('radio', { name: findable }).tap();
    await this.press('Start');
  }
  async letIn(name: string) {
    await this.press('View');
    await this.press(`Accept: ${name}`);
    await this.press('Done');
  }
  /** The controls of the player hide again by themselves. */
  async pressInPlayer(name: string | RegExp) {
    await expect(async () => {
      if (!(await this.button('Close player').isVisible())) await this.page.touchscreen.tap(200, 300);
      await this.button(name).first().click({ timeout: 2000 });
    }).toPass({ timeout: 20_000 });
  }
}

export const test = base.extend<{ come(user: string | null): Promise<Guest> }>({
  come: async ({ browser, servers, meadow, page: _ }, use) => {
    const closing: (() => Promise<void>)[] = [];
    await use(async (user) => {
      const context = await (browser as Browser).newContext(FORMS.phone.context);
      closing.push(() => context.close());
      const page = await context.newPage();
      page.setDefaultTimeout(90_000);
      await placeNear(page, servers);
      await page.addInitScript((address) => sessionStorage.setItem('meadow', address), meadow);
      if (user) await signIn(page, 'phone', user);
      else await page.goto(startAddress('phone'));
      return new Guest(page);
    });
    for (const close of closing) await close();
  },
});

export const inStep = (guests: readonly Guest[], isPlaying = true) =>
  showTheSame(guests, { isPlaying, within: 250, timeout: 60_000 });

/** In the meadow; see the sandbox's README. */
export const trouble = (meadow: string, wish: object) =>
  fetch(`${meadow}/sandbox/meadow`, { method: 'POST', body: JSON.stringify(wish) });
