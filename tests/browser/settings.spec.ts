import { type Locator, type Page, expect as quickExpect } from '@playwright/test';
import { FORMS, type Form, startAddress } from './forms';
import { ServerAccess } from './serverAccess';
import { signIn } from './signIn';
import { test } from './test';

test.describe.configure({ timeout: 180_000 });
const expect = quickExpect.configure({ timeout: 30_000 });

const openSettings = (page: Page, form: Form) => page.goto(startAddress(form, '/settings'));
const row = (page: Page, name: string | RegExp) => page.getByRole('button', { name });

/** Every control of the page from top to bottom; those of one form only say so. */
const CONTROLS: [name: string, only?: 'touch' | 'tv'][] = [
  ['Check again'],
  ['Quick Connect'],
  ['Den: 1 address · 1 user'],
  ['Admin of Den', 'touch'],
  ['Add server'],
  ['Admin: Den', 'touch'],
  ['System', 'touch'],
  ['Dark', 'touch'],
  ['Light', 'touch'],
  ['TV look: Auto', 'tv'],
  ['Show music on Home'],
  ['Quality on Wi-Fi: Maximum'],
  ['Quality on cellular: 8 Mbps (720p)', 'touch'],
  ['Skip back: 10 s'],
  ['Skip forward: 10 s'],
  ['Hold to seek: Up to 240×', 'tv'],
  ['Play next episode automatically'],
  ['Autoplay similar music'],
  ['Crossfade songs: Off'],
  ['Lite mode: Auto (off)'],
  ['Autoplay previews on Home', 'tv'],
  ['Load the whole video ahead'],
  ['Send Dolby audio to a receiver'],
  ['Intro: Show a skip button'],
  ['Credits: Show a skip button'],
  ['Recap: Show a skip button'],
  ['Preview: Show a skip button'],
  ['Ad: Show a skip button'],
  ['Text size: Medium'],
  ['Text colour: White'],
  ['Background: Translucent box'],
  ['Position: Normal'],
  ['Download quality: Original', 'touch'],
  ['On this device: 0 items · 0 B', 'touch'],
  ['Extensions'],
  ['IPTV providers'],
  ['Privacy policy'],
  ['Help and support'],
  ['Report a problem', 'touch'],
  ['Clear cache'],
  ['Sign admin out'],
];
const controlsOf = (kind: 'touch' | 'tv') =>
  CONTROLS.filter(([, only]) => !only || only === kind).map(([name]) => name);

