/*
 * Plays titles from the sandbox servers in the real app and checks the full-screen player by touch
 * and by remote. `Player` gathers the locators and reads the state from the `video` element
 * itself, so the tests judge the picture and not only the buttons. Most tests open a title, wait
 * until it plays, and then follow one path through controls, sheets or the next episode to the way
 * out.
 */
import { type Page, expect as quickExpect } from '@playwright/test';
import { FORMS, type Form, startAddress } from './forms';
import { ServerAccess } from './serverAccess';
import { signIn } from './signIn';
import { test } from './test';

/** A picture may take its time to come. */
const expect = quickExpect.configure({ timeout: 30_000 });
const FILM = ['Movie', '88 Steps to the Sea'] as const;

/** The full-screen player as its user sees it. */
class Player {
  constructor(readonly page: Page) {}

  /**
   * Buttons that are in the page but not visible do not count, even when they share the name.
   */
  button = (name: string | RegExp) => this.page.getByRole('button', { name }).filter({ visible: true });
  get bar() {
    return this.page.getByRole('slider', { name: 'Playback position' });
  }
  get focused() {
    return this.page.locator(':focus');
  }

  /** Plays a title from its page. */
  async open(form: Form, server: string, type: string, name: string) {
    // Finds the id through a session of its own, apart from the one the page signs in with.
    const access = await ServerAccess.signIn(server);
    const id = await access.find(type, name);
    await signIn(this.page, form);
    await this.page.goto(startAddress(form, `/item/${id}`));
    await this.button(/^(Play|Resume)/)
      .first()
      .click();
  }

  /**
   * The function is sent to the page as text and runs there, so it cannot use variables from the
   * test. That is why `leave` hands over its seconds as an argument.
   */
  private read = <T>(read: (video: HTMLVideoElement) => T) => this.page.locator('video').evaluate(read);
  time = () => this.read((video) => video.currentTime);
  /**
   * Not being paused is not enough, as that is so before the first picture too; the time must have
   * moved from 0.
   */
  plays = () => expect.poll(() => this.read((video) => !video.paused && video.currentTime > 0)).toBe(true);
  isPaused = () => expect.poll(() => this.read((video) => video.paused)).toBe(true);
  fit = () => this.read((video) => video.style.objectFit);
  /** To so many seconds before the end. */
  leave = (seconds: number) =>
    this.page.locator('video').evaluate((video: HTMLVideoElement, left) => {
      video.currentTime = video.duration - left;
    }, seconds);
  /**
   * The bar has to be gone from the page, not merely out of sight.
   */
  controlsHide = () => expect(this.bar).toHaveCount(0);
}

test.describe.configure({ timeout: 180_000 });

