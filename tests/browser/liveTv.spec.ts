import { type Page, expect as quickExpect } from '@playwright/test';
import { FORMS, type Form, startAddress } from './forms';
import { countRedraws } from './redraws';
import { signIn } from './signIn';
import { test } from './test';

/** A picture may take its time to come. */
const expect = quickExpect.configure({ timeout: 30_000 });
test.describe.configure({ timeout: 180_000 });

/** Live TV as its user sees it. */
class LiveTv {
  constructor(readonly page: Page) {}

  button = (name: string | RegExp) => this.page.getByRole('button', { name }).filter({ visible: true });
  channel = (name: string) => this.button(new RegExp(`^\\d+ ${name.replace('+', '\\+')}(\\.|$)`));
  get search() {
    return this.page.getByLabel('Search channels by name or number').filter({ visible: true });
  }
  get focused() {
    return this.page.locator(':focus');
  }

  async typeLogin(server: string, name: string) {
    await this.page.getByLabel('Server address').fill(server);
    await this.page.getByLabel('User name').fill(name);
    await this.page.getByLabel('Password').fill(name);
  }

  /** Signs in, with the provider of the sandbox added and its channels on the screen. */
  async open(form: Form, provider: string, account = 'aerial') {
    await signIn(this.page, form);
    const tab = form.startsWith('tv') ? '(live)' : '(library)';
    await this.page.goto(startAddress(form, `/(tabs)/${tab}/live-tv/provider?kind=xtream`));
    await this.typeLogin(provider, account);
    await this.button('Add provider').click();
    await expect(this.channel('Northlight One')).toBeVisible();
  }

  /** A tap brings the player's controls, and sends away those that still show. */
  pressControl = (name: string) =>
    expect(async () => {
      if (!(await this.button(name).isVisible())) await this.page.touchscreen.tap(200, 300);
      await this.button(name).click({ timeout: 2000 });
    }).toPass();

  plays = () =>
    expect
      .poll(() =>
        this.page
          .locator('video')
          .evaluate((video: HTMLVideoElement) => !video.paused && video.currentTime > 0),
      )
      .toBe(true);
  /** The card of the player says so. */
  shows = (text: string | RegExp) =>
    expect(this.page.getByText(text).filter({ visible: true }).first()).toBeVisible();
}

test.describe('by touch', () => {
  test.use(FORMS.phone.context);

  test('from the library to a provider, a favourite, a channel, the next one and the search', async ({
    page,
    aerial,
  }) => {
    const tv = new LiveTv(page);
    await signIn(page, 'phone');
    await page.goto(startAddress('phone', '/libraries'));
    await tv.button('Live TV, Add an IPTV provider').click();
    await tv.button('Xtream login').click();
    await tv.typeLogin(aerial, 'expired');
    await tv.button('Add provider').click();
    await expect(page.getByRole('alert')).toHaveText('The subscription at this provider has expired.');
    await tv.typeLogin(aerial, 'aerial');
    await tv.button('Add provider').click();

    // Favourites has the channel at once, and what is on is asked for the rows in sight only.
    await tv.button('Add Kestrel to Favourites').click();
    await expect(tv.button(/^3 Kestrel\. Now: .+\. Next at \d\d:\d\d: .+\. Favourite$/)).toBeVisible();
    await page.getByRole('button', { name: 'Favourites', exact: true }).click();
    await expect(tv.button(/^\d+ /)).toHaveCount(1);
    await tv.button('Remove Kestrel from Favourites').click();
    await expect(page.getByText('No favourites yet')).toBeVisible();
    await page.getByRole('button', { name: 'News', exact: true }).click();
    await expect(tv.button(/^\d+ /)).toHaveCount(7);

    await tv.search.fill('kes');
    await expect(page.getByText('2 channels match')).toBeVisible();
    await tv.channel('Kestrel').click();
    await tv.plays();
    await tv.shows('LIVE');
    await tv.pressControl('Next channel');
    await tv.shows('Kestrel+');
    await tv.plays();

    // The search lies right beneath the player.
    await tv.pressControl('Channels');
    await page.getByRole('radio', { name: /^Search channels/ }).click();
    await expect(page).toHaveURL(/\/live-tv$/);
    await expect(tv.search).toBeFocused();
    await expect(page.locator('video')).toHaveCount(0);

    await page.goto(startAddress('phone'));
    await tv.button(/^Kestrel\+, General/).click();
    await tv.plays();
  });
});

test.describe('with a dead channel', () => {
  test.use(FORMS.phone.context);

  test('the player says so, and tries again', async ({ page, aerial }) => {
    const tv = new LiveTv(page);
    await tv.open('phone', aerial);
    const fault = { path: '/live/', status: 404 };
    const headers = { 'content-type': 'application/json' };
    await fetch(`${aerial}/sandbox/faults`, { method: 'POST', headers, body: JSON.stringify(fault) });
    await tv.channel('Kestrel').click();
    await expect(page.getByText('The channel could not be played.')).toBeVisible();
    await fetch(`${aerial}/sandbox/faults`, { method: 'DELETE' });
    await tv.button('Try Again').click();
    await tv.plays();
  });
});

test.describe('in a long list', () => {
  test.use(FORMS.phone.context);

  test('a favourite redraws no other row and no group', async ({ page, aerial }) => {
    const tv = new LiveTv(page);
    const count = await countRedraws(page);
    await tv.open('phone', aerial);
    const redrawnFor = async (name: string) => {
      // Until what is on has come, and the last toast has gone.
      await page.waitForTimeout(5000);
      await count();
      await tv.button(`Add ${name} to Favourites`).click();
      await expect(tv.button(`Remove ${name} from Favourites`)).toBeVisible();
      return (await count()).redrawn;
    };
    const among24 = await redrawnFor('Kestrel');
    await page.getByRole('button', { name: 'News', exact: true }).click();
    const among7 = await redrawnFor('Plain Talk');
    // A row is more than 20 components.
    expect(among24 - among7).toBeLessThan(5 * 17);
    // Each of the 17 groups above them would add 8 at least.
    expect(among7).toBeLessThan(200);
  });
});

