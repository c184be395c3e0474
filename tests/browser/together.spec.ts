import { expect } from '@playwright/test';
import { FORMS } from './forms';
import { ServerAccess } from './serverAccess';
import { signIn } from './signIn';
import { Line, playTogether, Sofa } from './sofa';
import { test as base, placeNear } from './test';

/** Who watches, each in a browser of their own and with a line of 5 to 40 ms. */
const test = base.extend<{ sit(...users: string[]): Promise<Sofa[]> }>({
  sit: async ({ browser, servers, page: _ }, use) => {
    const closing: (() => Promise<void>)[] = [];
    const sit = async (user: string) => {
      const context = await browser.newContext(FORMS.phone.context);
      closing.push(() => context.close());
      const page = await context.newPage();
      await placeNear(page, servers);
      const line = await Line.to(page, [5, 40]);
      await signIn(page, 'phone', user, user === 'guest' ? '' : user);
      return new Sofa(page, line).sitDown();
    };
    await use((...users) => Promise.all(users.map(sit)));
    for (const close of closing) await close();
  },
});
test.describe.configure({ timeout: 240_000 });

const IVO = 'A Lantern for Ivo';
const FERRY = 'Night Ferry to Oslund';

const people = (sofa: Sofa) => expect.poll(async () => (await sofa.group())?.participants.length);

/**
 * What all of them asked of the group since the last look. Pings are no part of it, nor are reports: on a busy machine a
 * player may load at any time.
 */
async function asked(server: ServerAccess): Promise<string> {
  const steps = await askedSoFar(server);
  await fetch(`${server.url}/sandbox/requests`, { method: 'DELETE' });
  return steps;
}
async function askedSoFar({ url }: ServerAccess): Promise<string> {
  const log: { method: string; path: string }[] = await (await fetch(`${url}/sandbox/requests`)).json();
  const steps = log.flatMap(({ method, path }) =>
    method === 'POST' ? (/SyncPlay\/(?!Ping|Buffering|Ready)(\w+)/.exec(path)?.[1] ?? []) : [],
  );
  return steps.sort().join(' ');
}

test('an evening of two: pause, jump, another film, a lost line, a closed player', async ({
  sit,
  servers,
}) => {
  const server = await ServerAccess.signIn(servers.Den);
  const [ivo, ferry] = [await server.findFilm(IVO), await server.findFilm(FERRY)];
  const [ana, ben] = (await sit('admin', 'family')) as [Sofa, Sofa];
  const both = [ana, ben];
  await ana.create();
  await ben.join((await ana.group())?.id ?? '');
  await ana.play(ivo, 600);
  await playTogether(both);
  expect(await asked(server)).toBe('Join New SetNewQueue');

  await ben.page.keyboard.press('Space');
  await expect.poll(async () => (await ana.look()).isPlaying).toBe(false);
  await ana.page.keyboard.press('ArrowRight');
  await expect.poll(async () => (await ben.look()).time).toBeGreaterThan(609);
  await expect.poll(() => ben.isWaiting()).toBe(false);
  await ben.page.keyboard.press('Space');
  await playTogether(both);
  expect(await asked(server)).toBe('Pause Seek Unpause');

  await ben.play(ferry, 300);
  await expect.poll(async () => (await ana.look()).film).toBe(FERRY);
  await playTogether(both);
  expect(await asked(server)).toBe('SetNewQueue');

  // A tunnel.
  await ana.line.cut();
  await people(ben).toBe(1);
  await ana.page.waitForTimeout(20_000);
  await ana.line.mend();
  await people(ben).toBe(2);
  await playTogether(both);
  expect((await asked(server)).match(/Join/g)).toHaveLength(1);

  // Who closes the player comes back to where the others are, and they didn't wait.
  await ana.page.keyboard.press('Escape');
  await expect(ana.page).not.toHaveURL(/player/);
  await ana.page.waitForTimeout(2000);
  expect((await ben.look()).isPlaying).toBe(true);
  await ana.play(ferry);
  await playTogether(both);
  expect(await asked(server)).toBe('SetIgnoreWait SetIgnoreWait');

  // What plays goes on, for each by himself.
  await ana.leave();
  await people(ben).toBe(1);
  await ana.page.keyboard.press('Space');
  await expect.poll(async () => (await ana.look()).isPlaying).toBe(false);
  expect((await ben.look()).isPlaying).toBe(true);
  expect(await asked(server)).toBe('Leave');
});

test('four sofas, one of them with a slow line: everybody waits, and sees the same picture', async ({
  sit,
  servers,
}) => {
  const server = await ServerAccess.signIn(servers.Den);
  const episode = await server.find('Episode', 'The Ledger of Storms');
  const all = await sit('admin', 'family', 'guest', 'admin');
  const [ana, , lea] = all as [Sofa, Sofa, Sofa];
  await ana.create();
  const group = (await ana.group())?.id ?? '';
  for (const sofa of all.slice(1)) await sofa.join(group);
  await ana.play(episode, 60);
  await playTogether(all);

  // What comes after the jump is not loaded yet, and takes its time on one of the lines.
  const film = /\/Videos\/.*stream/;
  await lea.page.route(film, async (route) => {
    await lea.page.waitForTimeout(3000);
    await route.continue().catch(() => {});
  });
  await ana.seekTo(1500);
  await expect.poll(() => lea.isWaiting()).toBe(true);
  await playTogether(all);
  await lea.page.unroute(film);

  // The next episode comes once, however many reach the end.
  await asked(server);
  await ana.seekTo(3058);
  await expect.poll(async () => (await lea.look()).film, { timeout: 30_000 }).toBe('Saltmouth');
  await playTogether(all);
  expect((await asked(server)).match(/SetNewQueue|NextItem/g)).toHaveLength(1);
});

test('music for two: one order, shuffled for both, and each song begins for both', async ({
  sit,
  servers,
}) => {
  const server = await ServerAccess.signIn(servers.Den);
  const both = (await sit('admin', 'family')) as [Sofa, Sofa];
  const [ana, ben] = both;
  await ana.create();
  await ben.join((await ana.group())?.id ?? '');
  await ana.play(await server.find('MusicAlbum', 'Left Channel'));
  const hears = async (sofa: Sofa) => {
    const { song, isPlaying } = await sofa.listen();
    return isPlaying ? song : null;
  };
  const hear = async (song: string | undefined) => {
    for (const sofa of both) await expect.poll(() => hears(sofa)).toBe(song);
  };
  const next = async (sofa: Sofa) => (await sofa.listen()).next;
  await expect.poll(() => hears(ben)).toBeTruthy();
  const [first, order] = [(await ana.listen()).song, await next(ana)];
  await hear(first);

  await ben.page.getByRole('button', { name: /^Queue/ }).click();
  await ben.page.getByLabel('Shuffle', { exact: true }).click();
  await expect.poll(() => next(ana)).not.toEqual(order);
  const mixed = await next(ana);
  await expect.poll(() => next(ben)).toEqual(mixed);
  await hear(first);

  await asked(server);
  const { seconds } = await ana.listen();
  await ana.seekTo(seconds - 2);
  // The players may go on before the group is asked.
  await expect.poll(() => askedSoFar(server)).toMatch(/NextItem/);
  await hear(mixed[0]);
  expect((await asked(server)).match(/NextItem/g)).toHaveLength(1);
});
