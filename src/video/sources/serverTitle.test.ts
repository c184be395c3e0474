import type { PlaybackInfoDto } from '@jellyfin/sdk/lib/generated-client/models';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { getItem } from '@/api/browse';
import { fetchItems } from '@/api/lists';
import { reportPlaybackProgress } from '@/api/playback';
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

test('a subtitle of pictures that the user chose comes again, in the same version of the film', async () => {
  const best = (await find('Dunes of Paper')).MediaSources?.[0];
  const pictures = best?.MediaStreams?.findLast(({ Type }) => Type === 'Subtitle')?.Index ?? 0;
  expect(await play('Dunes of Paper')).toMatchObject({ playMethod: 'DirectPlay', mediaSourceId: best?.Id });
  await videoSession().selectSubtitle(pictures);
  player().start();
  await videoSession().stop();
  const again = { mediaSourceId: best?.Id, subtitleIndex: pictures, burnedSubtitle: true };
  expect(await play('Dunes of Paper')).toMatchObject(again);
  // The one that a file recommends isn't worth a conversion that nobody asked for.
  expect(await play('Sundial')).toMatchObject({ playMethod: 'DirectPlay', subtitleIndex: null });
});

test('a channel of the server is opened once, and named at the end, so that its tuner is free again', async () => {
  const { Id } = await find('Sundial');
  const stream = { TranscodingUrl: '/live.m3u8', TranscodingSubProtocol: 'hls', LiveStreamId: 'tuner' };
  await server.fail({ path: `/Items/${Id}$`, json: { Id, Type: 'TvChannel', MediaSources: [{ Id }] } });
  await server.fail({ path: '/PlaybackInfo$', json: { MediaSources: [{ Id: 'opened', ...stream }] } });
  const [post, change] = [vi.spyOn(admin.api, 'post'), vi.spyOn(admin.api, 'change')];
  await play('Sundial');
  await videoSession().stop();
  await server.heal();
  const questions = post.mock.calls.filter(([path]) => path.endsWith('/PlaybackInfo'));
  expect(questions.map(([, body]) => (body as PlaybackInfoDto).MediaSourceId)).toEqual([undefined]);
  const report = expect.objectContaining({ LiveStreamId: 'tuner' });
  expect(change).toHaveBeenCalledWith('post', '/Sessions/Playing/Stopped', undefined, report);
  vi.restoreAllMocks();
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

test('an account that may only play files as they are keeps its film, its place and the sound that it hears', async () => {
  const family = await server.account('family');
  const { Policy } = await getCurrentUser(family.api);
  const rights = { EnableVideoPlaybackTranscoding: false, EnablePlaybackRemuxing: false };
  await admin.api.post(`/Users/${family.userId}/Policy`, { ...Policy, ...rights });
  platform.switchesTracks = false;
  const { Id: ItemId, MediaSources } = await find('The Salt Orchard');
  const [usual, other] = audioOptions(MediaSources?.[0] ?? {});
  // Another app played it in the other language.
  const heard = { ItemId, PositionTicks: 0, AudioStreamIndex: other?.index };
  await reportPlaybackProgress(family.api, heard);
  expect(await play('The Salt Orchard', family)).toMatchObject({ audioIndex: usual?.index });
  player().reach(400);
  await videoSession().selectAudio(other?.index ?? 0);
  expect(playerState().now?.plan).toMatchObject({ playMethod: 'DirectPlay', audioIndex: usual?.index });
  expect(player().currentTime).toBe(400);
  expect(toastText()).toBe('Your account may only play this video as it is.');
});
