import { type Page, expect as quickExpect } from '@playwright/test';
import { FORMS, type Form, startAddress } from './forms';
import { look, showTheSame } from './pictures';
import { ServerAccess } from './serverAccess';
import { signIn } from './signIn';
import { placeNear, test } from './test';

/** The group waits for whoever loads, and the machine may be busy. */
const expect = quickExpect.configure({ timeout: 30_000 });

/** Somebody on a sofa: one takes the finger, another the keyboard. */
class Guest {
  constructor(
    readonly page: Page,
    private readonly hasKeys: boolean,
  ) {}

  button = (name: string | RegExp) => this.page.getByRole('button', { name }).filter({ visible: true });
  async press(name: string | RegExp) {
    const button = this.button(name).last();
    await (this.hasKeys ? button.press('Enter') : button.tap());
  }

  /** The controls of the player hide again by themselves. */
  async pressInPlayer(name: string | RegExp) {
    await expect(async () => {
      if (this.hasKeys) await this.page.keyboard.press('Home');
      else if (!(await this.button('Close player').isVisible())) await this.page.touchscreen.tap(200, 300);
      await this.button(name).first().click({ timeout: 2000 });
    }).toPass();
  }

  look = () => look(this);
  sees = (title: string) => expect(this.page.getByText(title, { exact: true }).first()).toBeAttached();
}

const areTogether = (guests: readonly Guest[], isPlaying: boolean) =>
  showTheSame(guests, { isPlaying, within: 500, timeout: 30_000 });

const SESSION = /Open the session\.$/;

test.use(FORMS.phone.context);
test.setTimeout(240_000);

test('an evening on two sofas: a phone by touch, a tablet by keys', async ({ page, browser, servers }) => {
  const other = await browser.newContext(FORMS.tablet.context);
  const [ana, ben] = [new Guest(page, false), new Guest(await other.newPage(), true)];
  const sitDown = async ({ page: seat }: Guest, form: Form, name: string) => {
    await placeNear(seat, servers);
    await signIn(seat, form, name);
  };
  await Promise.all([sitDown(ana, 'phone', 'admin'), sitDown(ben, 'tablet', 'family')]);
  const episode = await (await ServerAccess.signIn(servers.Den)).find('Episode', 'Low Water');
  const both = [ana, ben];

  await ben.press('Together');
  await ben.sees('No sessions yet');
  await page.goto(startAddress('phone', `/item/${episode}`));
  await ana.press('Watch together');
  await ana.press('Start a session with “Low Water”');
  await ana.press('Start');
  // It shows without a touch.
  await ben.press("Join admin's group");
  await areTogether(both, true);

  await expect(ben.button('Pause')).toHaveCount(0);
  await ana.pressInPlayer('Pause');
  await areTogether(both, false);
  // Whom the others stop sees why.
  await expect(ben.button(/^Play$/)).toBeVisible();
  const { time } = await ana.look();
  await ben.page.keyboard.press('ArrowRight');
  await expect.poll(async () => (await ana.look()).time).toBeGreaterThan(time + 5);
  await ben.page.keyboard.press('Space');
  await areTogether(both, true);

  await ana.pressInPlayer(SESSION);
  await ana.press('Next');
  await ana.press('Done');
  await ben.sees('The Ledger of Storms');
  await areTogether(both, true);

  // Who closes the player stays in the session, and finds the others where they are.
  await ben.page.keyboard.press('Escape');
  await expect(ben.page.locator('video')).toHaveCount(0);
  await ben.press(SESSION);
  await ben.press('Watch The Ledger of Storms');
  await areTogether(both, true);

  await ana.pressInPlayer(SESSION);
  await ana.press('Leave session');
  await page.goto(startAddress('phone'));
  await ben.pressInPlayer('Pause');
  await expect.poll(async () => (await ben.look()).isPlaying).toBe(false);

  // The session ends while its invitation still stands on the phone.
  await expect(ana.button("Join admin's group")).toBeVisible();
  await ben.pressInPlayer(SESSION);
  await ben.press('Leave session');
  await expect(ben.button(SESSION)).toHaveCount(0);
  await ana.press("Join admin's group");
  await expect(page.getByText('The group does not exist any more.')).toBeVisible();
  await expect(ana.button("Join admin's group")).toHaveCount(0);

  const asked: { path: string; status: number }[] = await (
    await fetch(`${servers.Den}/sandbox/requests`)
  ).json();
  expect(asked.filter(({ path, status }) => path.includes('SyncPlay') && status >= 400)).toEqual([]);
  await other.close();
});