test.describe('by touch', () => {
  test.use(FORMS.phone.context);

  const choose = async (page: Page, name: string, option: string) => {
    await row(page, new RegExp(`^${name}: `)).click();
    await page.getByRole('radio', { name: option, exact: true }).click();
    await expect(page.getByRole('dialog')).toHaveCount(0);
  };

  test('each choice holds where it belongs, and after a restart', async ({ page, servers }) => {
    await signIn(page, 'phone');
    await openSettings(page, 'phone');
    await row(page, 'Admin: Den').waitFor();
    const controls = await page
      .locator('[tabindex="0"][aria-label]')
      .evaluateAll((all) => all.map((it) => it.ariaLabel));
    expect(controls.slice(controls.indexOf('Check again'), controls.indexOf('Sign admin out') + 1)).toEqual(
      controlsOf('touch'),
    );

    await choose(page, 'Quality on Wi-Fi', '4 Mbps (720p)');
    await choose(page, 'Skip back', '30 s');
    await choose(page, 'Skip forward', '60 s');
    await choose(page, 'Intro', 'Do nothing');
    await choose(page, 'Crossfade songs', '4 s');
    await expect(page.getByText('The crossfade lines up the beat')).toBeVisible();
    const sample = page.getByText('This is how subtitles look.');
    const top = (of: Locator) => of.evaluate((it) => it.getBoundingClientRect().top);
    const height = async () => (await top(row(page, /^Text size/))) - (await top(sample));
    const before = await height();
    await choose(page, 'Position', 'Raised');
    expect((await height()) - before).toBeCloseTo(13);
    await choose(page, 'Text colour', 'Yellow');
    await expect(sample).toHaveCSS('color', 'rgb(255, 214, 10)');
    await page.getByRole('switch', { name: 'Autoplay similar music' }).first().click();

    await page.reload();
    for (const name of [
      'Skip back: 30 s',
      'Intro: Do nothing',
      'Crossfade songs: 4 s',
      'Text colour: Yellow',
    ])
      await expect(row(page, name)).toBeVisible();
    await expect(page.getByRole('switch', { name: 'Autoplay similar music' }).first()).not.toBeChecked();

    const film = await (await ServerAccess.signIn(servers.Den)).findFilm('88 Steps to the Sea');
    await page.goto(startAddress('phone', `/item/${film}`));
    const asked = page.waitForRequest(/PlaybackInfo/);
    await row(page, /^(Play|Resume)/)
      .first()
      .click();
    expect((await asked).postDataJSON()).toMatchObject({ MaxStreamingBitrate: 4_000_000 });
    await expect(row(page, 'Back 30 seconds')).toBeVisible();
    await expect(row(page, 'Forward 60 seconds')).toBeVisible();
  });

  test('a problem report tells what happened, but not to whom, where or with what', async ({
    page,
    context,
    servers,
  }) => {
    await context.grantPermissions(['clipboard-read', 'clipboard-write']);
    const server = await ServerAccess.signIn(servers.Den);
    const film = await server.findFilm('88 Steps to the Sea');
    let token = '';
    page.on('request', (request) => {
      token ||= /Token="(\w+)"/.exec(request.headers().authorization ?? '')?.[1] ?? '';
    });
    await signIn(page, 'phone');
    await page.route(/PlaybackInfo/, (route) =>
      route.fulfill({ status: 500, body: `88 Steps to the Sea, ${servers.Den}/Items?api_key=${token}` }),
    );
    await page.goto(startAddress('phone', `/item/${film}`));
    await row(page, /^(Play|Resume)/)
      .first()
      .click();
    await page.getByText('Try again').waitFor();

    await page.goto(startAddress('phone', '/report'));
    await page.getByLabel('What went wrong?').fill(' No picture. ');
    await row(page, 'Copy report').click();
    await page.getByText('Report copied').waitFor();
    const report = await page.evaluate(() => navigator.clipboard.readText());
    expect(report).toMatch(/^Quorvane problem report\nApp version: \d/);
    expect(report).toContain('\nWhat went wrong:\nNo picture.\n');
    expect(report).toMatch(/ video failed .*status=500/);
    expect(token).not.toBe('');
    for (const secret of [token, 'localhost', 'Den', 'admin', 'Steps', film])
      expect(report).not.toContain(secret);

    await row(page, 'Show log').click();
    await expect(page.getByText(/ video failed /)).toBeVisible();
    await page.evaluate(() => Object.assign(navigator, { share: undefined }));
    await row(page, 'Share report').click();
    await expect(page.getByText('The report could not be shared. Use Copy report.')).toBeVisible();
  });
});

for (const form of ['tv', 'tv-classic'] as const) {
  test.describe(`by remote, ${form}`, () => {
    test.use(FORMS[form].context);

    test('every control is reached and shown, and a choice comes back to its row', async ({ page }) => {
      await signIn(page, form);
      await openSettings(page, form);
      const focused = page.locator(':focus');
      for (const name of controlsOf('tv')) {
        await expect(focused).toHaveAccessibleName(name.startsWith('TV look') ? /^TV look: Auto/ : name);
        await expect(focused).toBeInViewport({ ratio: 1 });
        await page.keyboard.press('ArrowDown');
      }

      const hold = row(page, /^Hold to seek/);
      await hold.focus();
      await page.keyboard.press('Enter');
      await expect(focused).toHaveAccessibleName('Up to 240× (4 min a second)');
      await page.keyboard.press('ArrowDown');
      await expect(focused).toHaveAccessibleName(/^Up to 480×/);
      await page.keyboard.press('Enter');
      await expect(focused).toHaveAccessibleName('Hold to seek: Up to 480×');
      await page.keyboard.press('ArrowDown');
      await expect(focused).not.toHaveAccessibleName('Hold to seek: Up to 480×');
      await page.keyboard.press('Enter');
      await expect(focused).not.toBeChecked();
    });
  });
}
