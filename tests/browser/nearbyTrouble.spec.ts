/*
 * Puts three devices in one shared showing of a film, then strikes them with randomly chosen
 * network troubles and jumps. The first guest opens the room and lets the other two in. After each
 * trouble one guest must be hosting and two joined, and their pictures must agree again before the
 * next trouble is drawn.
 */
import { chance } from '../../sandbox/seed/random';
import type { TogetherHandle } from '../../src/gallery/togetherBench';
import { startAddress } from './forms';
import { expect, type Guest, inStep, test, trouble } from './nearGuests';
import { ServerAccess } from './serverAccess';

declare const together: TogetherHandle;

// NEARBY_SEED and NEARBY_STEPS take other steps, and more of them.
const SEED = process.env.NEARBY_SEED ?? '7';
const STEPS = Number(process.env.NEARBY_STEPS ?? 8);
// With the default of 8 steps this is 120 s + 8 × 60 s, ten minutes.
test.setTimeout(120_000 + STEPS * 60_000);

/**
 * Copies out plain fields only, since what `evaluate` returns must be serialised. `drift` is
 * undefined while there is no `sync`.
 */
const room = ({ page }: Guest) =>
  page.evaluate(() => {
    const { phase, role, source, notice, waiting, sync } = together.state();
    return { phase: phase.name, role, source, notice, waiting, drift: sync?.drift };
  });

test('links break and devices walk away at random, and everyone is back in step', async ({
  come,
  servers,
  meadow,
}) => {
  const all = await Promise.all([come('admin'), come('family'), come('admin')]);
  const [ana, ...others] = all as [Guest, ...Guest[]];
  const film = await (await ServerAccess.signIn(servers.Den)).find('Movie', 'Umbra');
  await Promise.all(
    all.map(async ({ page }) => {
      await page.goto(startAddress('phone', `/dev/downloads?ids=${film}`));
      await page.getByRole('button', { name: 'Download Umbra' }).tap();
      await expect(page.getByTestId('facts')).toContainText('completed', { timeout: 60_000 });
      await page.goto(startAddress('phone', '/dev/together'));
      await page.waitForFunction('globalThis.together');
    }),
  );
  await ana.page.evaluate(async (id) => {
    await together.nearby.setFindable('anyone');
    await together.nearby.openRoom({ adopt: false });
    await together.play(id);
  }, film);
  // One guest after the other: the host answers `requests[0]`, and the poll for exactly one
  // request would fail if both asked at once.
  for (const { page } of others) {
    await page.evaluate(() => together.nearby.browse());
    await expect.poll(() => page.evaluate(() => together.state().hosts.length)).toBe(1);
    await page.evaluate(() => together.nearby.join(together.state().hosts[0]?.peerId ?? ''));
    await expect.poll(() => ana.page.evaluate(() => together.state().requests.length)).toBe(1);
    await ana.page.evaluate(() =>
      together.nearby.respond(together.state().requests[0]?.inviteId ?? '', true),
    );
  }
  await inStep(all);

  const luck = chance(SEED);
  const someone = () => luck.pick(all);
  // The entries are functions, so the numbers are drawn only when a trouble is picked.
  const troubles: [string, () => Promise<unknown>][] = [
    ['slow lines', () => trouble(meadow, { delay: [luck.whole(0, 40), luck.whole(40, 200)] })],
    ['a link breaks', async () => trouble(meadow, { device: await someone().address(), cut: true })],
    ['all links break', () => trouble(meadow, { cut: true })],
    [
      'somebody walks away',
      async () => {
        // Drawn once and kept, so that the device that went away is the one that comes back.
        const device = await someone().address();
        await trouble(meadow, { device, networks: ['street'], cut: true });
        await ana.page.waitForTimeout(luck.whole(1000, 15_000));
        await trouble(meadow, { device, networks: ['home', 'air'] });
      },
    ],
    ['a jump', () => someone().page.evaluate((to) => together.seek(to), luck.whole(5, 60))],
  ];
  for (let step = 0; step < STEPS; step++) {
    const [name, make] = luck.pick(troubles);
    await test.step(`${step}: ${name}`, async () => {
      // The film is short.
      const { time } = await ana.look();
      if (time > 100) await ana.page.evaluate(() => together.seek(5));
      await make();
      await expect(async () => {
        const rooms = await Promise.all(all.map(room));
        // Sorted, because any of the three may be the host by now.
        expect(rooms.map(({ phase }) => phase).sort()).toEqual(['hosting', 'joined', 'joined']);
      }).toPass({ timeout: 60_000 });
      // Adds the state of all rooms to the message, as a difference in time alone does not tell
      // which device fell behind.
      await inStep(all, true, 600).catch(async (failure: Error) => {
        throw new Error(`${JSON.stringify(await Promise.all(all.map(room)))} ${failure.message}`);
      });
    });
  }
});
