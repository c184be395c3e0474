import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { disk } from '../../../tests/unit/memoryFiles';
import { startProvider } from '../../../tests/unit/provider';
import { signInAs } from '../../../tests/unit/signIn';
import { bindSession } from '../binding';
import { iptv } from '../iptv';
import { nowNextOf } from '../nowNext';
import { iptvState, setEntry } from '../store';
import { LAUNCH_DELAY_MS, startProgrammeIndex } from './job';
import { readLedger } from './ledger';

vi.mock('@/platform/files', () => import('../../../tests/unit/memoryFiles'));
vi.mock('@/platform/network', async (actual) => ({
  ...(await actual<object>()),
  readNetwork: async () => ({ type: 'wifi' }),
}));

let aerial: Awaited<ReturnType<typeof startProvider>>;
beforeAll(async () => {
  aerial = await startProvider();
  bindSession();
  signInAs('mara');
});
afterAll(() => aerial.close());

test('some time after the start each provider gets its index, and a failure waits for half a day', async () => {
  const xtream = await iptv.save(aerial.login());
  const m3u = await iptv.save(aerial.playlist());
  await vi.waitFor(() => expect(iptvState().guideStatus[m3u]).toBe('ready'));
  await aerial.fail({ path: 'xmltv.php', status: 500 });
  vi.useFakeTimers();
  startProgrammeIndex();
  vi.advanceTimersByTime(LAUNCH_DELAY_MS - 1);
  expect(readLedger(m3u)).toBeNull();
  vi.advanceTimersByTime(10_001);
  vi.useRealTimers();

  await vi.waitFor(() => expect(readLedger(m3u)?.failedAt).toBeNull());
  expect(readLedger(xtream)).toMatchObject({ builtAt: null, failedAt: expect.any(Number) });
  expect([...disk.files.keys()].filter((name) => name.endsWith('programmes.json'))).toEqual([
    `iptv/${m3u}/programmes.json`,
  ]);

  // When the few programmes of the guide are over, the index knows how it goes on.
  const [channel] = iptvState().data[m3u]?.channels ?? [];
  const { next } = (channel && nowNextOf(m3u, channel, Date.now())) ?? {};
  const guide = iptvState().guides[m3u];
  if (guide) setEntry('guides', m3u, { ...guide, channels: {} });
  const { title, start } = next ?? {};
  expect(title).toBeTruthy();
  expect(channel && nowNextOf(m3u, channel, Date.now()).next).toMatchObject({ title, start });
  // So it does after hours in the player.
  vi.setSystemTime(Date.now() + 7 * 3_600_000);
  if (channel) iptv.requestNowNext(m3u, [channel]);
  await vi.waitFor(() => expect(channel && nowNextOf(m3u, channel, Date.now()).now).toBeTruthy());
});