test.describe('by remote', () => {
  test.use(FORMS.tv.context);

  const press = async (page: Page, ...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };

  test('adds a provider, marks a favourite, watches and zaps', async ({ page, aerial }) => {
    const tv = new LiveTv(page);
    await signIn(page, 'tv');
    await page.goto(startAddress('tv', '/(tabs)/(live)/live-tv'));
    await expect(tv.button('Xtream login')).toBeFocused();
    await press(page, 'Enter');
    await expect(page.getByLabel('Name', { exact: true })).toBeFocused();
    for (const text of [aerial, 'aerial', 'aerial']) {
      await press(page, 'ArrowDown');
      await page.keyboard.type(text);
    }
    await press(page, 'ArrowDown', 'ArrowDown', 'Enter');

    // The focus is where the channels are chosen from, and goes on to them.
    await expect(tv.button('All channels, 104 channels')).toBeFocused();
    await press(page, 'ArrowRight');
    await expect(tv.channel('Northlight One')).toBeFocused();
    await expect(page.getByText(/^\d+ h .*left$|min left$|^Ending$/)).toBeVisible();
    await press(page, 'ArrowDown', 'm');
    await expect(page.getByText('Northlight Two is in Favourites')).toBeVisible();
    await expect(tv.button('Favourites, 1 channel')).toBeVisible();
    await expect(tv.channel('Northlight Two')).toBeFocused();

    await press(page, 'Enter');
    await tv.plays();
    // A choice shows first, and Back drops it.
    await expect(tv.focused).toContainText('Northlight Two');
    // For a quarter of a second the card takes no key: it might be the one that brought the focus.
    await page.waitForTimeout(300);
    await press(page, 'ArrowUp');
    await tv.shows('OK to watch now');
    await press(page, 'Escape');
    await expect(page.getByText('OK to watch now')).toHaveCount(0);
    await expect(page).toHaveURL(/player/);
    // After a pause, or with OK, it plays.
    await press(page, 'PageUp', 'PageUp');
    await tv.shows('Kestrel+');
    await expect(page.getByText('OK to watch now')).toHaveCount(0);
    await tv.shows('LIVE');
    await tv.plays();
  });

  test('a dead channel can be tried again, closed or left for the next one', async ({ page, aerial }) => {
    const tv = new LiveTv(page);
    await tv.open('tv', aerial);
    await tv.channel('Kestrel').focus();
    await page.route(/\/live\//, (route) => route.fulfill({ status: 404 }));
    await press(page, 'Enter');
    await expect(tv.button('Try Again')).toBeFocused();
    await press(page, 'ArrowRight');
    await expect(tv.button('Close')).toBeFocused();
    // By then the controls are up, and their card must not have taken the focus.
    await tv.shows('LIVE');
    await press(page, 'ArrowLeft');
    await expect(tv.button('Try Again')).toBeFocused();
    await page.unroute(/\/live\//);
    await press(page, 'PageUp');
    await tv.shows('Kestrel+');
    await tv.plays();
    await expect(tv.focused).toContainText('Kestrel+');
  });

  test('the next channel comes though the provider still counts the last one, and its name stays until then', async ({
    page,
    aerial,
  }) => {
    const tv = new LiveTv(page);
    await tv.open('tv', aerial, 'single');
    await tv.channel('Northlight One').focus();
    await press(page, 'Enter');
    await tv.plays();
    await expect(tv.focused).toHaveAccessibleName('Pause');
    await page.route(/\/live\/.*2\.ts/, async (route) => {
      await new Promise((resolve) => setTimeout(resolve, 5000));
      await route.continue();
    });
    await press(page, 'PageUp');
    await page.waitForTimeout(5000);
    await expect(page.locator('video')).toHaveJSProperty('currentTime', 0);
    await tv.shows('Northlight Two');
    await tv.plays();
    await expect(page.getByText('Northlight Two').filter({ visible: true })).toHaveCount(0);
    await press(page, 'PageUp');
    const refused = page.waitForResponse(
      (answer) => answer.url().endsWith('/3.ts') && answer.status() === 403,
    );
    await refused;
    await tv.plays();
  });

  test('after hours the channels still say what is on', async ({ page, aerial }) => {
    const tv = new LiveTv(page);
    await page.clock.install();
    await tv.open('tv', aerial);
    await expect(tv.channel('Kestrel')).toHaveAccessibleName(/Now: /);
    const askedAgain = page.waitForRequest(/stream_id=3&/);
    await page.clock.fastForward('12:00:00');
    await askedAgain;
  });

  test('search takes the keys until it is left', async ({ page, aerial }) => {
    const tv = new LiveTv(page);
    await tv.open('tv', aerial);
    await tv.button('Search channels').focus();
    await press(page, 'Enter');
    await expect(tv.search).toBeFocused();
    await page.keyboard.type('12');
    // The number itself comes first, then those that begin so.
    await expect(tv.button(/^\d+ /).first()).toHaveAccessibleName(/^12 /);
    await press(page, 'ArrowDown', 'Enter');
    await tv.plays();
    await press(page, 'Escape', 'Escape');
    await expect(page).toHaveURL(/live-tv/);
    await expect(page.getByText(/channels? match/)).toBeVisible();
    await press(page, 'Escape');
    await expect(tv.search).toHaveCount(0);
    await expect(tv.button('Search channels')).toBeFocused();
  });
});
