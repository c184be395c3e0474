import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { getItem } from '@/api/browse';
import { fetchItems } from '@/api/lists';
import { getCurrentUser } from '@/api/server';
import { playerState } from '@/playback/store';
import { audioOptions } from '@/playback/streamPlan';
import { useToastStore } from '@/ui/toast';
import { type Account, startServer } from '../../../tests/unit/server';
import { platform, platformVideo, player } from '../../../tests/unit/videoPlayer';
import { videoSession } from '../session';

// What a real server makes of a film, its habits included.

vi.mock('@/platform/video', () => platformVideo);
vi.mock('@/platform/decoders', () => ({
  readDecoders: () => ({ hevc: { hardware: true, tenBit: true }, eac3: { software: true }, hdr: ['hdr10'] }),
}));
vi.mock('@/api/socket', () => ({ subscribeSocket: () => () => {} }));

let server: Awaited<ReturnType<typeof startServer>>;
let admin: Account;
beforeAll(async () => {
  server = await startServer();
  admin = await server.account('admin');
});
afterAll(async () => {
  platform.switchesTracks = true;
  await videoSession().stop();
  await server.close();
});

const find = async (searchTerm: string) => {
  const [found] = await fetchItems(admin.api, '/Items', {
    searchTerm,
    recursive: true,
    includeItemTypes: ['Movie'],
  });
  return getItem(admin.api, admin.userId, found?.Id ?? '');
};

/** Plays a film as this account does, which hasn't seen it. */
async function play(name: string, { api, ...session }: Account = admin) {
  useSessionStore.getState().signIn(session);
  await videoSession().play({ item: await find(name), startPositionTicks: 0 });
  if (playerState().status !== 'error') player().start();
  return playerState().now?.plan;
}
const toastText = () => useToastStore.getState().current?.text;

test('sound that the server did not check is converted where the device has no decoder for it', async () => {
  expect(await play('Copper Line')).toMatchObject({
    playMethod: 'Transcode',
    target: { reasons: ['AudioCodecNotSupported'] },
  });
});

test('an account without conversions hears what it may not have', async () => {
  const guest = await server.account('guest', '');
  await play('Fault Lines', guest);
  expect(playerState().error).toContain('your account may not have it converted');
  await play('Sundial', guest);
  await videoSession().selectSubtitle(3);
  expect(playerState().now?.plan).toMatchObject({ subtitleIndex: null, burnedSubtitle: false });
  expect(toastText()).toBe('Your account may not have this subtitle drawn into the picture.');
});

test('an account that may only play files as they are keeps its film and its place', async () => {
  const family = await server.account('family');
  const { Policy } = await getCurrentUser(family.api);
  const rights = { EnableVideoPlaybackTranscoding: false, EnablePlaybackRemuxing: false };
  await admin.api.post(`/Users/${family.userId}/Policy`, { ...Policy, ...rights });
  platform.switchesTracks = false;
  const { MediaSources } = await find('The Salt Orchard');
  const [, other] = audioOptions(MediaSources?.[0] ?? {});
  await play('The Salt Orchard', family);
  player().reach(400);
  await videoSession().selectAudio(other?.index ?? 0);
  expect(playerState().now?.plan).toMatchObject({ playMethod: 'DirectPlay' });
  expect(player().currentTime).toBe(400);
  expect(toastText()).toBe('Your account may only play this video as it is.');
});
