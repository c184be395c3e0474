import { afterAll, beforeAll, expect, test } from 'vitest';
import { startProvider } from '../tests/unit/provider';

let aerial: Awaited<ReturnType<typeof startProvider>>;
beforeAll(async () => {
  aerial = await startProvider();
});
afterAll(() => aerial.close());

test('half an answer arrives, also of a channel that never ends', async () => {
  const playlist = (await (await fetch(`${aerial.url}/tv.m3u`)).text()).length;
  await aerial.fail({ path: '.', cut: true });
  expect((await (await fetch(`${aerial.url}/tv.m3u`)).text()).length).toBeCloseTo(playlist / 2, -3);
  const channel = await fetch(`${aerial.url}/live/aerial/aerial/1.ts`);
  expect((await channel.arrayBuffer()).byteLength).toBe(500_000);
});