test.describe('by touch', () => {
  test.use(FORMS.phone.context);

  test('taps, the mini player and the way out', async ({ page, servers }) => {
    const player = new Player(page);
    await player.open('phone', servers.Den, ...FILM);
    await player.plays();
    await player.controlsHide();
    // The first tap only brings the controls up, which had hidden themselves.
    await page.touchscreen.tap(200, 300);
    await player.button('Pause').click();
    await player.isPaused();
    // The picture also hears a finger between the buttons.
    await page.touchscreen.tap(200, 300);
    await player.controlsHide();

    // A double tap on the right third.
    const before = await player.time();
    // Sent together, because two taps awaited in turn could lie too far apart to count as a double
    // tap.
    await Promise.all([page.touchscreen.tap(380, 300), page.touchscreen.tap(380, 300)]);
    await expect(page.getByText('+10 s')).toBeVisible();
    // The film is paused, so its time moves by the jump alone. A precision of 0 allows a
    // difference of less than half a second.
    await expect.poll(player.time).toBeCloseTo(before + 10, 0);

    // Back leaves the screen but not the film: the small player opens it again at the same place.
    // `Close player` further down ends it, and then neither a video nor the small player may
    // remain.
    await page.keyboard.press('Backspace');
    await expect(page).toHaveURL(/\/item\//);
    await player.button(/^Now playing/).click();
    await expect(page).toHaveURL(/\/player/);
    await expect.poll(player.time).toBeCloseTo(before + 10, 0);
    await player.button('Close player').click();
    await expect(page).toHaveURL(/\/item\//);
    await expect(page.locator('video')).toHaveCount(0);
    await expect(player.button(/^Now playing/)).toHaveCount(0);
  });

  test('who goes back before the player is there hears nothing of it', async ({ page, servers }) => {
    let bring = () => {};
    const wait = new Promise<void>((resolve) => {
      bring = resolve;
    });
    // Holds back the script of the player screen until `bring` is called, so that the user can
    // leave while it is still loading.
    await page.route(/playerScreen.*\.js/, async (route) => {
      await wait;
      await route.continue();
    });
    const player = new Player(page);
    await player.open('phone', servers.Den, ...FILM);
    await expect(page).toHaveURL(/\/player/);
    await page.goBack();
    await expect(page).toHaveURL(/\/item\//);
    // Starts to listen before the script is let go; afterwards the response could already have
    // passed.
    const came = page.waitForResponse(/playerScreen/);
    bring();
    await came;
    // Leaves time for a late start to show itself. The server's own list of requests then tells
    // whether playback was asked for.
    await page.waitForTimeout(1500);
    const asked = await (await fetch(`${servers.Den}/sandbox/requests`)).text();
    expect(asked.includes('PlaybackInfo')).toBe(false);
  });

  test('with nothing to watch it leads home', async ({ page }) => {
    await signIn(page, 'phone');
    await page.goto(startAddress('phone', '/player'));
    // Only a port, a slash and perhaps a query: the home page, with no path left.
    await expect(page).toHaveURL(/:\d+\/(\?.*)?$/);
    await expect(page.getByText('Continue watching').first()).toBeVisible();
  });

  test('subtitles, speed, picture and the next episode', async ({ page, servers }) => {
    const player = new Player(page);
    await player.open('phone', servers.Den, 'Episode', 'Low Water');
    await player.plays();
    const choose = async (sheet: string, row: string | RegExp) => {
      // Any key brings the controls up. On a busy machine they may be gone again before the click.
      await expect(async () => {
        await page.keyboard.press('Home');
        await player.button(sheet).click({ timeout: 3000 });
      }).toPass();
      await page.getByRole('radio', { name: row }).click();
      // The sheet must be gone before the next choice, or its rows could be taken for those of the
      // next one.
      await expect(page.getByRole('radio')).toHaveCount(0);
    };
    await choose('Quality and speed', '1.5×');
    await expect
      .poll(() => page.locator('video').evaluate((it: HTMLVideoElement) => it.playbackRate))
      .toBe(1.5);
    await choose('Screen size', /^Fill/);
    await expect.poll(player.fit).toBe('cover');
    // Waits from before the choice, since the request for the subtitles may go out at once.
    const text = page.waitForResponse((response) => /Subtitles.*vtt/.test(response.url()));
    await choose('Audio and subtitles', /^German - SUBRIP/);
    expect((await text).status()).toBe(200);

    // Near the end the card with `Play now` comes up. A key then shows the controls, which carry
    // the title of the new episode.
    await player.leave(20);
    await player.button(/^Play now/).click();
    await page.keyboard.press('Home');
    await expect(
      page.getByText('The Ledger of Storms', { exact: true }).filter({ visible: true }).first(),
    ).toBeVisible();
    await player.plays();
  });
});

// Both TV forms have to pass the same tests.
for (const form of ['tv', 'tv-classic'] as const) {
  test.describe(form, () => {
    test.use(FORMS[form].context);

    test('the remote plays, seeks and leaves, and the focus is never lost', async ({ page, servers }) => {
      const player = new Player(page);
      await player.open(form, servers.Den, ...FILM);
      await player.plays();
      const press = (key: string) => page.keyboard.press(key);
      await player.controlsHide();
      // The controls are hidden, yet the focus rests on the play button, so Enter pauses without a
      // key to wake them first.
      await expect(player.focused).toHaveAccessibleName('Pause');
      await press('Enter');
      await player.isPaused();
      await expect(player.focused).toHaveAccessibleName('Play');

      await press('ArrowDown');
      await expect(player.bar).toBeFocused();
      const before = await player.time();
      await press('ArrowRight');
      await expect.poll(player.time).toBeCloseTo(before + 10, 0);
      await expect(player.bar).toBeFocused();
      // Back drops a place that is not taken yet, then hides the controls, then leaves.
      await page.keyboard.down('ArrowRight');
      await expect(page.getByText(/^\d+×$/)).toBeVisible();
      await press('Escape');
      await expect(page.getByText(/^\d+×$/)).toHaveCount(0);
      // Letting go after Escape must not take the dropped place. The time checked below is still
      // the one from the single press, `before` + 10.
      await page.keyboard.up('ArrowRight');
      await expect(player.bar).toBeFocused();
      await press('Escape');
      await expect(player.bar).toHaveCount(0);
      // Even with the bar gone the focus has somewhere to be, and the next Escape leaves the
      // player.
      await expect(player.focused).toHaveAccessibleName('Play');
      expect(await player.time()).toBeCloseTo(before + 10, 0);
      await press('Escape');
      await expect(page).toHaveURL(/\/item\//);
      await expect(player.focused).toHaveAccessibleName(/^(Play|Resume)/);
    });

    test('the card of the next episode leaves the focus to the play button', async ({ page, servers }) => {
      const player = new Player(page);
      await player.open(form, servers.Den, 'Episode', 'After You');
      await player.plays();
      // 25 seconds before the end the card appears and takes the focus.
      await player.leave(25);
      await expect(player.focused).toHaveAccessibleName(/^Play now/);
      // Up brings the controls, but the focus stays with the card, as the step to its `Cancel`
      // shows. Once the card is cancelled, the focus goes to the play button and is not lost.
      await page.keyboard.press('ArrowUp');
      await expect(player.bar).toBeVisible();
      await page.keyboard.press('ArrowRight');
      await expect(player.focused).toHaveAccessibleName('Cancel');
      await page.keyboard.press('Enter');
      await expect(player.focused).toHaveAccessibleName('Pause');
    });

    test('a failure says why, and its first button tries again', async ({ page, servers }) => {
      const player = new Player(page);
      const url = /\/PlaybackInfo/;
      // Set before the title is opened, so that the first request already fails.
      await page.route(url, (route) => route.abort());
      await player.open(form, servers.Den, ...FILM);
      await expect(page.getByText('Playback stopped')).toBeVisible();
      await expect(player.focused).toHaveAccessibleName('Try Again');
      // From here on requests pass again, and Enter on the focused button is all it takes to play.
      await page.unroute(url);
      await page.keyboard.press('Enter');
      await player.plays();
    });
  });
}
