import { expect, type Page } from '@playwright/test';
import { FORMS, startAddress } from './forms';
import { ServerAccess } from './serverAccess';
import { signIn } from './signIn';
import { test } from './test';

test.use(FORMS.phone.context);
test.setTimeout(180_000);

type Fact = { name: string; state: string; bytesDone: number; files: string[] };
const factsOf = async (page: Page): Promise<Fact[]> =>
  JSON.parse((await page.getByTestId('facts').textContent()) ?? '[]');
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

/** The byte from which the server is asked to go on with the film. */
async function goesOnFrom(page: Page, act: () => Promise<unknown>): Promise<number> {
  const asked = page
    .context()
    .waitForEvent('request', (request) => /\/Videos\/.*static=true/.test(request.url()));
  await act();
  return Number(/^bytes=(\d+)-$/.exec((await asked).headers().range ?? '')?.[1] ?? 0);
}

/** The fingerprint of what lies at an address. */
const digestOf = (page: Page, address: string) =>
  page.evaluate(async (url) => {
    const bytes = await (await fetch(url)).arrayBuffer();
    return new Uint8Array(await crypto.subtle.digest('SHA-256', bytes)).join();
  }, address);

test('a film and an album go on where they stopped, survive a reload, and are read at their addresses', async ({
  page,
  servers,
}) => {
  const access = await ServerAccess.signIn(servers.Den);
  const film = await access.find('Movie', 'Umbra');
  const album = await access.find('MusicAlbum', 'Blue Kitchen');
  await signIn(page, 'phone');
  await page.goto(startAddress('phone', `/dev/downloads?ids=${film},${album}`));
  const umbra = async () => (await factsOf(page)).find(({ name }) => name === 'Umbra');

  const faults = `${servers.Den}/sandbox/faults`;
  const headers = { 'Content-Type': 'application/json' };
  await fetch(faults, {
    method: 'POST',
    headers,
    body: JSON.stringify({ path: '/Videos/', speed: 8_000_000 }),
  });
  await press(page, 'Download Umbra');
  await expect.poll(async () => (await umbra())?.bytesDone, { timeout: 60_000 }).toBeGreaterThan(0);
  await press(page, 'Pause all');
  const paused = (await umbra())?.bytesDone ?? 0;
  const resumed = await goesOnFrom(page, () => press(page, 'Resume all'));
  expect(resumed).toBeGreaterThanOrEqual(paused);
  await expect.poll(async () => (await umbra())?.bytesDone, { timeout: 60_000 }).toBeGreaterThan(resumed);
  expect(await goesOnFrom(page, () => page.reload())).toBeGreaterThan(resumed);
  await fetch(faults, { method: 'DELETE' });

  await page.getByRole('button', { name: 'Download Blue Kitchen' }).click();
  await expect.poll(async () => (await factsOf(page)).length).toBeGreaterThan(1);
  const states = async () => new Set((await factsOf(page)).map(({ state }) => state));
  await expect.poll(states, { timeout: 120_000 }).toEqual(new Set(['completed']));
  const stored = `${servers.Den}/Videos/${film}/stream.mp4?static=true`;
  expect(await digestOf(page, (await umbra())?.files[0] ?? '')).toBe(await digestOf(page, stored));
  await page.reload();
  await page.getByTestId('facts').waitFor();
  const [song] = (await factsOf(page)).filter(({ name }) => name !== 'Umbra');
  const heard = await page.evaluate(
    (url) =>
      new Promise<number>((resolve, reject) => {
        const audio = new Audio(url);
        audio.onloadedmetadata = () => resolve(audio.duration);
        audio.onerror = () => reject(new Error(audio.error?.message));
      }),
    song?.files[0] ?? '',
  );
  expect(heard).toBeGreaterThan(60);
});
