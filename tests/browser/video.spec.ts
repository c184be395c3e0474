import { expect } from '@playwright/test';
import { FORMS, startAddress } from './forms';
import { signIn } from './signIn';
import { test as base } from './test';
import { Player } from './videoPage';

const test = base.extend<{ player: Player }>({
  player: async ({ page, servers }, use) => {
    const client = 'MediaBrowser Client="Test", Device="Test", DeviceId="test", Version="1"';
    const response = await fetch(`${servers.Den}/Users/AuthenticateByName`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Authorization: client },
      body: JSON.stringify({ Username: 'admin', Pw: 'admin' }),
    });
    const { AccessToken, User } = await response.json();
    const player = new Player(page, servers.Den, AccessToken, User.Id);
    await player.api('/sandbox/requests', { method: 'DELETE' });
    await signIn(page, 'phone');
    await use(player);
    await player.heal();
  },
});
test.use(FORMS.phone.context);
test.describe.configure({ timeout: 180_000 });

test('a film goes on at the second where it was left, and the server knows where it was left again', async ({
  player,
}) => {
  const film = await player.find('A Lantern for Ivo');
  await player.leaveAt(film, 1200);
  await player.open('A Lantern for Ivo');
  await player.press('Play A Lantern');
  await player.plays('A Lantern for Ivo', 'DirectPlay');
  expect(await player.time()).toBeGreaterThanOrEqual(1200);
  expect(await player.time()).toBeLessThan(1215);
  await player.press('Forward 60');
  await player.press('Pause or play');
  await player.shows({ playing: false });
  const left = await player.time();
  await player.press('Stop');
  await player.shows({ status: 'idle' });
  await expect.poll(() => player.savedAt(film)).toBeCloseTo(left, 0);
  const id = film.slice(0, 4);
  const at = Math.round(left);
  expect(player.reports[0]).toBe(`start ${id} 1200 paused`);
  expect(player.reports.slice(-2)).toEqual([`progress ${id} ${at} paused`, `stop ${id} ${at}`]);
});

test('titles changed quickly on a slow server: the picture waits for nothing, the reports keep their order', async ({
  player,
}) => {
  const [ivo = '', ferry = '', winter = ''] = await player.open(
    'A Lantern for Ivo',
    'Night Ferry to Oslund',
    'Half Past Winter',
  );
  await player.press('Restart A Lantern');
  await player.plays('A Lantern for Ivo', 'DirectPlay');
  await player.fail({ path: '/Sessions/Playing/Stopped', delayMs: 4000, times: 1 });
  await player.press('Restart Night');
  await player.press('Restart Half');
  await player.plays('Half Past Winter', 'DirectPlay');
  expect(player.reports.at(-1)).toMatch(`stop ${ivo.slice(0, 4)}`);
  await expect.poll(() => player.reports.at(-1)).toMatch(`progress ${winter.slice(0, 4)}`);
  const steps = player.reports.map((report) => report.split(' ').slice(0, 2).join(' '));
  const main = steps.filter((step) => !step.startsWith('progress'));
  expect(main).toEqual(
    ['start', 'stop', 'start'].map((it, i) => `${it} ${(i < 2 ? ivo : winter).slice(0, 4)}`),
  );
  expect(steps.join()).not.toContain(ferry.slice(0, 4));
  const arrived = await player.log(/Sessions\/Playing/);
  expect(arrived.every(({ status }) => status === 204 || status === 0)).toBe(true);
});

test('each film as it suits the device: repackaged, converted, and with the subtitles asked for', async ({
  player,
}) => {
  await player.open('Copper Line', 'Vanta', 'Sundial', 'Iron Blossom');
  await player.press('Restart Copper');
  await player.plays('Copper Line', 'Transcode');
  await player.shows({ reasons: 'audio codec' });
  await player.press('Forward 60');
  await player.press('4 Mbps');
  await player.shows({ reasons: 'quality limit', status: 'ready', playing: true });
  expect(await player.time()).toBeGreaterThan(60);

  await player.press('Restart Vanta');
  await player.plays('Vanta', 'Transcode');
  await player.shows({ reasons: 'video codec, audio codec' });

  // Its usual subtitle is made of pictures: that must not cost a conversion that nobody asked for.
  await player.press('Restart Sundial');
  await player.plays('Sundial', 'DirectPlay');
  await player.press(/^Subtitle \d+: German/);
  await player.shows({ method: 'Transcode', burned: true, status: 'ready' });
  await player.press(/^Subtitle \d+: French/);
  await player.shows({ method: 'DirectPlay', burned: false, status: 'ready' });
  await expect.poll(async () => (await player.facts()).cue?.length, { timeout: 20_000 }).toBe(1);
  await player.press('No subtitles');
  await player.shows({ method: 'DirectPlay', subtitle: null });

  await player.press('Restart Iron');
  await player.plays('Iron Blossom', 'DirectPlay');
  await expect.poll(async () => (await player.facts()).cue?.length, { timeout: 20_000 }).toBe(1);
  await player.press(/^Audio \d+: English/);
  await player.shows({ method: 'Transcode', audio: 2, playing: true });
});

test('a broken stream tells no address, and a new try goes on from its place', async ({ player, page }) => {
  await player.open('A Lantern for Ivo');
  await player.press('Restart A Lantern');
  await player.plays('A Lantern for Ivo', 'DirectPlay');
  await player.fail({ path: '/Videos/.*/stream', status: 500 });
  await player.press('Near the end');
  await player.shows({ status: 'error' });
  const shown = [...player.console, await page.locator('body').innerText()].join('\n');
  await player.heal();
  await player.press('Retry');
  await player.plays('A Lantern for Ivo', 'DirectPlay');
  expect(await player.time()).toBeGreaterThan(5000);
  expect(shown).not.toMatch(/ApiKey|api_key|Token="/i);
});

test('a film goes on when the server answers at another address only', async ({ player, page }) => {
  const { Id } = await player.api<{ Id: string }>('/System/Info/Public');
  const { port } = new URL(player.server);
  await page.goto(startAddress('phone', `/server/${Id}`));
  await page.getByRole('button', { name: 'Add address' }).click();
  await page.getByLabel('Address', { exact: true }).fill(`http://127.0.0.1:${port}`);
  await page
    .getByRole('button', { name: /^(Add|Save)/ })
    .last()
    .click();
  await expect(page.getByText(`127.0.0.1:${port}`).first()).toBeVisible();

  await player.open('A Lantern for Ivo');
  await player.press('Restart A Lantern');
  await player.plays('A Lantern for Ivo', 'DirectPlay');
  await page.route(`${player.server}/**`, (route) => route.abort());
  await player.press('Near the end');
  await expect.poll(() => player.source(), { timeout: 30_000 }).toContain(`127.0.0.1:${port}`);
  await player.plays('A Lantern for Ivo', 'DirectPlay');
  expect(await player.time()).toBeGreaterThan(5000);
});
