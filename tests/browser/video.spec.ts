import { expect } from '@playwright/test';
import { FORMS, startAddress } from './forms';
import { ServerAccess } from './serverAccess';
import { signIn } from './signIn';
import { test as base } from './test';
import { VideoPage } from './videoPage';

const test = base.extend<{ player: VideoPage }>({
  player: async ({ page, servers }, use) => {
    const server = await ServerAccess.signIn(servers.Den);
    await signIn(page, 'phone');
    await use(new VideoPage(page, server));
  },
});
test.use(FORMS.phone.context);
test.describe.configure({ timeout: 180_000 });

const IVO = 'A Lantern for Ivo';

test('a film goes on at the second where it was left, and the server learns where it is left again', async ({
  player,
}) => {
  const { server } = player;
  const id = await server.findFilm(IVO);
  await player.leaveAt(id, 1200);
  await player.open(IVO);
  await player.press(`Play ${IVO}`);
  await player.plays(IVO, 'DirectPlay');
  const begun = await player.time();
  expect(begun).toBeGreaterThanOrEqual(1200);
  expect(begun).toBeLessThan(1230);
  await player.press('Forward 60');
  await player.press('Pause or play');
  await player.shows({ playing: false });
  const left = await player.time();
  await player.press('Stop');

  const at = Math.round(left);
  await expect
    .poll(() => player.reports.slice(-2))
    .toEqual([`progress ${id} ${at} paused`, `stop ${id} ${at}`]);
  expect(player.reports[0]).toBe(`start ${id} 1200 paused`);
  const saved = async () => {
    const { UserData } = await server.ask<{ UserData: { PlaybackPositionTicks: number } }>(`/Items/${id}`);
    return UserData.PlaybackPositionTicks / 1e7;
  };
  await expect.poll(saved).toBeCloseTo(left, 0);
});

test('titles changed quickly on a slow server: the picture waits for nothing, the reports keep their order', async ({
  player,
}) => {
  const FERRY = 'Night Ferry to Oslund';
  const WINTER = 'Half Past Winter';
  const [ivo, , winter] = await player.open(IVO, FERRY, WINTER);
  await player.press(`Restart ${IVO}`);
  await player.plays(IVO, 'DirectPlay');
  let letGo = () => {};
  const held = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  await player.page.route(/Sessions\/Playing\/Stopped/, (route) => held.then(() => route.continue()), {
    times: 1,
  });
  await player.press(`Restart ${FERRY}`);
  await player.press(`Restart ${WINTER}`);
  await player.plays(WINTER, 'DirectPlay');
  letGo();

  await expect.poll(() => player.reports.at(-1), { timeout: 30_000 }).toContain(`progress ${winter}`);
  const steps = player.reports.map((report) => report.split(' ').slice(0, 2).join(' '));
  expect([...new Set(steps)]).toEqual([
    `start ${ivo}`,
    `progress ${ivo}`,
    `stop ${ivo}`,
    `start ${winter}`,
    `progress ${winter}`,
  ]);
  const answers = async () => {
    const requests = await player.server.ask<{ path: string; status: number }[]>('/sandbox/requests');
    return requests.filter(({ path }) => /Sessions\/Playing/.test(path)).map(({ status }) => status);
  };
  await expect.poll(async () => [...new Set(await answers())], { timeout: 20_000 }).toEqual([204]);
});

test('each film as it suits the device: repackaged, converted, with the sound and subtitles asked for', async ({
  player,
}) => {
  const [copper, , sundial] = await player.open('Copper Line', 'Vanta', 'Sundial', 'Iron Blossom');
  await player.leaveAt(copper, 67);
  await player.press('Play Copper');
  await player.plays('Copper Line', 'Transcode');
  await player.shows({ reasons: 'audio codec' });
  // The picture comes from a key frame on, and is shown at its own time.
  expect(await player.loadedFrom()).toBeCloseTo(60, 0);
  await player.press('Restart Copper');
  await player.plays('Copper Line', 'Transcode');
  await player.press('Forward 60');
  await player.press('4 Mbps');
  await player.shows({ reasons: 'quality limit', status: 'ready', playing: true });
  expect(await player.time()).toBeGreaterThan(60);

  await player.press('Restart Vanta');
  await player.plays('Vanta', 'Transcode');
  await player.shows({ reasons: 'video codec, audio codec' });

  // Its usual subtitle is made of pictures: that must not cost a conversion that nobody asked for.
  await player.leaveAt(sundial, 1207);
  await player.press('Play Sundial');
  await player.plays('Sundial', 'DirectPlay');
  await player.press(/^Subtitle \d+: German/);
  // Far from the file's last key frame, too, a conversion begins where the film is.
  await player.shows({ method: 'Transcode', burned: true, status: 'ready' });
  await player.press(/^Subtitle \d+: French/);
  await player.shows({ method: 'DirectPlay', burned: false, status: 'ready' });
  await player.showsSubtitle();
  await player.press('No subtitles');
  await player.shows({ method: 'DirectPlay', subtitle: null });

  await player.press('Restart Iron');
  await player.plays('Iron Blossom', 'DirectPlay');
  await player.showsSubtitle();
  await player.press(/^Audio \d+: English/);
  await player.shows({ method: 'Transcode', audio: 2, playing: true });
});

test('a broken stream tells no address, and a new try goes on from its place', async ({ player, page }) => {
  await player.open(IVO);
  await player.press(`Restart ${IVO}`);
  await player.plays(IVO, 'DirectPlay');
  const broken = { path: '/Videos/.*/stream', status: 500 };
  await player.server.ask('/sandbox/faults', { method: 'POST', body: broken });
  await player.press('Near the end');
  await player.shows({ status: 'error' });
  const shown = [...player.console, await page.locator('body').innerText()].join('\n');
  expect(shown).not.toMatch(/ApiKey|api_key|Token="/i);

  await player.server.ask('/sandbox/faults', { method: 'DELETE' });
  await player.press('Retry');
  await player.plays(IVO, 'DirectPlay');
  expect(await player.time()).toBeGreaterThan(5000);
});

test('a film goes on when the server answers at another address only', async ({ player, page }) => {
  const { url } = player.server;
  const other = url.replace('localhost', '127.0.0.1');
  const { Id } = await player.server.ask<{ Id: string }>('/System/Info/Public');
  await page.goto(startAddress('phone', `/server/${Id}`));
  await page.getByRole('button', { name: 'Add address' }).click();
  await page.getByLabel('Address', { exact: true }).fill(other);
  await page
    .getByRole('button', { name: /^(Add|Save)/ })
    .last()
    .click();
  await expect(page.getByText(new URL(other).host).first()).toBeVisible();

  await player.open(IVO);
  await player.press(`Restart ${IVO}`);
  await player.plays(IVO, 'DirectPlay');
  await page.route(`${url}/**`, (route) => route.abort());
  await player.press('Near the end');
  await expect.poll(player.source, { timeout: 30_000 }).toContain(other);
  await player.plays(IVO, 'DirectPlay');
  expect(await player.time()).toBeGreaterThan(5000);
});
