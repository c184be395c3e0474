/*
 * Runs the guests against a real test server and looks at them as its administrator does, through
 * the session list. It follows the television from converted playback through pause to stop.
 */
import type { SessionInfoDto } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test, vi } from 'vitest';
import { startServer } from '../tests/unit/server';
import { inviteGuests } from './guests';

test('guests watch by themselves, one of them converted, and do as they are told', async () => {
  const den = await startServer({ name: 'Den' });
  const sendHome = await inviteGuests(den.url);
  const { api } = await den.account('admin');
  const session = async (device: string) =>
    (await api.get<SessionInfoDto[]>('/Sessions')).find(({ DeviceName }) => DeviceName === device);
  const tv = await session('Living room TV');
  expect(tv).toMatchObject({
    NowPlayingItem: { Name: 'Arcadia Drowned' },
    PlayState: { PlayMethod: 'Transcode', IsPaused: false },
    TranscodingInfo: { VideoCodec: 'h264', IsVideoDirect: false, CompletionPercentage: expect.any(Number) },
  });
  await api.post(`/Sessions/${tv?.Id}/Playing/Pause`);
  // The command travels through the server to the guest's socket, and the guest then reports its
  // new state, so the session changes only some time after the request has been answered.
  await vi.waitFor(async () => expect((await session('Living room TV'))?.PlayState?.IsPaused).toBe(true));
  await api.post(`/Sessions/${tv?.Id}/Playing/Stop`);
  await vi.waitFor(async () => expect((await session('Living room TV'))?.NowPlayingItem).toBeUndefined());
  expect((await session('Living room TV'))?.TranscodingInfo).toBeUndefined();
  sendHome();
  await den.close();
});
